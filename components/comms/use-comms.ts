import { useEffect, useState, useSyncExternalStore } from 'react'
import { type CommsList, cachedComms, commsApi, onCommsChange } from '@/client/comms-api'
import { type Load, useLoad } from '@/components/ui/use-load'

/**
 * The messages of a job, or of the whole firm (null). The list and the conversation share what was loaded last, so that
 * each shows at once what the other has read or changed.
 */
export function useComms(projectId: string | null, conversation: string | null = null): Load<CommsList> {
  const shared = useSyncExternalStore(
    onCommsChange,
    () => cachedComms(projectId),
    () => null,
  )
  const load = useLoad(() => commsApi.load(projectId, conversation), [projectId], {
    initial: shared ?? undefined,
    once: conversation !== null,
  })
  return { ...load, data: shared ?? load.data }
}

/**
 * The same list once it has all messages of a conversation. When the list screen then loads the latest again, what was
 * shown stays until the others have come too.
 */
export function useConversation(projectId: string | null, key: string): Load<CommsList> {
  const comms = useComms(projectId, key)
  const { data, reload } = comms
  const [whole, setWhole] = useState<{ key: string; data: CommsList } | null>(null)
  const hasMore = data?.conversations.find((one) => one.key === key)?.hasMore ?? false
  if (data && !hasMore && (whole?.data !== data || whole.key !== key)) setWhole({ key, data })

  // biome-ignore lint/correctness/useExhaustiveDependencies: each list that lacks some asks for them
  useEffect(() => {
    if (hasMore) reload()
  }, [hasMore, data, reload])

  return hasMore ? { ...comms, data: whole?.key === key ? whole.data : undefined } : comms
}

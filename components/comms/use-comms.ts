import { useSyncExternalStore } from 'react'
import { type CommsList, cachedComms, commsApi, onCommsChange } from '@/client/comms-api'
import { type Load, useLoad } from '@/components/ui/use-load'

/**
 * The messages of a job, or of the whole firm (null). The list and the conversation share what was loaded last, so that
 * each shows at once what the other has read or changed.
 */
export function useComms(projectId: string | null, { once = false } = {}): Load<CommsList> {
  const shared = useSyncExternalStore(
    onCommsChange,
    () => cachedComms(projectId),
    () => null,
  )
  const load = useLoad(() => commsApi.load(projectId), [projectId], { initial: shared ?? undefined, once })
  return { ...load, data: shared ?? load.data }
}

import { useEffect, useState } from 'react'
import { ownFirm } from '@/client/own-firm'
import { supabase } from '@/client/requests/supabase'
import { taskLocalNow } from '@/domain/tasks/dates'

/** Null where it can't be read. */
async function readClock(): Promise<{ timezone: string | null } | null> {
  const firm = await ownFirm()
  if (!firm) return null
  const { data } = await supabase.from('organisations').select('timezone').eq('id', firm).maybeSingle()
  return data
}

/** Gives the calendar day where the firm is, which may not be the phone's. Null until its clock is known. */
export function useFirmDay(): () => string | null {
  const [clock, setClock] = useState<{ timezone: string | null } | null>(null)
  useEffect(() => {
    let isShown = true
    readClock().then(
      (read) => isShown && setClock(read),
      () => undefined,
    )
    return () => {
      isShown = false
    }
  }, [])
  return () => clock && taskLocalNow(new Date(), clock.timezone).today
}

import { useEffect, useState } from 'react'
import { supabase } from '@/client/requests/supabase'
import { taskLocalNow } from '@/domain/tasks/dates'

/** Gives the calendar day where the firm is, which may not be the phone's. Null while its clock isn't known. */
export function useFirmDay(): () => string | null {
  const [firm, setFirm] = useState<{ timezone: string | null } | null>(null)
  useEffect(() => {
    // A person sees no other firm than their own.
    const asked = supabase.from('organisations').select('timezone').maybeSingle()
    asked.then(
      ({ data }) => setFirm(data),
      () => undefined,
    )
  }, [])
  return () => firm && taskLocalNow(new Date(), firm.timezone).today
}

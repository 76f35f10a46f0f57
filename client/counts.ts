import { supabase } from '@/client/requests/supabase'

/** The options of a query whose rows are only counted, not read. */
export const COUNT_ONLY = { count: 'exact', head: true } as const

/** Counts rows. Gives null when that fails, or the count got lost on the way: neither means that there are none. */
export async function countOf(read: PromiseLike<{ count: number | null; error: unknown }>): Promise<number | null> {
  try {
    const { count, error } = await read
    return error ? null : count
  } catch {
    return null
  }
}

/** All open tasks that the person may see, for a count of some of them. */
export const openTasksToCount = () =>
  supabase.from('project_tasks').select('id', COUNT_ONLY).neq('status', 'done').neq('status', 'dismissed')

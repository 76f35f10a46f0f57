import { supabase } from '@/client/supabase'

/** For a query whose rows are only counted, not read. */
export const COUNT_ONLY = { count: 'exact', head: true } as const

/** Null when it can't be counted, so that a failure doesn't read as none. Never fails. */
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

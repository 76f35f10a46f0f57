import { supabase } from '@/client/requests/supabase'
import { glance, type ProgrammeGlance } from '@/domain/programme/glance'

const MOST_TASKS = 1000

export const programmeApi = {
  /** Tells how a job's programme stands today. Gives null when it has none. */
  async glance(projectId: string): Promise<ProgrammeGlance | null> {
    const { data, error } = await supabase
      .from('programme_tasks')
      .select(
        'id, name, phase, trade, responsible, start_date, end_date, status, completion_pct, duration_days, is_milestone, is_gate',
      )
      .eq('project_id', projectId)
      .order('start_date', { ascending: true, nullsFirst: false })
      .order('sort_order')
      .order('id')
      .limit(MOST_TASKS)
    if (error) throw new Error(error.message)
    return glance(data ?? [])
  },
}

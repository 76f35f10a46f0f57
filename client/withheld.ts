import { supabase } from '@/client/requests/supabase'

/** The areas of a person's permissions whose rows the phone reads by itself. */
const AREAS = ['projects', 'tasks', 'crm', 'estimates', 'documents', 'subcontractors', 'variations', 'defects'] as const
export type Area = (typeof AREAS)[number]

/**
 * Those that were withheld from the person: the database shows no row of them, as if there were none. None where there is
 * no answer: the services refuse by themselves what a person may not do.
 */
export async function withheldAreas(): Promise<ReadonlySet<string>> {
  try {
    return new Set((await supabase.rpc('withheld_areas', { p_areas: [...AREAS] })).data)
  } catch {
    return new Set()
  }
}

const isEmptyList = (loaded: unknown): boolean => Array.isArray(loaded) && loaded.length === 0

/** What was loaded of an area, or null when that is nothing because the person may not see it. */
export async function unlessWithheld<Loaded>(
  area: Area,
  load: () => Promise<Loaded>,
  isNothing: (loaded: Loaded) => boolean = isEmptyList,
): Promise<Loaded | null> {
  const loaded = await load()
  return isNothing(loaded) && (await withheldAreas()).has(area) ? null : loaded
}

/** The same for what belongs to a job. Where there is nothing, there may be no such job: then it fails. */
export async function ofJob<Loaded>(
  projectId: string,
  area: Area,
  load: () => Promise<Loaded>,
  isNothing: (loaded: Loaded) => boolean = isEmptyList,
): Promise<Loaded | null> {
  const loaded = await load()
  if (!isNothing(loaded)) return loaded
  const [withheld, job] = await Promise.all([
    withheldAreas(),
    supabase.from('projects').select('id').eq('id', projectId).maybeSingle(),
  ])
  if (withheld.has(area)) return null
  if (!job.data && !job.error && !withheld.has('projects')) throw new Error('This job is not here any more.')
  return loaded
}

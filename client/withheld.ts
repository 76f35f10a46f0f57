import { supabase } from '@/client/requests/supabase'
import type { PermissionKey } from '@/domain/access/permission-catalogue'

/** The areas of a person's permissions whose rows the phone reads by itself. */
const AREAS = ['projects', 'tasks', 'crm', 'estimates', 'documents', 'subcontractors', 'variations', 'defects'] as const
export type Area = (typeof AREAS)[number]

type Names = ReadonlySet<string>

/** None where there is no answer: the services refuse by themselves what a person may not do. */
const answerTo = async (question: PromiseLike<{ data: string[] | null }>): Promise<Names> => {
  try {
    return new Set((await question).data)
  } catch {
    return new Set()
  }
}

/** Those that were withheld from the person: the database shows no row of them, as if there were none. */
export const withheldAreas = (): Promise<Names> => answerTo(supabase.rpc('withheld_areas', { p_areas: [...AREAS] }))

/** What the services ask for before they take what a person fills in or presses on a screen. */
const RIGHTS = [
  'projects.edit',
  'tasks.edit',
  'crm.edit',
  'drawings.edit',
  'defects.edit',
  'variations.edit',
  'variations.approve',
  'variations.send',
  'documents.view',
  'documents.edit',
  'contacts.edit',
  'subcontractors.invite',
  'job-costs.edit',
  'comms.send',
  'crew.edit',
  'timesheets.edit',
] as const satisfies readonly PermissionKey[]
export type Right = (typeof RIGHTS)[number]

/** Those that the person doesn't hold: what needs one would be refused. */
export const missingRights = (): Promise<Names> => answerTo(supabase.rpc('view_only_areas', { p_areas: [...RIGHTS] }))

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

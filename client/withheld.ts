import { supabase } from '@/client/requests/supabase'

/** The areas of a person's permissions whose rows the phone reads by itself. */
const AREAS = ['projects', 'tasks', 'crm', 'estimates', 'documents', 'subcontractors', 'variations', 'defects'] as const
export type Area = (typeof AREAS)[number]

type Areas = ReadonlySet<string>

/** None where there is no answer: the services refuse by themselves what a person may not do. */
const answerTo = async (question: PromiseLike<{ data: string[] | null }>): Promise<Areas> => {
  try {
    return new Set((await question).data)
  } catch {
    return new Set()
  }
}

/** Those that were withheld from the person: the database shows no row of them, as if there were none. */
export const withheldAreas = (): Promise<Areas> => answerTo(supabase.rpc('withheld_areas', { p_areas: [...AREAS] }))

const AREAS_WITH_FORMS = ['crm', 'variations', 'defects', 'drawings'] as const
export type AreaWithForm = (typeof AREAS_WITH_FORMS)[number]

/** Those that the person may see but not change: a form that they fill in would be refused. */
export const viewOnlyAreas = (): Promise<Areas> =>
  answerTo(supabase.rpc('view_only_areas', { p_areas: [...AREAS_WITH_FORMS] }))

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

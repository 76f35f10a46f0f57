import type { ProgrammeTask } from '@/domain/programme/programme-task'

export type WorkPlace = 'site' | 'workshop' | 'office' | 'others' | 'milestone'

type PlacedWork = Pick<ProgrammeTask, 'name' | 'phase' | 'responsible' | 'is_milestone' | 'is_gate'>

/** Tried in this order: to install what was fabricated is work on site. "Windows ordered" is no ordering. */
const PLACE_WORDS: readonly [WorkPlace, RegExp][] = [
  ['site', /\b(?:install|test|commission|erect|lay|hang)|\bfit[- ]?(?:off|out)\b|\bon[- ]site\b/i],
  ['workshop', /\b(?:fabricat|manufactur)|\b(?:workshop|cnc)\b/i],
  [
    'office',
    /\b(?:shop drawings?|design(?!\s+compliance)|engineering|o&m|as[- ](?:built|constructed)s?|certifier|order(?:ing)?|selections?)\b|\bprocure/i,
  ],
]

const BUFFER = /\b(?:buffer|contingency|float)\b/i

/** The place where a programme task is done, as far as its fields and its name tell. */
export function taskWorkPlace(task: PlacedWork): WorkPlace {
  const name = task.name ?? ''
  if (task.is_milestone || task.is_gate || BUFFER.test(name)) return 'milestone'
  if (['council', 'landlord', 'client_supply'].includes(task.responsible ?? '')) return 'others'
  if (task.phase === 'procurement' || task.phase === 'joinery_drawings') return 'office'
  if (task.phase === 'joinery_manufacture') return 'workshop'
  return PLACE_WORDS.find(([, words]) => words.test(name))?.[0] ?? 'site'
}

export const isSiteWork = (task: PlacedWork): boolean => taskWorkPlace(task) === 'site'
export const isWorkshopWork = (task: PlacedWork): boolean => taskWorkPlace(task) === 'workshop'

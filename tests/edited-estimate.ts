import type { EstimateVersion } from '@/domain/estimates/comparison/estimate-diff-record'

/**
 * A large estimate before and after a month of changes, always the same for the same numbers. Its lines carry no ids,
 * as in an old revision, so that they must be found again by their texts.
 */
export function editedEstimate(
  lineCount: number,
  editCount: number,
  seed = 1,
): { a: EstimateVersion; b: EstimateVersion } {
  let state = seed
  const below = (limit: number) => {
    state = (state * 48271) % 2147483647
    return state % limit
  }
  const pick = (words: readonly string[]) => words[below(words.length)] ?? ''
  const sectionName = (number: number) => `${number + 1}. ${TRADES[number % TRADES.length]} stage ${number % 7}`

  const line = (at: number) => ({
    section: sectionName(Math.floor((at * 40) / lineCount)),
    description: `${pick(DEEDS)} ${pick(SIZES)} ${pick(MATERIALS)} ${pick(PARTS)} to ${pick(PLACES)} ${pick(PLACES)}`,
    unit: pick(['m2', 'm', 'ea', 'hr']),
    qty: 10 + below(500) / 10,
    mat_rate: below(20_000) / 100,
    labour_hrs: below(80) / 4,
    hr_rate: 85,
    is_excluded: below(50) === 0,
    approval_status: below(20) === 0 ? 'pending' : 'approved',
    line_kind: below(100) === 0 ? 'discount' : 'item',
  })
  const items = Array.from({ length: lineCount }, (_, at) => line(at))
  const sections = Array.from({ length: 40 }, (_, number) => ({ name: sectionName(number), margin_pct: below(30) }))

  const before = new Map<number, typeof items>()
  const after = new Map<number, typeof items>()
  const every = Math.floor(lineCount / editCount)
  for (let edit = 0; edit < editCount; edit++) {
    const at = edit * every
    const old = items[at]
    if (!old) continue
    const part = (number: number, share: number) => ({
      ...old,
      description: `${old.description} part ${number}`,
      qty: old.qty * share,
    })
    const changes = [
      () => [{ ...old, qty: old.qty + below(100) / 10, mat_rate: old.mat_rate + 1.37 }],
      () => [{ ...old, description: `${old.description} ${pick(PLACES)}` }],
      () => [{ ...old, section: sectionName(below(40)) }],
      () => [{ ...old, section: sectionName(below(40)), description: `${old.description} ${pick(PLACES)}` }],
      () => [part(1, 0.6), part(2, 0.4)],
      () => {
        before.set(at, [part(1, 0.7), part(2, 0.3)])
        return [old]
      },
      () => [],
      () => [old, line(at)],
    ]
    after.set(at, changes[edit % changes.length]?.() ?? [])
  }
  const a = {
    items: items.flatMap((item, at) => before.get(at) ?? [item]),
    sections,
    project: { original_margin_pct: 12.5, labour_margin_pct: 20 },
  }
  const b = {
    items: items.flatMap((item, at) => after.get(at) ?? [item]),
    sections: sections.map((section, at) =>
      at % 5 === 0 ? { ...section, margin_pct: section.margin_pct + 2.5 } : section,
    ),
    project: { original_margin_pct: 15, labour_margin_pct: 20 },
  }
  return { a, b }
}

const TRADES = ['Framing', 'Roofing', 'Plumbing', 'Electrical', 'Joinery', 'Painting', 'Concrete', 'Tiling']
const DEEDS = ['Supply and install', 'Install', 'Fix', 'Allow for', 'Remove', 'Cut and fit', 'Prepare']
const SIZES = ['', '', '90x45', '140x45', '10mm', '13mm', '200mm']
const MATERIALS = ['pine', 'hardwood', 'steel', 'plasterboard', 'fibre cement', 'aluminium', 'glass', 'copper']
const PARTS = ['studs', 'lining', 'battens', 'trims', 'panels', 'brackets', 'pipes', 'frames', 'flashings']
const PLACES = [
  'kitchen',
  'bathroom',
  'hallway',
  'garage',
  'veranda',
  'bedroom',
  'laundry',
  'stairs',
  'office',
  'foyer',
]

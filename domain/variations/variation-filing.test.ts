import { expect, test, vi } from 'vitest'
import {
  filingGroupOf,
  type PlacerAnswer,
  placementReason,
  placeWithPlacer,
  rankFilingChoices,
} from '@/domain/variations/variation-filing'
import type { PlacementGroup } from '@/domain/variations/variation-placement'

const lines = [
  { id: 'tiles', trade: 'Tiling', cost_code_id: 'C' },
  { id: 'power', trade: 'Electrical', cost_code_id: 'A' },
  { id: 'blank', trade: ' ' },
  { id: 'risk', trade: 'Contingency', kind: 'risk' },
]
const items = [
  { section: 'Tiling', description: 'Grout', total_direct_cost: 10 },
  { section: 'Tiling', description: 'Credit', total_direct_cost: -900 },
  { section: 'Tiling', description: ' Floor ', total_direct_cost: 500 },
  { section: 'Tiling', description: 'Wall', total_direct_cost: 400 },
]
const group = (key: string, cost: number): PlacementGroup => ({
  key,
  cost_code_id: key,
  label: null,
  sections: [],
  descriptions: ['1', '2', '3', '4', '5', '6', '7'],
  cost,
  by_type: {},
})
const groups = [group('A', 50), group('X', 100), group('Y', 0)]
const placedByRule = { key: 'A', line_id: 'power', match: 'cost_code', candidates: [] }
const open = (key: string) => ({ key, line_id: null, match: 'none', candidates: [] })

const place = (answer: Partial<PlacerAnswer>) =>
  placeWithPlacer('job', groups, lines, items, async () => [
    { key: 'X', line_id: 'tiles', confidence: 0.85, ranked: [{ line_id: 'risk' }, { line_id: 'tiles' }], ...answer },
  ])

test('the placer is asked once, only of groups with money that the rules leave open', async () => {
  const placer = vi.fn(async () => null)
  expect(await placeWithPlacer('job', groups, lines, items, placer)).toEqual([placedByRule, open('X'), open('Y')])
  expect(placer.mock.calls).toEqual([
    [
      {
        project_id: 'job',
        groups: [{ key: 'X', label: null, descriptions: ['1', '2', '3', '4', '5', '6'], cost: 100 }],
        lines: [
          { line_id: 'tiles', trade: 'Tiling', examples: ['Credit', 'Floor', 'Wall'] },
          { line_id: 'power', trade: 'Electrical', examples: [] },
          { line_id: 'blank', trade: 'Unnamed trade', examples: [] },
        ],
      },
    ],
  ])
})

test.each([
  ['sure enough', {}, { line_id: 'tiles', match: 'tarnel', candidates: [], confidence: 0.85 }],
  ['not sure', { confidence: 0.84 }, { line_id: null, match: 'none', candidates: ['tiles'], confidence: 0.84 }],
  ['no trade line', { line_id: 'risk' }, { line_id: null, match: 'none', candidates: ['tiles'], confidence: 0.85 }],
])('the answer of the placer: %s', async (_, answer, placement) => {
  expect(await place(answer)).toEqual([placedByRule, { key: 'X', ...placement }, open('Y')])
})

test('when the placer fails, the rules stand', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const failing = () => Promise.reject(new Error('down'))
  expect(await placeWithPlacer('job', groups, lines, items, failing)).toEqual([placedByRule, open('X'), open('Y')])
})

test.each([
  ['Extras — Plumbing — hot water', 'Plumbing — hot water'],
  ['Plumbing', null],
  ['Extras —   ', null],
])('a line named "%s" is about %s', (trade, label) => {
  expect(filingGroupOf({ id: 'x', trade, estimated_cost: 12.345 })).toMatchObject({ key: '', label, cost: 12.35 })
})

test('choices for a person: chosen lately, likely, then by name', () => {
  const extra = { id: 'v', variation_id: 'v', trade: 'V4 — Tiling' }
  expect(rankFilingChoices(extra, [...lines, extra], items, ['risk', 'power'])).toEqual({
    suggested: 'tiles',
    ranked: ['power', 'tiles', 'blank'],
  })
  expect(rankFilingChoices({ id: 'v', trade: 'V4' }, lines, [], ['power']).suggested).toBe('power')
  expect(rankFilingChoices({ id: 'v', trade: 'V4' }, lines)).toEqual({
    suggested: null,
    ranked: ['blank', 'power', 'tiles'],
  })
})

test('why a line was chosen', () => {
  const electrical = { label: 'Electrical' }
  expect(placementReason('V4', electrical, { match: 'cost_code' }, 'Electrical services')).toBe(
    'V4 — Electrical onto Electrical services (matched by its cost code)',
  )
  expect(placementReason('V4', { label: null }, { match: 'tarnel', confidence: 0.914 })).toBe(
    'V4 onto the trade line (matched by Tarnel, 0.91)',
  )
  expect(placementReason('V4', electrical, { match: 'constructor' })).toMatch(/by a person\)$/)
})

import { expect, test } from 'vitest'
import {
  makingDots,
  nextUnitStep,
  releaseGates,
  type UnitSummary,
  unitTrackPosition,
} from '@/domain/workshop/unit-track'

const bom = (rows = 0, planned = 0, on_draft = 0, received = 0) => ({ rows, planned, on_draft, received })
const released: UnitSummary = {
  production_status: 'not_started',
  has_model: true,
  drawing_stage: 'approved',
  drawing_revision: 'C',
  released: true,
  priced: true,
  bom: bom(),
}
const drawn = (drawing_stage: string, drawing_revision: string | null = 'C'): UnitSummary => ({
  ...released,
  released: false,
  drawing_stage,
  drawing_revision,
})
const at = (production_status: string, more: UnitSummary = {}): UnitSummary => ({
  ...released,
  production_status,
  ...more,
})

test.each<[string, UnitSummary, object]>([
  ['outsourced, also when complete', at('complete', { outsourced: true }), { key: 'outsourced', who: 'nobody' }],
  ['without a model', { ...drawn('not_issued'), has_model: false }, { key: 'design' }],
  ['with a revision', drawn('for_check'), { label: 'Check Rev C' }],
  ['with a dash for none', drawn('for_check', '–'), { label: 'Check the drawing' }],
  ['sent back', drawn('revisions_required', null), { detail: 'the drawing was sent back' }],
  ['checked', drawn('ready_to_send'), { detail: 'Rev C passed its check' }],
  ['no price goes before no sizes', { ...drawn('approved'), priced: false, tbc: 'Width' }, { action: 'price' }],
  ['no sizes', { ...drawn('approved'), tbc: 'Width' }, { blocked: 'Site-measure first: Width' }],
  ['nothing bought yet', released, { key: 'bom', to: 'materials_received' }],
  ['a row to order', at('materials_received', { bom: bom(4, 1) }), { detail: '1 row to order or take from stock' }],
  [
    'an order that nobody sent',
    at('materials_received', { bom: bom(4, 0, 3) }),
    { detail: '3 rows on a draft order nobody has sent' },
  ],
  ['some received', at('materials_ordered', { bom: bom(5, 0, 0, 2) }), { key: 'receive', detail: '2 of 5 rows in' }],
  ['in making, a changed drawing holds nothing', at('machining', { changed_since_approval: true }), { to: 'assembly' }],
  ['checked in the workshop', at('qa'), { label: 'Ready to dispatch', who: 'floor', to: 'ready_to_dispatch' }],
  ['installed', at('installed'), { key: 'complete', label: 'Complete', who: 'pm', to: 'complete' }],
  ['a status that is no word of ours', at('constructor'), { key: 'none', label: '—' }],
])('the next step of a unit: %s', (_, unit, step) => {
  expect(nextUnitStep(unit)).toMatchObject(step)
})

test('making starts without a hold once the drawing is approved, and with one before', () => {
  const start = { key: 'make', label: 'Start making', action: 'advance', who: 'floor', to: 'machining' }
  expect(nextUnitStep(at('materials_ordered'))).toEqual(start)
  expect(nextUnitStep(at('materials_received'))).toEqual(start)
  const blocked = 'The drawing is not approved'
  expect(nextUnitStep(at('materials_received', { drawing_stage: null }))).toEqual({ ...start, blocked })
})

test('the gates before a release', () => {
  const unit = { ...drawn('for_check'), changed_since_approval: true, tbc: 'Depth' }
  expect(releaseGates(unit).map(({ key, met }) => [key, met])).toEqual([
    ['approved', false],
    ['unchanged', true],
    ['priced', true],
    ['measured', false],
  ])
  expect(releaseGates(released).at(-1)).toEqual({ key: 'measured', label: 'No TBC sizes', met: true, fix: '' })
})

test.each<[string, Record<string, string>, string]>([
  ['qa', {}, 'done done done current'],
  ['assembly', { machining: 'not_started' }, 'todo current todo todo'],
  ['ready_to_dispatch', { finishing: 'not_started', assembly: 'skipped' }, 'done skipped done done'],
  ['not_started', { qa: 'blocked' }, 'todo todo todo current'],
])('the dots of a unit in %s with %o', (status, states, dots) => {
  const stages = Object.entries(states).map(([stage, state]) => ({ stage, state }))
  expect(
    makingDots(status, stages)
      .map(({ state }) => state)
      .join(' '),
  ).toBe(dots)
})

test.each<[UnitSummary, number]>([
  [{}, 0],
  [drawn('with_client'), 1],
  [drawn('approved'), 3],
  [at('materials_ordered'), 4],
  [at('materials_received'), 5],
  [at('complete', { changed_since_approval: true }), 5],
  [at('ready_to_dispatch'), 6],
  [at('dispatched'), 7],
  [at('installed'), 8],
])('on the track %o is at %i', (unit, position) => {
  expect(unitTrackPosition(unit)).toBe(position)
})

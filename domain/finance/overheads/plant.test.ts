import { describe, expect, it } from 'vitest'
import {
  type PlantItem,
  plantChargeFor,
  plantHireAccrued,
  plantRateFor,
  plantTrackingOn,
  plantUsesWithNoRate,
  plantWeekOf,
  resolvePlantSettings,
  validatePlantItem,
  validatePlantSettingsPatch,
  validatePlantUse,
} from '@/domain/finance/overheads/plant'

const ID = '00000000-0000-4000-8000-000000000001'

it('charges by who owns the item', () => {
  const owners = ['business', 'hire', 'employee', 'contractor', 'constructor', null]
  expect(owners.map(plantChargeFor)).toEqual(['internal', 'hire', 'allowance', 'record', 'internal', 'internal'])
})

describe('the tracking switches', () => {
  it.each([
    [null, false],
    [{ finance: { plant: { vehicle: 'true', site_plant: 1 } } }, false],
    [{ finance: { plant: { site_plant: true } } }, true],
  ])('stored as %o', (settings, isOn) => {
    expect(plantTrackingOn(resolvePlantSettings(settings))).toBe(isOn)
  })

  it.each([
    [[], { ok: false, error: 'Send the plant tracking switches as an object' }],
    [{ boats: true }, { ok: false, error: 'Nothing to change: send vehicle, site_plant, workshop_machine' }],
    [{ vehicle: null }, { ok: false, error: 'vehicle is true or false' }],
    [
      { vehicle: true, boats: 1 },
      { ok: true, patch: { vehicle: true } },
    ],
  ])('changed by %o', (input, answer) => {
    expect(validatePlantSettingsPatch(input)).toEqual(answer)
  })
})

describe('an item of the register', () => {
  const ute = { name: ' Ute ', kind: 'vehicle' }
  const hireCompany = 'Name the hire company: its bills are matched to the item by it'
  it.each<[string, object, PlantItem | null, object | string]>([
    ['a new one', ute, null, { name: 'Ute', kind: 'vehicle', owner_kind: 'business', rate_basis: 'day' }],
    ['no kind', { name: 'Ute' }, null, 'Kind is one of vehicle, site_plant, workshop_machine'],
    ['a long name', { ...ute, name: 'x'.repeat(121) }, null, 'Give the item a name (up to 120 characters)'],
    ['an odd owner', { ...ute, owner_kind: 'bank' }, null, 'Owner is one of business, hire, employee, contractor'],
    ['an odd unit', { ...ute, rate_basis: 'week' }, null, 'Charged by day, hour, km'],
    ['hired from nobody', { ...ute, owner_kind: 'hire' }, null, hireCompany],
    [
      "nobody's own",
      { ...ute, owner_kind: 'employee', owner_crew_id: '' },
      null,
      "Say whose vehicle it is: an employee's own vehicle names the employee",
    ],
    ['retired', { active: false }, { name: 'Ute' }, { active: false }],
    ['retired, but hired from nobody', { active: false }, { owner_kind: 'hire' }, hireCompany],
    ['an odd id', { cost_code_id: 'C1' }, {}, 'cost_code_id is not an id'],
    ['the highest rate', { hire_rate: '1000000' }, {}, { hire_rate: 1_000_000 }],
    ['a cent more', { hire_rate: 1_000_000.01 }, {}, 'hire rate is an amount ex GST, 0 or more'],
    ['a negative rate', { internal_rate: -1 }, {}, 'internal rate is an amount ex GST, 0 or more'],
    [
      'cleared',
      { internal_rate: '', reference: ' ', notes: 5 },
      {},
      { internal_rate: null, reference: null, notes: null },
    ],
    ['a long reference', { reference: 'x'.repeat(81) }, {}, 'The reference is up to 80 characters'],
    ['long notes', { notes: 'x'.repeat(1_001) }, {}, 'Notes are up to 1,000 characters'],
    ['active by a word', { active: 'yes' }, {}, 'active is true or false'],
  ])('%s', (_, input, existing, answer) => {
    expect(validatePlantItem(input, existing)).toEqual(
      typeof answer === 'string' ? { ok: false, error: answer } : { ok: true, row: answer },
    )
  })
})

describe('a logged use', () => {
  const today = '2026-03-10'
  const use = { plant_item_id: ID, used_on: today, quantity: 1, unit: 'day', budget_line_id: null, note: null }
  it.each<[string, object, object | string]>([
    ['nothing but the item', {}, use],
    ['tiny', { quantity: 0.004, note: ` ${'x'.repeat(600)}` }, { ...use, quantity: 0, note: 'x'.repeat(500) }],
    [
      'a stamp',
      { used_on: '2026-03-09T23:00:00Z', budget_line_id: ID },
      { ...use, used_on: '2026-03-09', budget_line_id: ID },
    ],
    ['a day of the right form alone', { used_on: '2026-02-30' }, { ...use, used_on: '2026-02-30' }],
    ['no item', { plant_item_id: 'ute' }, 'Pick the plant item from the register'],
    ['tomorrow', { used_on: '2026-03-11' }, 'The day it was used is today or earlier (YYYY-MM-DD)'],
    ['no day', { used_on: '9 March' }, 'The day it was used is today or earlier (YYYY-MM-DD)'],
    ['none', { quantity: '' }, 'How much: more than 0'],
    ['too many', { quantity: 10_000.001 }, 'How much: more than 0'],
    ['an odd unit', { unit: 'week' }, 'Unit is one of day, hour, km'],
    ['another unit', { unit: 'hour' }, 'This item is charged by the day; log it in days'],
    ['an odd trade line', { budget_line_id: 0 }, 'The trade line is not an id'],
  ])('%s', (_, input, answer) => {
    expect(validatePlantUse({ plant_item_id: ID, ...input }, { rate_basis: 'day' }, today)).toEqual(
      typeof answer === 'string' ? { ok: false, error: answer } : { ok: true, use: answer },
    )
  })

  it('needs an item in use', () => {
    const error = 'That item is retired: bring it back on Settings → Plant & vehicles first'
    expect(validatePlantUse({ plant_item_id: ID }, { active: false }, today)).toEqual({ ok: false, error })
  })
})

const rates = [
  { plant_item_id: 'digger', from_date: '2026-03-01', rate: 90 },
  { plant_item_id: 'digger', from_date: '2026-03-01', rate: 1 },
  { plant_item_id: 'digger', from_date: '2026-02-01', rate: 80 },
  { plant_item_id: 'crane', from_date: '2026-02-01', rate: 300 },
]

it.each<[string, PlantItem, string, number | null]>([
  ['the latest dated one', { id: 'digger' }, '2026-03-01', 90],
  ['an earlier one', { id: 'digger' }, '2026-02-28', 80],
  ['before all of them, its own', { id: 'digger', internal_rate: 70.005, hire_rate: 1 }, '2026-01-31', 70.01],
  ["a contractor's, dated", { id: 'crane', owner_kind: 'contractor' }, '2026-03-01', 300],
  ["a contractor's own", { id: 'truck', owner_kind: 'contractor', internal_rate: 5 }, '2026-03-01', null],
  ['an allowance', { id: 'truck', owner_kind: 'employee', allowance_rate: 0.88 }, '2026-03-01', 0.88],
  ['none set', { id: 'truck', owner_kind: 'hire', hire_rate: null }, '2026-03-01', null],
])('the rate of an item: %s', (_, item, day, rate) => {
  expect(plantRateFor(item, day, rates)).toBe(rate)
})

it('accrues hire that is neither billed nor voided, and counts what has no rate', () => {
  const items = new Map<string, PlantItem>([
    ['digger', { id: 'digger', owner_kind: 'hire' }],
    ['truck', { id: 'truck', owner_kind: 'hire' }],
  ])
  const use = { plant_item_id: 'digger', used_on: '2026-03-02', quantity: 1.5, charge: 'hire' }
  const uses = [
    use,
    { ...use, quantity: null },
    { ...use, hire_bill_id: ID },
    { ...use, voided_at: '2026-03-03' },
    { ...use, charge: 'internal' },
    { ...use, plant_item_id: 'truck' },
    { ...use, plant_item_id: 'sold', cost_entry_id: ID },
    { ...use, plant_item_id: 'truck', charge: 'record' },
  ]
  expect(plantHireAccrued(uses, items, rates)).toEqual({ amount: 135, uses: 2, unpriced: 2 })
  expect(plantHireAccrued(uses, Object.fromEntries(items), rates)).toEqual({ amount: 135, uses: 2, unpriced: 2 })
  expect(plantUsesWithNoRate(uses, items, rates)).toBe(1)
})

it('weeks start on Monday', () => {
  const days = ['2026-03-15', '2026-03-16T09:00:00Z', '2026-01-01']
  expect(days.map(plantWeekOf)).toEqual(['2026-03-09', '2026-03-16', '2025-12-29'])
})

import { describe, expect, it } from 'vitest'
import { planStair } from '@/domain/outdoor/stairs/plan-stair'
import type { StairBrief, StairPlan, StairPlate } from '@/domain/outdoor/stairs/stair-record'
import { stairStringerChecks, stringerProps } from '@/domain/outdoor/stairs/stair-stringer-checks'

function planned(brief: StairBrief): StairPlan {
  const plan = planStair({ total_rise: 2800, ...brief })
  if ('error' in plan) throw new Error(plan.error)
  return plan
}

const checked = (brief: StairBrief) => stairStringerChecks(planned(brief))

it('shows the working of a public stair on plates', () => {
  const plan = planned({ width: 1200, stringer: { type: 'plate', depth: 250, thickness: 12 } })
  const flights = plan.flights.map((flight) => ({ ...flight, run: 3720, going: 280, pitch_deg: 35 }))
  expect(stairStringerChecks({ ...plan, flights, plates: [] })).toEqual([
    {
      id: 'stringer-F1',
      flight: 'F1',
      subject: 'Stringers F1 (4.00 m on plan)',
      section: '250x12 plate stringer',
      span: 4000,
      status: 'pass',
      ratio: 0.29,
      basis: 'derived',
      source:
        'AS/NZS 1170.1 Table 3.1 (C3 — stairs and landings) [VERIFY]; plate 250×12 — I and Z from the rectangle; AS/NZS 3678-250',
      detail:
        'bending 29% (1.2G+1.5Q: M* 8.60 kNm vs φfyZ 29.25 kNm; G 0.58 kN/m, Q 4 kPa × 600 = 2.40 kN/m, P 2.25 kN); deflection 16% (2.6 mm vs span/250 16.0 mm); compression flange restrained by the treads; a plate stringer is restrained against buckling only by its welded treads',
    },
  ])
})

describe('section properties', () => {
  const named = (designation: string, type = 'rhs') =>
    stringerProps({ stringer: { type, designation, depth: 0, width: 0 } })

  it.each([
    [8, 280],
    [10, 260],
    [16, 250],
  ])('a plate of %d mm yields at %d', (width, fy) => {
    expect(stringerProps({ stringer: { type: 'plate', designation: '', depth: 250, width } })?.fy).toBe(fy)
  })

  it('are found by designation in any case', () => {
    expect(named('250pfc')).toMatchObject({ I: 45_100_000, Z: 361_000, kgPerM: 35.5, fy: 300, basis: 'unverified' })
    const tube = named('150x100x6 rhs')
    expect(tube).toMatchObject({ fy: 350, basis: 'derived' })
    expect(tube?.I).toBeCloseTo((100 * 150 ** 3 - 88 * 138 ** 3) / 12)
    expect(named('100NB x 4.5 CHS')).toBeNull()
    expect(named('constructor')).toBeNull()
  })
})

it('leaves what has no properties unchecked', () => {
  expect(checked({ stringer: { type: 'rhs', designation: '310UB40.4' } })).toMatchObject([
    { status: 'unchecked', ratio: null, source: 'no section properties' },
  ])
})

it.each<StairBrief>([{ kind: 'spiral' }, { scope: 'balustrade' }])('has nothing to check in %j', (brief) => {
  expect(checked(brief)).toEqual([])
})

it('lets a spine carry the whole width, and fails a weak one', () => {
  const [spine] = checked({ width: 1200, stringer: { type: 'mono', designation: '75x75x6 SHS' } })
  expect(spine).toMatchObject({ subject: 'Spine F1 (4.48 m on plan)', status: 'fail' })
  expect(spine?.detail).toContain('Q 4 kPa × 1200 = 4.80 kN/m, P 4.50 kN')
})

it.each<[string, number, Partial<StairPlate>, string]>([
  ['folded-plate', 10, { folds: 2 }, '0.77'],
  ['grating', 25, {}, '1.31'],
  ['timber', 40, { material: 'timber' }, '0.48'],
  ['concrete-pan', 60, { material: 'concrete' }, '1.05'],
  ['folded-plate', 10, { role: 'riser', folds: 2 }, '0.77'],
])('treads weigh what they are made of: %s, %d thick', (_, thickness, more, load) => {
  const plan = planned({})
  // 1 m² of tread on 1 m² of stair, of which each stringer carries half, and its own 0.35 kN/m
  const flights = plan.flights.map((flight) => ({ ...flight, run: 720, going: 280, pitch_deg: 0 }))
  const tread = { key: '', role: 'tread', w: 1000, l: 1000, qty: 1, folds: 0, material: 'steel', where: '' } as const
  const plates = [{ ...tread, thickness, ...more }]
  const [check] = stairStringerChecks({ ...plan, flights, plates })
  expect(check?.detail).toContain(`; G ${load} kN/m`)
})

it('takes a plate that names no material as steel', () => {
  const plan = planned({})
  const load = (plates: Parameters<typeof stairStringerChecks>[0]['plates']) =>
    stairStringerChecks({ ...plan, plates })[0]?.detail
  const tread = { role: 'tread', thickness: 6, w: 1000, l: 300, qty: 16, folds: 0 } as const
  expect(load([tread])).toBe(load([{ ...tread, material: 'steel' }]))
})

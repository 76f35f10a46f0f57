import { describe, expect, it } from 'vitest'
import { planStair } from '@/domain/outdoor/stairs/plan-stair'
import { critiqueStair } from '@/domain/outdoor/stairs/stair-critique'
import type { StairBrief, StairPlan } from '@/domain/outdoor/stairs/stair-record'

function planned(brief: StairBrief): StairPlan {
  const plan = planStair({ total_rise: 2800, ...brief })
  if ('error' in plan) throw new Error(plan.error)
  return plan
}

/** Severity and message by the finding's id. */
const judge = (plan: StairPlan): Record<string, string> =>
  Object.fromEntries(critiqueStair(plan).findings.map(({ id, severity, message }) => [id, `${severity}: ${message}`]))
const judged = (brief: StairBrief) => judge(planned(brief))

it('finds nothing wrong with a usual public stair', () => {
  const { findings, score, triangle } = critiqueStair(planned({}))
  expect(findings.filter(({ severity }) => severity === 'fail' || severity === 'warn')).toEqual([])
  expect([score, triangle]).toEqual([100, null])
  expect(findings.map(({ id }) => id)).toEqual([
    'galv-treads',
    'riser',
    'going',
    '2r+g',
    'flight-F1',
    'span-F1',
    'capacity-F1',
    'width',
    'rail-height',
    'sphere',
    'nosing',
  ])
})

describe('risers and goings', () => {
  it.each<[StairBrief, Partial<StairPlan>, string, string]>([
    [{}, { riser: 190 }, 'riser', 'pass: Riser 190.0 is inside the public band.'],
    [{}, { riser: 192 }, 'riser', 'fail: Riser 192.0 is outside 115–190 — change the riser count (16 now).'],
    [{ kind: 'spiral' }, { riser: 192 }, 'riser', 'fail: Riser 192.0 is outside 115–190'],
    [
      { kind: 'spiral', use: 'private' },
      { riser: 220 },
      'riser',
      'pass: Riser 220.0 is inside the private spiral band.',
    ],
    [{ kind: 'spiral' }, { going: 250 }, 'going', 'pass: Going 250 at the walking line is inside the public band.'],
    [{}, { riser: 190, going: 355 }, '2r+g', 'fail: 2R+G = 735 falls outside 550–700; adjust going or riser.'],
  ])('%j with %j', (brief, change, id, text) => {
    expect(judge({ ...planned(brief), ...change })[id]).toContain(text)
  })
})

describe('flights', () => {
  const withFlight = (brief: StairBrief, change: Partial<StairPlan['flights'][number]>) => {
    const plan = planned(brief)
    return judge({ ...plan, flights: plan.flights.map((flight) => ({ ...flight, ...change })) })
  }

  it.each([
    [{ risers: 18 }, 'flight-F1', 'pass'],
    [{ risers: 19 }, 'flight-F1', 'fail'],
    [{ pitch_deg: 35 }, 'pitch-F1', 'pass'],
    [{ pitch_deg: 40 }, 'pitch-F1', 'info'],
    [{ pitch_deg: 46 }, 'pitch-F1', 'fail'],
    [{ slope_len: 24 * 250 }, 'span-F1', 'pass'],
    [{ slope_len: 24.5 * 250 }, 'span-F1', 'info: Span/depth 25:'],
    [{ slope_len: 32.5 * 250 }, 'span-F1', 'warn'],
  ])('an industrial one with %j: %s %s', (change, id, text) => {
    expect(withFlight({ use: 'industrial' }, change)[id]).toContain(text)
  })

  it('have a pitch to keep in industry alone, and a slender stringer only where there are two', () => {
    expect(judged({})).not.toHaveProperty('pitch-F1')
    for (const brief of [{ stringer: { type: 'mono' } }, { kind: 'spiral' }, { scope: 'balustrade' }]) {
      expect(judged(brief)).not.toHaveProperty('span-F1')
    }
    expect(judged({ scope: 'balustrade' })).not.toHaveProperty('capacity-F1')
  })

  it('fail on stringers that are too weak, and warn of those that nobody can check', () => {
    expect(judged({ stringer: { designation: '75PFC' } })['capacity-F1']).toContain(
      'fail: 75PFC is over capacity on F1',
    )
    expect(judged({ stringer: { designation: '310UB40.4' } })['capacity-F1']).toContain('warn: No section properties')
  })
})

it.each<[StairBrief, string, string | undefined]>([
  [{ use: 'industrial', width: 1100, balustrade: { sides: 'left' } }, 'two-rails', 'fail'],
  [{ use: 'private', width: 1999, balustrade: { sides: 'left' } }, 'two-rails', undefined],
  [{ use: 'private', width: 2000, balustrade: { type: 'none' } }, 'two-rails', 'fail'],
  [{ use: 'private', width: 800 }, 'width', 'warn'],
  [{ balustrade: { type: 'none' } }, 'rail', 'fail: No handrail and no barrier'],
  [{ balustrade: { type: 'none' }, handrail: { wall_rail: true } }, 'rail', 'info: Wall rail only'],
  [{ kind: 'half', balustrade: { height: 900 } }, 'landing-barrier', 'fail'],
  [{ balustrade: { height: 900 } }, 'landing-barrier', undefined],
  [{ use: 'private', balustrade: { type: 'stanchion-rails' } }, 'mid-rail', 'leaves 452 between rails'],
  [{ use: 'industrial', balustrade: { type: 'stanchion-rails' } }, 'mid-rail', 'warn'],
  [{ use: 'industrial', balustrade: { type: 'stanchion-rails', height: 990 } }, 'mid-rail', 'pass'],
  [{ tread: { riser: 'open' } }, 'open-riser', 'warn'],
  [{ tread: { nosing: 'none' } }, 'nosing', 'warn'],
  [{ headroom_clear: 1999 }, 'headroom', 'fail'],
  [{ kind: 'spiral' }, 'headroom', undefined],
  [{ kind: 'spiral', spiral: { outer_d: 2400 } }, 'headroom', 'fail'],
  [{ kind: 'spiral', spiral: { outer_d: 2400 }, scope: 'balustrade' }, 'headroom', undefined],
  [{ kind: 'spiral', spiral: { outer_d: 2400 }, headroom_clear: 2300 }, 'headroom', 'fail'],
  [{ kind: 'spiral', spiral: { turn_deg: 450 }, total_rise: 3400 }, 'headroom', undefined],
  [{ total_rise: 10_001, kind: 'half', tread: { type: 'grating' } }, 'grating', 'fail'],
])('%j: %s is %s', (brief, id, text) => {
  if (text === undefined) expect(judged(brief)).not.toHaveProperty(id)
  else expect(judged(brief)[id]).toContain(text)
})

it.each([
  ['quarter', 800, 1200, 'fail: Landing L1 is 800'],
  ['half', 1000, 700, 'pass: Landing L1 is 1000'],
] as const)('a %s landing of %d × %d', (kind, w, d, text) => {
  const plan = planned({ kind })
  expect(judge({ ...plan, landings: plan.landings.map((landing) => ({ ...landing, w, d })) })['landing-L1']).toContain(
    text,
  )
})

it('lets no ball through open risers', () => {
  const plan = planned({ tread: { type: 'timber' } })
  const withOpening = (opening: number, riser_bar: string | null) =>
    judge({ ...plan, tread: { ...plan.tread, opening, riser_bar } })['tread-gap']
  expect(withOpening(150, '16 RB')).toBe('pass: Open risers with a 16 RB riser bar — 67 either side of it.')
  expect(withOpening(125, null)).toContain('pass')
  expect(withOpening(126, null)).toContain('fail: Open risers leave a 126 opening')
})

describe('balusters', () => {
  it('are judged by their pitch', () => {
    expect(judged({ kind: 'spiral' }).sphere).toBe('pass: Baluster gap 108 keeps the 125 sphere out.')
    expect(judged({ kind: 'spiral', balustrade: { pitch: 140 } }).sphere).toContain(
      'pitch 140 on a 12 bar leaves a 128',
    )
    const undrawn = { ...planned({}), model: undefined } as unknown as StairPlan
    expect(judge(undrawn).sphere).toBe('pass: Baluster gap 108 keeps the 125 sphere out.')
  })

  it('fail where fewer of them are spread farther apart', () => {
    // Between the newels there is room for two, 148 apart.
    expect(judged({ total_rise: 350, risers: 2 }).sphere).toBe(
      'fail: Baluster pitch 148 on a 12 bar leaves a 136 gap — a 125 mm sphere passes.',
    )
  })
})

it('scores 25 less for what fails and 10 less for a warning', () => {
  const plan = { ...planned({}), warnings: ['One', 'Two', 'Three'], riser: 200, headroom_clear: 1900 }
  const { findings, score } = critiqueStair(plan)
  expect(score).toBe(20)
  expect(findings.slice(0, 3).map(({ id }) => id)).toEqual(['riser', 'headroom', 'plan-0'])
})

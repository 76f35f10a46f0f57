import { expect, test } from 'vitest'
import {
  NO_BUDGET_LINE,
  type ProvisionalOptions,
  type ProvisionalShift,
  pickLabourBudgetLine,
  provisionalLabourEntries,
  provisionalLabourOf,
} from '@/domain/costing/provisional-labour'
import { tradeStemsMatch, tradeWordStem } from '@/domain/costing/trade-stems'

test.each([
  ['Electrician', 'electric'],
  ['Electrical', 'electr'],
  ['Carpenter', 'carpent'],
  ['Carpentry', 'carpent'],
  ['Tiles', 'til'],
  ['Concrete', 'concret'],
  ['Concreter', 'concret'],
  ['Joinery', 'join'],
  ['Fitout', null],
  ['AC', null],
])('the stem of %s is %s', (word, stem) => {
  expect(tradeWordStem(word)).toBe(stem)
})

test.each([
  ['Electrician', '3.1 Electrical works', true],
  ['Plumber', 'Plumbing', true],
  ['Tiler', 'Tiling', true],
  ['Site works', 'Site works', false],
  ['Tiler', 'Timber', false],
])('%s and %s match: %s', (one, other, expected) => {
  expect(tradeStemsMatch(one, other)).toBe(expected)
})

const line = (trade: string) => ({ id: trade, trade })

test.each<[string, string | null, string | null, string[], string | null]>([
  ['its own line', 'Tiling', 'Plumber', ['Plumber', 'Tiling'], 'Tiling'],
  ['a line of another job', 'Roof', 'Plumber', ['Labour', 'Plumbing'], 'Plumbing'],
  ['the same trade', null, ' painter', ['Painters', 'Painter'], 'Painter'],
  ['a trade inside the other', null, 'Painter', ['', 'Painter and decorator'], 'Painter and decorator'],
  ['no trade', null, null, ['Preliminaries', 'Site LABOUR'], 'Site LABOUR'],
  ['only preliminaries', null, 'Diver', ['Roof', 'Preliminaries'], 'Preliminaries'],
  ['nothing', null, 'Diver', ['Roof'], null],
])('labour goes to the line by %s', (_, budget_line_id, trade, lines, expected) => {
  expect(pickLabourBudgetLine({ budget_line_id, trade }, lines.map(line))).toBe(expected)
})

/** A shift of 8 hours from 7:00 in Brisbane on a day of March 2026, at a cost of 50 an hour. */
const shift = (id: string, day: string, more: Partial<ProvisionalShift> = {}): ProvisionalShift => ({
  id,
  project_id: 'house',
  crew_member_id: 'ana',
  start_time: `2026-03-${day}T07:00:00+10:00`,
  end_time: `2026-03-${day}T15:00:00+10:00`,
  unpaid_break_minutes: null,
  budget_line_id: null,
  crew_name: 'Ana',
  trade: null,
  employment_type: null,
  cost_rate: 50,
  pay_rate: null,
  oncost_pct: null,
  company_id: null,
  ...more,
})
const lines = [line('Joinery'), line('Labour')]
const ben = { crew_member_id: 'ben', crew_name: 'Ben', cost_rate: null }

test('costs the shifts of a job onto its lines', () => {
  const piece = { unit_id: null, stage: null, budget_line_id: null }
  const labour = provisionalLabourOf(
    [
      shift('split', '04', {
        allocations: [
          { id: 'kitchen', hours: 6, unit_id: 'kitchen', stage: 'constructor', budget_line_id: 'Joinery' },
          { ...piece, id: 'rest', hours: 2 },
        ],
      }),
      shift('plain', '03'),
      shift('unpriced', '03', ben),
      shift('hired', '03', { crew_member_id: 'cat', company_id: 'hire firm' }),
      shift('open', '05', { end_time: null }),
      shift('all break', '05', { unpaid_break_minutes: 600 }),
    ],
    lines,
  )
  expect(labour).toEqual({
    amount: 800,
    hours: 16,
    shifts: 2,
    people: ['Ana'],
    noRate: { shifts: 1, hours: 8 },
    oldest: '2026-03-03T07:00:00+10:00',
    byLine: new Map([
      ['Joinery', { amount: 300, hours: 6, shifts: 1 }],
      ['Labour', { amount: 500, hours: 10, shifts: 2 }],
    ]),
    companyCrew: { shifts: 1, hours: 8 },
    byUnit: new Map([
      ['kitchen', { amount: 300, hours: 6, shifts: 1, byStage: new Map([['constructor', { amount: 300, hours: 6 }]]) }],
    ]),
  })
  expect(provisionalLabourEntries(labour, 'Joinery')).toEqual([
    { amount: 300, type: 'labour_timesheet', source: 'timesheet', approved: false, voided_at: null, provisional: true },
  ])
  expect(provisionalLabourEntries(labour, 'Roof')).toEqual([])
  expect(provisionalLabourEntries(null, 'Joinery')).toEqual([])
  expect(provisionalLabourEntries({ byLine: { Roof: { amount: 5 } } }, 'Roof')).toMatchObject([{ amount: 5 }])
})

test.each<[string, string, ProvisionalOptions, number, number]>([
  ['a job rate from the 3rd', '03', { jobRates: new Map([['ana', [{ rate: 60, from_date: '2026-03-03' }]]]) }, 480, 0],
  ['the day before it', '02', { jobRates: new Map([['ana', [{ rate: 60, from_date: '2026-03-03' }]]]) }, 400, 0],
  ['an empty job rate', '03', { jobRates: new Map([['ana', [{ rate: null, from_date: '2026-03-03' }]]]) }, 0, 1],
])('%s', (_, day, options, amount, unpriced) => {
  const labour = provisionalLabourOf([shift('one', day)], [], options)
  expect(labour).toMatchObject({ amount, noRate: { shifts: unpriced } })
  expect(labour.byLine.get(NO_BUDGET_LINE)?.amount ?? 0).toBe(amount)
})

test('days are those of Brisbane unless the firm is elsewhere', () => {
  const history = new Map([
    ['ana', [{ effective_from: '2026-03-03', cost_rate: 70, pay_rate: null, employment_type: null, oncost_pct: null }]],
  ])
  const amount = (timeZone?: string) => provisionalLabourOf([shift('one', '03')], [], { history, timeZone }).amount
  expect(amount()).toBe(560)
  expect(amount('Europe/London')).toBe(400)
})

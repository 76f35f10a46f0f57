import { describe, expect, test } from 'vitest'
import {
  type DayworkShift,
  dayworkShiftsFor,
  dayworkWeeks,
  docketReceiptLines,
  priceDaywork,
  receivedRateValue,
} from '@/domain/orders/order/daywork-pricing'

const timeZone = 'Australia/Brisbane'
const TUESDAY = '2026-03-10'
const SATURDAY = '2026-03-14'

let number = 0
function shift(day: string, from: string, hours: number, more: Partial<DayworkShift> = {}): DayworkShift {
  const start_time = `${day}T${from}:00+10:00`
  const end_time = new Date(Date.parse(start_time) + hours * 3_600_000).toISOString()
  return { id: `shift-${number++}`, start_time, end_time, contact_id: 'ann', ...more }
}

const RATES = { normal: 80, overtime: 120, after_hours: 150, day: 700 }
const linesOf = (...kinds: (keyof typeof RATES)[]) =>
  kinds.map((kind) => ({ id: kind, rate_kind: kind, unit_price: RATES[kind] }))

describe('pricing', () => {
  const split = [shift(TUESDAY, '07:00', 5), shift(TUESDAY, '13:00', 4.5)]
  const saturday = [shift(SATURDAY, '07:00', 6)]
  const night = [shift('2026-03-13', '22:00', 8)]

  test.each([
    ['overtime after 8 hours of a day', linesOf('normal', 'overtime'), split, ['normal 8', 'overtime 1.5'], 820, 0],
    ['overtime at the normal rate', linesOf('normal'), split, ['normal 9.5'], 760, 0],
    ['only overtime has a rate', linesOf('overtime'), [...split, ...saturday], ['overtime 1.5'], 180, 14],
    ['by the day', linesOf('day'), [...split, ...saturday], ['day 2'], 1400, 0],
    ['by the hour where both are there', linesOf('day', 'normal'), split, ['normal 9.5'], 760, 0],
    ['a weekend', linesOf('normal', 'after_hours'), saturday, ['after_hours 6'], 900, 0],
    ['a weekend without a rate of its own', linesOf('normal'), saturday, ['normal 6'], 480, 0],
    ['a night belongs to the day it began on', linesOf('normal', 'after_hours'), night, ['normal 8'], 640, 0],
    ['without rates', [{ id: 'free', rate_kind: 'normal', unit_price: 0 }], saturday, [], 0, 6],
  ])('%s', (_, lines, shifts, quantities, amount, unpriced) => {
    const priced = priceDaywork({ lines, shifts, timeZone })
    expect(priced.lines.map((line) => `${line.rate_kind} ${line.qty}`)).toEqual(quantities)
    expect(priced).toMatchObject({ amount, unpriced_hours: unpriced, workers: 1 })
  })

  test('a priced line is what a docket stores; the first line of a kind counts', () => {
    const lines = [...linesOf('normal'), { id: 'later', rate_kind: 'normal', unit_price: 1 }]
    const shifts = [shift(TUESDAY, '07:00', 7.256)]
    expect(priceDaywork({ lines, shifts, timeZone })).toEqual({
      hours: 7.27,
      lines: [
        { work_order_line_id: 'normal', rate_kind: 'normal', qty: 7.27, unit: 'hr', unit_price: 80, amount: 581.6 },
      ],
      amount: 581.6,
      unpriced_hours: 0,
      workers: 1,
    })
  })

  test('people are counted once, and only when they worked', () => {
    const visitor = (visitor_name: string) => shift(TUESDAY, '07:00', 5, { contact_id: null, visitor_name })
    const shifts = [
      visitor('Bo Burn'),
      visitor('  bo burn '),
      shift(TUESDAY, '07:00', 1, { end_time: null }),
      shift(TUESDAY, '07:00', 1, { unpaid_break_minutes: 60 }),
    ]
    expect(priceDaywork({ lines: linesOf('normal', 'overtime'), shifts, timeZone })).toMatchObject({
      hours: 10,
      amount: 880,
      workers: 1,
    })
  })
})

test('weeks begin on the Monday of the site', () => {
  const monday = shift('2026-03-09', '07:00', 8)
  const sunday = shift('2026-03-15', '07:00', 8)
  const before = shift('2026-03-08', '07:00', 8)
  expect(dayworkWeeks([monday, sunday, before], timeZone)).toEqual([
    { week_start: '2026-03-02', shifts: [before] },
    { week_start: '2026-03-09', shifts: [monday, sunday] },
  ])
})

test('a lump-sum order takes only the shifts signed in as daywork', () => {
  const end_time = '2026-03-10T05:00:00Z'
  const plain = { end_time }
  const daywork = { end_time, daywork: true }
  const shifts = [plain, daywork, { daywork: true }, { end_time, daywork: true, daywork_docket_id: 'd' }]
  expect(dayworkShiftsFor(null, shifts)).toEqual([daywork])
  expect(dayworkShiftsFor('schedule_of_rates', shifts)).toEqual([plain, daywork])
})

test('receipts add up by order line, and only rate lines have received a rate', () => {
  const lines = [
    { work_order_line_id: 'a', qty: 7.25 },
    { work_order_line_id: 'b', qty: 1 },
    { work_order_line_id: 'a', qty: 0.5 },
  ]
  expect(docketReceiptLines(lines)).toEqual([
    { work_order_line_id: 'a', qty_received: 7.75 },
    { work_order_line_id: 'b', qty_received: 1 },
  ])
  const ordered = [
    { rate_kind: 'normal', received_qty: 12.5, unit_price: 80 },
    { rate_kind: null, received_qty: 1, unit_price: 12_000 },
  ]
  expect(receivedRateValue(ordered)).toBe(1000)
})

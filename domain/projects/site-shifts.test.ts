import { expect, test } from 'vitest'
import { planMerge, warningText } from '@/domain/projects/site-shifts'

const at = (clock: string) => `2026-03-10T${clock}:00.000Z`
const shift = (shift_id: string, since: string) => ({ shift_id, since })

test('several sign-ins become one shift from the first of them', () => {
  const steps = planMerge([
    shift('nine', '2026-03-10T19:00:00+10:00'),
    shift('seven', at('07:00')),
    shift('later', at('07:05')),
  ])
  expect(steps).toEqual([
    { shift_id: 'seven', change: { end_time: at('07:00'), unpaid_break_minutes: 0 } },
    { shift_id: 'later', change: { end_time: at('07:05'), unpaid_break_minutes: 0 } },
    { shift_id: 'nine', change: { start_time: at('07:00') } },
  ])
  expect(planMerge([shift('only', at('07:00'))])).toEqual([])
  expect(planMerge([])).toEqual([])
})

test('a warning says its detail, or else what its code says', () => {
  expect(warningText({ code: 'WHITE_CARD_EXPIRED', detail: '' })).toBe('white card expired')
  expect(warningText({ code: 'white_card', detail: 'White_card ends today' })).toBe('White_card ends today')
})

import { expect, it } from 'vitest'
import { gstPeriodFor } from '@/domain/finance/gst/gst-period'

const JULY = '07-01'

it.each([
  ['quarterly', JULY, '2025-08-15', 0, '2025-07-01', '2025-09-30', '1 Jul – 30 Sep 2025', '2025-10-28'],
  ['quarterly', JULY, '2025-08-15', -1, '2025-04-01', '2025-06-30', '1 Apr – 30 Jun 2025', '2025-07-28'],
  ['quarterly', JULY, '2025-10-01', 0, '2025-10-01', '2025-12-31', '1 Oct – 31 Dec 2025', '2026-02-28'],
  ['quarterly', JULY, '2026-06-30T23:00:00Z', 0, '2026-04-01', '2026-06-30', '1 Apr – 30 Jun 2026', '2026-07-28'],
  ['quarterly', '04-06', '2025-11-02', 0, '2025-10-06', '2026-01-05', '6 Oct 2025 – 5 Jan 2026', '2026-02-28'],
  ['monthly', JULY, '2025-12-31', 0, '2025-12-01', '2025-12-31', 'Dec 2025', '2026-01-21'],
  ['monthly', '01-31', '2025-03-02', 0, '2025-01-31', '2025-03-02', 'Jan 2025', '2025-04-21'],
  ['monthly', '01-31', '2025-04-03', 0, '2025-04-03', '2025-05-02', 'Apr 2025', '2025-06-21'],
  ['annual', JULY, '2026-03-10', 0, '2025-07-01', '2026-06-30', '1 Jul 2025 – 30 Jun 2026', null],
] as const)('%s from %s, holding %s, moved by %i', (period, fy_start, day, offset, start, end, label, lodge_by) => {
  const note =
    period === 'annual'
      ? 'Annual GST return: lodged with the income tax return — confirm the due date with your accountant.'
      : null
  expect(gstPeriodFor({ period, fy_start }, day, offset)).toEqual({
    key: start,
    label,
    start,
    end,
    kind: period,
    lodge_by,
    note,
  })
})

it('refuses what is no day', () => {
  expect(() => gstPeriodFor({ period: 'monthly', fy_start: JULY }, '10 March')).toThrow(RangeError)
  expect(() => gstPeriodFor({ period: 'monthly', fy_start: 'July' }, '2026-03-10')).toThrow(RangeError)
})

import { expect, test } from 'vitest'
import {
  pipelineWaterfall,
  type SnapshotLead,
  type WaterfallLead,
  waterfallBase,
} from '@/domain/crm/figures/pipeline-waterfall'

const then = (lead_id: string, value: SnapshotLead['value'], stage = 'estimating', close: string | null = null) => ({
  lead_id,
  value,
  stage,
  expected_close_date: close,
})
const now = (id: string, value: WaterfallLead['value'], stage = 'estimating', values: Partial<WaterfallLead> = {}) => ({
  id,
  title: `Lead ${id}`,
  value,
  stage,
  lost_reason: null,
  expected_close_date: null,
  ...values,
})

test('every change of the open value is on one step', () => {
  const result = pipelineWaterfall({
    since: '2026-03-09',
    snapshot: [
      then('up', 100_000, 'estimating', '2026-03-31'),
      then('same', '500'),
      then('down', 900, 'on_hold'),
      then('lost', 10),
      then('declined', 20),
      then('won', 30),
      then('gone', 40),
      then('back', 70, 'won'),
    ],
    leads: [
      now('up', 120_000, 'estimating', { expected_close_date: '2026-04-30T00:00:00Z' }),
      now('same', 500, 'estimating', { expected_close_date: '2026-04-30' }),
      now('down', 'soon'),
      now('lost', 10, 'lost', { lost_reason: 'price' }),
      now('declined', 20, 'lost', { lost_reason: 'declined' }),
      now('won', 35, 'won'),
      now('back', 70),
      now('new', 80),
    ],
  })
  expect(result.rows.map((row) => [row.key, row.amount, row.leads.map(({ id }) => id)])).toEqual([
    ['open', 101_500, []],
    ['new', 150, ['new', 'back']],
    ['up', 20_000, ['up']],
    ['down', -900, ['down']],
    ['lost', -10, ['lost']],
    ['declined', -20, ['declined']],
    ['won', -30, ['won']],
    ['removed', -40, [null]],
    ['close', 120_650, []],
  ])
  expect(result.balanced).toBe(true)
  expect(result.pushed).toEqual([{ id: 'up', title: 'Lead up', amount: 120_000 }])
})

test('when nothing changed there are no steps', () => {
  const { rows, balanced } = pipelineWaterfall({ since: '', snapshot: [then('a', 5)], leads: [now('a', 5)] })
  expect(rows.map(({ label, amount }) => [label, amount])).toEqual([
    ['Open last Monday', 5],
    ['Open now', 5],
  ])
  expect(balanced).toBe(true)
})

test('the base is the latest snapshot from before the day', () => {
  const dates = ['2026-03-16', '2026-03-02', '2026-03-09']
  expect([waterfallBase(dates, '2026-03-16'), waterfallBase(dates, '2026-03-02')]).toEqual(['2026-03-09', null])
})

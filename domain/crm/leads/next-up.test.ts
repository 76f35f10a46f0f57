import { expect, test } from 'vitest'
import { type NextUpLead, nextUp, nextUpCounts } from '@/domain/crm/leads/next-up'

const TODAY = '2026-03-10'
const lead = (values: Partial<NextUpLead>): NextUpLead => ({ id: 'a', title: 'Deck', stage: 'site_visit', ...values })
const waiting = {
  emailId: 'e',
  fromName: 'Jo Field',
  fromAddress: 'jo@c.test',
  at: '2026-03-09T22:00:00Z',
  subject: null,
}
const sequence = { name: 'Chase', step: 'second e-mail' }
const step = (due?: string) => ({ title: 'Call Jo', due })

test.each<[Partial<NextUpLead>, string, string, string | null, boolean]>([
  [{ stage: 'enquiry', unanswered: true, waiting }, 'respond', 'New enquiry, not answered yet', null, true],
  [{ unanswered: true, waiting }, 'waiting', 'Jo wrote yesterday — no reply yet', '2026-03-09', true],
  [{ nextStep: step('2026-03-09') }, 'overdue', 'Call Jo — 1 day overdue', '2026-03-09', true],
  [{ quoteDue: '2026-03-17' }, 'quote_due', 'Quote due in 7 days', '2026-03-17', true],
  [{ quoteDue: TODAY, nextStep: step() }, 'quote_due', 'Quote due today', TODAY, false],
  [{ quoteDue: '2026-03-08' }, 'quote_due', 'Quote was due 2 days ago', '2026-03-08', true],
  [{ quoteDue: '2026-03-18' }, 'no_step', 'Nothing agreed to do next', null, true],
  [{ quoteDue: TODAY, stage: 'negotiation' }, 'no_step', 'Nothing agreed to do next', null, true],
  [{ stage: 'estimating' }, 'go_no_go', 'Estimating without a go / no-go', null, true],
  [{ stage: 'estimating', bid: 'go', sequence }, 'later', 'Chase: second e-mail', null, false],
  [{ sequence: { ...sequence, due: '2026-03-13' } }, 'later', 'Chase: second e-mail, in 3 days', '2026-03-13', false],
  [{ sequence: { ...sequence, due: '2026-03-09' } }, 'later', 'Chase: second e-mail, today', '2026-03-09', false],
  [{ nextStep: step(TODAY) }, 'later', 'Call Jo — today', TODAY, false],
  [{ nextStep: step('2026-03-11') }, 'later', 'Call Jo — in 1 day', '2026-03-11', false],
  [{ nextStep: step(), decisionDate: '2026-04-01' }, 'later', 'Next step set', '2026-04-01', false],
  [{ stage: 'on_hold' }, 'later', 'On hold', null, true],
])('%o', (values, section, why, sortDate, stale) => {
  const rows = nextUp([lead(values)], TODAY).flatMap((group) => group.rows)
  expect(rows).toMatchObject([{ section, why, sortDate, stale, rotting: false }])
})

test('a lead rots when it is past the limit of its stage', () => {
  const state = (stageLimit: number | null, stageDays: number) => {
    const [row] = nextUp([lead({ nextStep: step(), stageLimit, stageDays })], TODAY).flatMap((group) => group.rows)
    return [row?.rotting, row?.stale]
  }
  expect([state(10, 11), state(10, 10), state(null, 99)]).toEqual([
    [true, true],
    [false, false],
    [false, false],
  ])
})

test('dated rows come first, then the most valuable; closed leads never', () => {
  const held = (id: string, values: Partial<NextUpLead>) => lead({ id, stage: 'on_hold', ...values })
  const leads = [
    held('small', { value: 5 }),
    held('large', { weighted: 50, value: 1 }),
    held('titled', { value: 5, title: 'Annex' }),
    held('late', { decisionDate: '2026-05-01', value: 900 }),
    held('soon', { decisionDate: '2026-04-01', pipelineId: 'p1' }),
    lead({ id: 'won', stage: 'won' }),
    lead({ id: 'lost', stage: 'lost' }),
  ]
  const groups = nextUp(leads, TODAY)
  expect(groups.at(-1)?.rows.map(({ id }) => id)).toEqual(['soon', 'late', 'large', 'titled', 'small'])
  expect(nextUpCounts(groups)).toEqual({
    respond: 0,
    waiting: 0,
    overdue: 0,
    quote_due: 0,
    go_no_go: 0,
    no_step: 0,
    later: 5,
  })
  expect(nextUpCounts(nextUp(leads, TODAY, { pipeline: 'p1' })).later).toBe(1)
})

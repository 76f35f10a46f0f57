import { expect, test } from 'vitest'
import type { TaskCategory } from '@/domain/tasks/areas'
import { assessJob } from '@/domain/tasks/job-assessment'
import type { AreaCheck, JobAssessmentInput } from '@/domain/tasks/job-snapshot'

const TODAY = '2026-03-10'

const QUIET: JobAssessmentInput = {
  today: TODAY,
  job: { name: 'Harbour House', status: 'active', contract_sum: 0 },
  estimate: { lines: 12, unapproved_lines: 0, sections: [] },
  scope: { has_sow_document: true, trades: 1, trades_unconfirmed: 0, open_gaps: 0, approved: true },
  tenders: [],
  trades: [],
  drawings: { sheets: 1, preliminary: false },
  rfis: [],
  contract: { sov_lines: 1, sov_locked: true, budget_lines: 2, esign: [] },
  quote: null,
  variations: [],
  programme: { tasks: 3, complete: 1, in_progress: 1, delayed: 0, baseline_set: true, overdue: [], next: [] },
  orders: [],
  site: { induction_set_up: true, swms: 2, sign_ins_7d: 9, last_diary: '2026-03-07', incidents_14d: 0 },
  defects: { open: 0, overdue: 0 },
  money: {
    claims: [],
    last_claim_at: '2026-02-07T22:00:00Z',
    costs_unapproved: 0,
    sub_claims_awaiting: 0,
    money_decisions_waiting: 0,
  },
  comms: { unanswered: [], drafts_waiting: 0 },
  notes: [],
}
const { job, programme, site, money, contract } = QUIET

/** The check of one area of a job that is on site, unless it says otherwise. */
function checkOf(area: TaskCategory, changes: Partial<JobAssessmentInput>, status = 'active'): AreaCheck {
  const { checks } = assessJob({ ...QUIET, job: { ...job, status }, ...changes })
  return checks.find((check) => check.area === area) as AreaCheck
}

test('a job in good order has no gap in any of the thirteen areas', () => {
  const { stage, checks } = assessJob(QUIET)
  expect(stage).toBe('on_site')
  expect(checks.map(({ area, state }) => `${area} ${state}`)).toEqual([
    'estimate done',
    'scope ok',
    'tenders ok',
    'drawings ok',
    'documents ok',
    'variations ok',
    'programme ok',
    'contractors ok',
    'orders ok',
    'build ok',
    'handover ok',
    'money ok',
    'communications ok',
  ])
  expect(checks.flatMap(({ gaps, ahead }) => [...gaps, ...ahead])).toEqual([])
})

test('while a job is quoted, what comes later is not missing', () => {
  const nothing = { lines: 0, unapproved_lines: 0, sections: [] }
  const { checks } = assessJob({
    ...QUIET,
    job: { name: 'New', status: 'lead' },
    estimate: nothing,
    scope: null,
    site: { ...site, induction_set_up: false, swms: 0, last_diary: null },
  })
  expect(checks.flatMap(({ area, state }) => (state === 'not_yet' ? area : []))).toEqual(
    'scope documents variations programme contractors orders build handover money'.split(' '),
  )
  expect(checks[0]).toMatchObject({ state: 'gap', facts: ['0 lines in 0 sections'], gaps: ['No estimate yet'] })
})

type Case = [TaskCategory, Partial<JobAssessmentInput>, Partial<AreaCheck>]

const withoutFirm = (starts?: string) => ({ trades: [{ trade: 'Tiling', starts }] })
const covered = (cover_expires: string) => ({ trades: [{ trade: 'Tiling', engaged: 'Ace', cover_expires }] })
const rfi = (number: number | null, due?: string) => ({ rfis: [{ number, subject: ' Beam\n size ', due }] })
const mail = (at: string) => ({ ...QUIET.comms, unanswered: [{ at, subject: 'Tiles', from: 'Ann' }] })
const percents = (planned_pct: number, actual_pct: number) => ({ programme: { ...programme, planned_pct, actual_pct } })
const NEAR = 'Practical completion is near — start the close-out checklist and the defects walk'

test.each<Case>([
  // Days on either side of a limit.
  [
    'contractors',
    withoutFirm('2026-03-09'),
    { state: 'behind', gaps: ['Tiling starts 2026-03-09 (already due) and nobody is engaged'] },
  ],
  [
    'contractors',
    withoutFirm(TODAY),
    { state: 'gap', gaps: ['Tiling starts 2026-03-10 (in 0 days) and nobody is engaged'] },
  ],
  ['contractors', withoutFirm('2026-03-31'), { gaps: ['Tiling starts 2026-03-31 (in 21 days) and nobody is engaged'] }],
  ['contractors', withoutFirm('2026-04-01'), { state: 'ok', ahead: ['Engage Tiling before 2026-04-01'] }],
  ['contractors', withoutFirm('2026-13-01'), { state: 'ok', ahead: ['Engage Tiling before 2026-13-01'] }],
  ['contractors', withoutFirm(), { facts: ['Tiling: nobody engaged'], ahead: ['Engage Tiling'] }],
  ['contractors', covered('2026-03-09'), { gaps: ['Ace: insurance/workcover expired 2026-03-09'] }],
  ['contractors', covered('2026-04-09'), { gaps: [], ahead: ['Ace: cover expires 2026-04-09'] }],
  ['contractors', covered('2026-04-10'), { gaps: [], ahead: [] }],
  [
    'programme',
    percents(60, 50),
    { state: 'behind', gaps: ['Behind programme: 50% done against 60% planned — recover or re-plan'] },
  ],
  ['programme', percents(60, 51), { state: 'ok' }],
  ['build', { site: { ...site, last_diary: '2026-03-06' } }, { gaps: ['Site diary not kept since 2026-03-06'] }],
  ['build', { site: { ...site, last_diary: null } }, { gaps: ['Site diary not kept since the start'] }],
  [
    'money',
    { money: { ...money, last_claim_at: '2026-02-06T22:00:00Z' } },
    { gaps: ["No progress claim since 2026-02-06 — draft this period's claim"] },
  ],
  ['handover', { job: { ...job, end_date: '2026-04-07' } }, { ahead: [NEAR] }],
  ['handover', { job: { ...job, end_date: '2026-04-08' } }, { ahead: [] }],
  ['handover', percents(85, 85), { ahead: [NEAR] }],
  ['communications', { comms: mail('2026-03-09T01:00:00Z') }, { ahead: ['To answer: "Tiles" from Ann'] }],
  ['communications', { comms: mail('2026-03-08T23:00:00Z') }, { gaps: ['Unanswered for 2 days: "Tiles" from Ann'] }],
  [
    'variations',
    { variations: [{ title: 'Deck', status: 'sent', raised_at: '2026-03-03' }] },
    { state: 'behind', gaps: ['Variation "Deck" (sent) open 7 days — get it decided'] },
  ],
  [
    'variations',
    { variations: [{ title: 'Deck', status: 'sent' }] },
    { state: 'ok', ahead: ['Variation "Deck" (sent)'] },
  ],
  // A number that is missing leaves one blank.
  ['drawings', rfi(12, '2026-03-09'), { state: 'behind', gaps: ['RFI 12 "Beam size" — answer was due 2026-03-09'] }],
  [
    'drawings',
    rfi(null, TODAY),
    { facts: ['1 drawing sheet registered', '1 open RFI'], ahead: ['RFI "Beam size" due 2026-03-10'] },
  ],
  [
    'money',
    {
      money: {
        ...money,
        claims: [
          { status: 'sent', due: '2026-03-01' },
          { number: 0, status: 'sent', due: '2026-03-01' },
        ],
      },
    },
    {
      gaps: ['Claim (sent) was due 2026-03-01 — chase payment', 'Claim 0 (sent) was due 2026-03-01 — chase payment'],
    },
  ],
  [
    'orders',
    { orders: [{ number: 17, status: 'issued' }, { status: 'Completed' }] },
    { facts: ['2 orders: 1 open (not yet completed)', 'Order 17 : issued'] },
  ],
  [
    'orders',
    { orders: [{ kind: 'PO', company: 'Ace', trade: 'Tiling', status: 'issued', due: '2026-03-01' }] },
    {
      state: 'behind',
      gaps: ['PO to Ace [Tiling]: issued, due 2026-03-01 — past its due date and not completed; confirm progress'],
    },
  ],
  [
    'handover',
    { defects: { open: 2, overdue: 1 } },
    { state: 'behind', facts: ['2 open defects, 1 overdue'], gaps: ['1 defect past their due date'] },
  ],
  [
    'build',
    { site: { ...site, swms: 0 } },
    { facts: ['Induction set up; 0 SWMSs; 9 sign-ins in 7 days; last diary 2026-03-07'] },
  ],
  [
    'documents',
    { contract: { ...contract, esign: [{ name: 'Deed', sent_at: '2026-03-05' }] } },
    { state: 'gap', gaps: ['"Deed" sent for signature 5 days ago, not signed — follow up'] },
  ],
])('%s of a job on site: %j', (area, changes, expected) => {
  expect(checkOf(area, changes)).toMatchObject(expected)
})

test('an open task that lists the trade is named', () => {
  const site_cover = { title: 'Cover on site', lines: ['Tiler — nobody yet'] }
  expect(checkOf('contractors', { ...withoutFirm(TODAY), site_cover }).gaps).toEqual([
    'Tiling starts 2026-03-10 (in 0 days) and nobody is engaged — already on the open task "Cover on site"',
  ])
})

test.each([
  ['2026-03-03', ['Quote sent 7 days ago with no decision — follow up']],
  ['2026-03-04', []],
])('a quote sent on %s', (last_sent_at, gaps) => {
  expect(checkOf('documents', { quote: { sent: true, last_sent_at, accepted: false } }, 'quoting').gaps).toEqual(gaps)
})

test('a scope says what is unsettled', () => {
  const scope = { has_sow_document: false, trades: 3, trades_unconfirmed: 0, open_gaps: 0, approved: false }
  expect(checkOf('scope', { scope: { ...scope, trades_missing: 2, lines_uncovered: 1 } })).toMatchObject({
    facts: [
      'No scope of works document; 3 trades scoped, 0 unconfirmed, 0 open gaps; 2 estimate trades with no scope, 1 approved estimate line not in the scope',
    ],
    gaps: ['Scope not settled: 2 estimate trades with no scope; 1 approved estimate line not in the scope'],
  })
  expect(checkOf('scope', { scope: { ...scope, open_gaps: 1 } }).gaps).toEqual([
    'Scope not settled: 0 trade(s) unconfirmed, 1 open gap',
  ])
  expect(checkOf('scope', { scope: { ...scope, trades: 0 } }).gaps).toEqual(['No scope of works yet'])
})

test('tenders: what was sent, what came back, and what nobody was asked for', () => {
  const sections = ['Tiling', 'Painting', 'Roofing', 'Steel'].map((name) => ({ name, subcontracted: true }))
  const tenders = [
    { status: 'rfq', package: 'Tiles', trade: 'Tiling', invited: 0 },
    { status: 'rfq', package: 'Paint', invited: 0 },
    { status: 'open', package: 'Roofing works', invited: 3, responded: 2, due: '2026-03-09' },
    { status: 'open', package: 'Frames', invited: 1, responded: 1, due: '2026-03-09' },
    { status: 'draft', package: 'Fence' },
  ]
  const estimate = { ...QUIET.estimate, sections }
  expect(checkOf('tenders', { tenders, estimate })).toMatchObject({
    state: 'behind',
    facts: [
      'Tiles: drafted, never sent',
      'Paint: drafted, never sent',
      'Roofing works: 3 invited, 2 replied, due 2026-03-09',
      'Frames: 1 invited, 1 replied, due 2026-03-09',
      'Fence: tender drafted, not sent',
    ],
    gaps: [
      'Tiling: the RFQ was drafted but never sent',
      'Paint: the RFQ was drafted but never sent',
      'Roofing works: due 2026-03-09, 2 of 3 replied — chase or widen the field',
      'Frames: 1 quote(s) back, not awarded — level and award',
      'Fence: the tender was drafted but never sent',
      'Subcontracted in the estimate but not out to tender or engaged: Steel',
    ],
  })
  // Any engaged trade answers a request that names none.
  const trades = [{ trade: 'Wall and floor tiling', engaged: 'Ace' }]
  expect(checkOf('tenders', { tenders: tenders.slice(0, 2), trades }, 'quoting')).toMatchObject({
    state: 'ok',
    gaps: [],
  })
})

import { expect, test } from 'vitest'
import { taskArea } from '@/domain/tasks/areas'
import { renderJobBrief } from '@/domain/tasks/job-brief'
import type { JobAssessmentInput } from '@/domain/tasks/job-snapshot'

const QUOTING: JobAssessmentInput = {
  today: '2026-03-10',
  job: { name: 'Harbour  House', client: 'Ann Lee', status: 'quoting', end_date: '2026-03-05', head_pm: 'Max' },
  estimate: { lines: 2, unapproved_lines: 1, sections: [{ name: 'Tiling', subcontracted: true }] },
  tenders: [],
  trades: [],
  rfis: [{ subject: 'Beam size' }],
  contract: { sov_lines: 0, sov_locked: false, budget_lines: 0, esign: [] },
  variations: [],
  programme: { tasks: 0, complete: 0, in_progress: 0, delayed: 0, baseline_set: false, overdue: [], next: [] },
  orders: [{ kind: 'PO', number: 4, status: 'issued', due: '2026-03-01' }],
  site: { induction_set_up: false, swms: 0, sign_ins_7d: 0, last_diary: null, incidents_14d: 0 },
  defects: { open: 0, overdue: 0 },
  money: {
    claims: [],
    last_claim_at: null,
    costs_unapproved: 0,
    sub_claims_awaiting: 0,
    money_decisions_waiting: 1,
  },
  comms: { unanswered: [], drafts_waiting: 0 },
  notes: ['No work on\nFridays'],
  meetings: {
    stage_label: 'Quoting',
    upcoming: [{ title: 'Site walk', starts_at: '2026-03-12T00:00:00Z' }],
    suggested: [
      {
        title: 'Review',
        optional: true,
        with: ['client', 'architect'],
        when: 'before the quote',
        reason: 'repeat_due',
      },
      { title: 'Handover', with: [], when: 'after the win', reason: 'stage' },
    ],
  },
}

const render = (job: JobAssessmentInput) => renderJobBrief(job, (area) => taskArea(area).label)

test('the brief of a job that is being quoted', () => {
  expect(render(QUOTING)).toBe(`STAGE: Quoting — not won yet.
Job Harbour House for Ann Lee; status quoting; finish 2026-03-05; head PM Max.
5 days PAST the finish date.

HOW THIS JOB IS RUN (recorded decisions):
- No work on Fridays

MEETINGS (stage meeting plan: Quoting) — a person books these (the job's Meetings panel, or create_meeting when they ask). Never raise a task for a meeting: a booked meeting already gives its organiser a task.
- booked: Site walk on 2026-03-12
- suggested (optional): Review with the client and architect — before the quote (due again)
- suggested: Handover — after the win (not booked yet)

AREA BY AREA — the checklist. Each GAP or BEHIND line is a candidate for exactly one task in that area; "ahead" is what is coming.

## Estimate [area: estimate] — GAPS
Expected now: Every trade priced and every line approved before the job can be marked won.
- 2 lines in 1 section, 1 not yet approved
- GAP: 1 estimate line still to be approved — the job cannot be marked won until they are

## Scope [area: scope] — GAPS
Expected now: A scope of works per trade, with exclusions, ready to go out with the tenders and the quote.
- GAP: No scope of works yet

## Tenders [area: tenders] — GAPS
Expected now: Subcontracted trades out to tender early enough that their prices are in the quote.
- GAP: Subcontracted in the estimate but not out to tender: Tiling

## Drawings & RFIs [area: drawings] — in order
Expected now: A current drawing set registered, and every RFI answered before the work it holds up.
- No drawings in the drawing register
- 1 open RFI
- ahead: RFI "Beam size"

## Contracts & documents [area: documents] — in order
Expected now: The quote out to the client, and followed up until it is decided.

## Variations [area: variations] — not yet (this stage)
Expected now: Every variation priced, sent and decided by the client before the work is done; approved ones billed.

## Programme [area: programme] — not yet (this stage)
Expected now: Not needed to win — a summary programme helps the quote; the full one is built at the win.

## Subcontractors [area: contractors] — not yet (this stage)
Expected now: Not engaged yet — trades are tendered while quoting and engaged at the win.

## Purchase orders [area: orders] — BEHIND
Expected now: Not ordered yet — nothing is bought before the win.
- 1 order: 1 open (not yet completed)
- GAP: PO 4 : issued, due 2026-03-01 — past its due date and not completed; confirm progress

## Site [area: build] — not yet (this stage)
Expected now: Not on site.
- Induction not set up; 0 SWMSs; 0 sign-ins in 7 days; last diary never

## Defects & handover [area: handover] — not yet (this stage)
Expected now: Near the end: defects walked and closed, the close-out checklist (as-builts, O&M, warranties, certificates, keys) gathered before PC.

## Money [area: money] — not yet (this stage)
Expected now: Nothing to bill before the win.
- 1 money decision waiting on Money → Decide

## Comms [area: communications] — in order
Expected now: Every email from the client, a subcontractor or a supplier answered within two working days; drafts approved or discarded.`)
})

test('the finish day itself is not past', () => {
  const lines = render({ ...QUOTING, job: { name: 'Shed', number: 'J7', end_date: '2026-03-10' } }).split('\n')
  expect(lines[1]).toBe('Job J7 Shed; status unknown; finish 2026-03-10; no head PM.')
  expect(lines[2]).toBe('0 days to the finish date.')
})

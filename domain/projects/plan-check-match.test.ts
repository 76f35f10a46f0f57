import { expect, test } from 'vitest'
import {
  carryPlanCheckFindingLinks,
  firstClause,
  NO_PLAN_CHECK_RFI_SIGNALS,
  type PlanCheckRfi,
  planCheckRfiEngagement,
  planCheckRfiWords,
  planPlanCheckMirror,
} from './plan-check-match'

const rfi = (id: string, subject: string, description: string, more: Partial<PlanCheckRfi> = {}): PlanCheckRfi => ({
  id,
  rfi_number: id.toUpperCase(),
  status: 'open',
  subject,
  description,
  ...more,
})
const plan = (
  previous: object | null,
  next: object,
  rfis: PlanCheckRfi[],
  more: { unmatchedEngaged?: string; signals?: typeof NO_PLAN_CHECK_RFI_SIGNALS } = {},
) => planPlanCheckMirror({ previous, next, rfis, signals: NO_PLAN_CHECK_RFI_SIGNALS, ...more })

test.each([
  ['Which beam is right? The section shows two. Please confirm.', 'Which beam is right? The section shows two'],
  ['A clearance of 1.5 m is drawn', 'A clearance of 1.5 m is drawn'],
  ['Stair width – not given', 'Stair width'],
  ['. Later', '. Later'],
  [`${'a'.repeat(108)} ${'b'.repeat(91)}`, `${'a'.repeat(108)}…`],
])('the subject of %j is %j', (text, subject) => expect(firstClause(text)).toBe(subject))

test('a question is taken from wherever the check wrote it', () => {
  expect(planCheckRfiWords({ subject: ' Stair  width ', question: ' How wide? ' })).toEqual({
    subject: 'Stair width',
    description: 'How wide?',
  })
  expect([planCheckRfiWords({ description: ' ' }), planCheckRfiWords('How wide?')]).toEqual([null, null])
})

test('an RFI that the check raised follows its question, and goes with it', () => {
  const asked = { subject: 'Beam', description: 'Which beam?', sheet_ref: 'S01' }
  const previous = { rfi_items: [asked, { subject: 'Pit', description: 'Where?' }], rfi_ids: ['r1', 'r2'] }
  const rfis = [rfi('r1', 'Beam', 'Which beam?'), rfi('r2', 'Pit', 'Where?')]
  const same = plan(previous, { rfi_items: [asked, previous.rfi_items[1]] }, rfis)
  expect(same).toMatchObject({ rfi_ids: ['r1', 'r2'], create: [], refresh: [], withdraw: [], kept: [] })

  const reworded = { subject: 'BEAM', text: 'Is it a 200UB or a 180UB?' }
  const changed = plan(
    previous,
    { rfi_items: [{ subject: ' ' }, { subject: 'New', description: 'N?' }, reworded] },
    rfis,
  )
  expect(changed).toMatchObject({
    rfi_items: [{ subject: 'New' }, reworded],
    rfi_ids: [null, 'r1'],
    create: [{ index: 0, subject: 'New', description: 'N?' }],
    refresh: [{ id: 'r1', subject: 'BEAM', description: 'Is it a 200UB or a 180UB?' }],
    withdraw: [{ id: 'r2', rfi_number: 'R2', listIfKept: { subject: 'Pit', description: 'Where?' } }],
  })
})

test.each([
  ['wall lining roof', 'wall lining roof fire rating', 'r1'],
  ['wall lining roof', 'wall lining roof fire rating gap', null],
])('somebody was asked "%s": "%s" is the same question: %s', (before, now, id) => {
  const previous = { rfi_items: [{ subject: 'Wall', description: before }], rfi_ids: ['r1'] }
  const rfis = [rfi('r1', 'Wall', before, { to_party: 'Patrick Yeo' })]
  const next = { rfi_items: [{ subject: 'Wall', description: now }] }
  const planned = plan(previous, next, rfis)
  expect(planned.rfi_ids).toEqual(id ? [id] : [null, 'r1'])
  expect(planned).toMatchObject({
    refresh: [],
    withdraw: [],
    kept: [{ id: 'r1', engaged: ['addressed'], listed: true }],
  })
  expect(planned.create).toHaveLength(id ? 0 : 1)
  expect(plan(previous, next, rfis, { unmatchedEngaged: 'unlist' }).rfi_ids).toEqual([id])
})

test('the first check of a job has none before it', () => {
  const next = { rfi_items: [{ subject: 'Beam' }], findings: [{ description: 'Two beams' }] }
  expect(plan(null, next, [])).toMatchObject({ ...next, rfi_ids: [null], create: [{ index: 0, subject: 'Beam' }] })
})

test('an exact match comes before one by subject, whatever the order', () => {
  const previous = {
    rfi_items: [
      { subject: 'Door', description: 'Which way?' },
      { subject: 'Door', description: 'How wide?' },
    ],
    rfi_ids: ['r1', 'r2'],
  }
  const rfis = [rfi('r1', 'Door', 'Which way?'), rfi('r2', 'Door', 'How wide?')]
  const next = { rfi_items: [{ subject: 'Door', description: 'What colour?' }, previous.rfi_items[0]] }
  expect(plan(previous, next, rfis).rfi_ids).toEqual(['r2', 'r1'])
})

test('what a person raised from a question or a finding keeps its RFI', () => {
  const previous = {
    rfi_items: [{ subject: 'Pit', description: 'Where?', rfi_id: 'r1' }],
    findings: [{ description: 'Stair landing cuts the window', rfi_id: 'r2' }],
  }
  const rfis = [rfi('r1', 'Something else', ''), rfi('r2', 'Landing', 'Lower it?')]
  const found = { description: 'The stair landing cuts the window', rfi_id: 'made up' }
  const planned = plan(previous, { rfi_items: [{ subject: 'Q', rfi_id: 'r1' }], findings: [found] }, rfis)
  expect(planned).toMatchObject({
    rfi_items: [{ subject: 'Q', rfi_id: 'r1' }],
    rfi_ids: ['r1'],
    findings: [{ description: found.description, rfi_id: 'r2' }],
    kept: [{ id: 'r1', engaged: ['raised_by_person'] }],
  })
  const without = plan(previous, { rfi_items: [] }, rfis)
  expect(without).toMatchObject({ rfi_items: [previous.rfi_items[0]], rfi_ids: ['r1'], findings: null, withdraw: [] })
  expect(carryPlanCheckFindingLinks(previous.findings, [{ description: 'Roof' }]).linked).toEqual([])
})

test.each<[Partial<PlanCheckRfi>, string[]]>([
  [{}, []],
  [{ to_party: ' ' }, []],
  [{ response: 'Yes', status: 'responded' }, ['answered', 'progressed']],
  [{ subject: 'Beam over the kitchen' }, ['edited']],
  [{ linked_drawing_id: 'd1', variation_raised_id: 'v1' }, ['variation', 'edited']],
])('with %j an RFI of the check counts as %j', (values, marks) => {
  const item = { subject: 'Beam', description: 'Which?' }
  const link = { id: 'r1', kind: 'rfi_item', via: 'mirror', item } as const
  expect(planCheckRfiEngagement(rfi('r1', 'Beam', 'Which?', values), NO_PLAN_CHECK_RFI_SIGNALS, link)).toEqual(marks)
})

import { expect, test } from 'vitest'
import {
  effectiveGateRules,
  type GateRule,
  type GateTiming,
  normaliseGateRule,
  pendingGateRules,
  rulesAt,
} from '@/domain/programme/gate-forms'

const stored = { id: 'r1', template_id: 't1', audience: ['crew', 'staff', 'visitor'], timing: 'sign_in' }

const rule = (id: string, timing: GateTiming, more: Partial<GateRule> = {}): GateRule => ({
  id,
  organisation_id: 'firm',
  project_id: null,
  template_id: id,
  audience: ['crew'],
  timing,
  required: true,
  enabled: true,
  created_reason: null,
  created_at: null,
  ...more,
})
const ids = (rules: GateRule[]) => rules.map(({ id }) => id)

test('a stored rule keeps what the gate knows', () => {
  expect(normaliseGateRule(stored)).toEqual({
    ...rule('r1', 'sign_in', { organisation_id: '', template_id: 't1' }),
    audience: ['crew', 'visitor'],
  })
  expect(normaliseGateRule({ ...stored, required: false, enabled: false })).toMatchObject({
    required: false,
    enabled: false,
  })
  for (const broken of [{ audience: ['staff'] }, { audience: undefined }, { timing: 'weekly' }, { id: '' }])
    expect(normaliseGateRule({ ...stored, ...broken })).toBeNull()
})

test('a job with any rule of its own follows its own alone', () => {
  const firms = [rule('a', 'sign_in'), rule('b', 'sign_in', { enabled: false }), rule('c', 'on_site')]
  const own = rule('own', 'sign_in', { project_id: 'job', enabled: false })
  expect(effectiveGateRules([...firms, own], 'job')).toEqual({ rules: [], source: 'project' })
  expect(effectiveGateRules([...firms, own], 'other job')).toEqual({ rules: [firms[0], firms[2]], source: 'org' })
  expect(effectiveGateRules([own], 'other job')).toEqual({ rules: [], source: 'none' })
})

const everyTiming = [
  rule('daily', 'daily_first'),
  rule('once', 'once_per_project'),
  rule('in', 'sign_in'),
  rule('out', 'sign_out'),
  rule('on site', 'on_site'),
  rule('visitors', 'sign_in', { audience: ['visitor'] }),
]

test.each([
  ['sign_in', ['daily', 'once', 'in']],
  ['sign_out', ['out']],
  ['on_site', ['on site']],
  ['lunch', ['daily', 'once', 'in']],
])('at %s the gate asks the crew for %j', (moment, asked) => {
  expect(ids(rulesAt(everyTiming, 'crew', moment))).toEqual(asked)
})

test('what is filled in is not asked again until it is due again', () => {
  const since = '2026-03-09T14:00:00.000Z'
  const isDone = (id: string, at?: string) =>
    !ids(pendingGateRules(everyTiming, [{ template_id: id, submitted_at: at }], since)).includes(id)
  const today = since
  const yesterday = '2026-03-09T13:59:59.999Z'
  expect([isDone('daily', today), isDone('daily', yesterday), isDone('daily')]).toEqual([true, false, false])
  expect([isDone('on site', today), isDone('on site', yesterday)]).toEqual([true, false])
  expect([isDone('once', yesterday), isDone('once')]).toEqual([true, true])
  expect([isDone('in', today), isDone('out', today)]).toEqual([false, false])
  for (const responses of [null, []]) expect(pendingGateRules(everyTiming, responses, since)).toEqual(everyTiming)
})

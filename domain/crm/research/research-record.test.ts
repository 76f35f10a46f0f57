import { expect, test } from 'vitest'
import { BRIEF_PARTS, briefCoverage, briefTemplate } from '@/domain/crm/research/research-brief'
import { judgedFit, readResearch, readScores, scorecardFit } from '@/domain/crm/research/research-record'

test('of what the agent wrote, the sound parts are kept', () => {
  expect(
    readResearch({
      status: 'suggested',
      fit: '80',
      found_by: 'somebody',
      sources: [{ url: 'javascript:alert(1)' }, { url: 'HTTPS://a.test' }, { url: 'http://b.test', label: 'B' }, null],
      signals: [' hiring ', '', 7, '2', '3', '4', '5', '6'],
      notes: { kind: ` ${'x'.repeat(200)}`, other: 'no' },
      extra: true,
    }),
  ).toEqual({
    status: 'suggested',
    batch: '',
    pipeline_id: null,
    found_at: '',
    found_by: 'research_agent',
    why: null,
    fit: 0,
    sources: [
      { url: 'HTTPS://a.test', label: 'HTTPS://a.test' },
      { url: 'http://b.test', label: 'B' },
    ],
    kind: null,
    signals: ['hiring', '2', '3', '4', '5'],
    licence: null,
    scores: {},
    notes: { kind: 'x'.repeat(140) },
    decided_at: null,
    decided_by: null,
  })
  expect([{ status: 'maybe' }, null, [], 'kept'].map(readResearch)).toEqual([null, null, null, null])
})

test('the fit weighs only what has a score', () => {
  expect(readScores({ kind: 101.6, size: '50', other: 30 })).toEqual({ kind: 100 })
  expect([scorecardFit({ kind: 80, reach: 20 }), scorecardFit({})]).toEqual([70, null])
  expect([judgedFit(null, 90), judgedFit(70, 90), judgedFit(0, 90)]).toEqual([54, 74, 18])
})

const covered = (brief: string) =>
  Object.entries(briefCoverage(brief)).flatMap(([part, isCovered]) => (isCovered ? [part] : []))

test.each([
  ['Avoid: franchises', ['leave_out']],
  ['Cafés within 20km', ['who', 'where']],
  ['3 to 30 people', ['size']],
  ['$ 5m a year', ['size']],
  ['  Scale : big\ndon’t want: chains', ['size', 'leave_out']],
  ['hospitality workshopping', []],
  ['', []],
])('%o covers %o', (brief, parts) => {
  expect(covered(brief)).toEqual(parts)
})

test('an example of each part covers it, and the empty brief has all headings', () => {
  const written = BRIEF_PARTS.map(({ label, example }) => `${label}: ${example}`).join('\n')
  expect(covered(written)).toHaveLength(6)
  expect(briefTemplate()).toBe('Who: \n\nWhere: \n\nSize: \n\nGood signs: \n\nLeave out: \n\nWhy they need you: ')
})

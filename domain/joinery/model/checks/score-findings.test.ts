import { expect, test } from 'vitest'
import { type CritiqueFinding, scoreAndSort } from '@/domain/joinery/model/checks/score-findings'

test('the worst comes first, equals keep their order, and the score never falls below 0', () => {
  const finding = (severity: CritiqueFinding['severity'], id: string) => ({
    severity,
    id,
    rule: '',
    message: '',
    source: '',
  })
  const mixed = [finding('pass', 'a'), finding('warn', 'b'), finding('fail', 'c'), finding('warn', 'd')]
  const { findings, score, triangle } = scoreAndSort(mixed)
  expect(findings.map(({ id }) => id)).toEqual(['c', 'b', 'd', 'a'])
  expect([score, triangle]).toEqual([55, null])
  expect(scoreAndSort(Array.from({ length: 5 }, () => finding('fail', 'x'))).score).toBe(0)
})

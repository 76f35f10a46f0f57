import { expect, test } from 'vitest'
import { jobsSince, type Tallies, withScan } from './station-model'

test('a shift over midnight is shared out by all of its scans, and by none of the shift before', () => {
  const scans = [
    ['vanity', '2026-03-08T06:00:00Z'],
    ['kitchen', '2026-03-09T13:10:00Z'],
    ['vanity', '2026-03-09T13:50:00Z'],
    ['kitchen', '2026-03-09T14:30:00Z'], // after midnight in Brisbane
  ] as const
  const tallies = scans.reduce<Tallies>(
    (counted, [id, at]) => withScan(counted, 'hannah', { id, name: id, at: Date.parse(at) }),
    new Map(),
  )
  const jobs = jobsSince(tallies, 'hannah', Date.parse('2026-03-09T13:00:00Z'))
  expect(jobs.map(({ id, count }) => `${id} ${count}`)).toEqual(['kitchen 2', 'vanity 1'])
})

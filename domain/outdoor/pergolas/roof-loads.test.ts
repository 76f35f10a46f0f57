import { expect, test } from 'vitest'
import { windPressures } from '@/domain/outdoor/pergolas/pergola-wind'
import { loadKit, openRoofLoads } from '@/domain/outdoor/pergolas/roof-loads'

test('wind at the edges keeps the last digit that each kind of roof was certified with', () => {
  const read = windPressures({ windClass: 'N2', mount: 'freestanding', hc: 2500, pitch: 0, blocked: 0 })
  const wind = { ...read, wuUp: 0.3, wuUpEdge: 1.5, wsUp: 0.1 }
  const covered = { gCover: 0.05, gFuture: 0 }
  expect(loadKit(covered, wind, true).edgeLoads(0).wsUp).toBe(0.5)
  expect(openRoofLoads(covered, wind, true).edgeLoads(0).wsUp).toBe(0.5000000000000001)
})

import { describe, expect, test } from 'vitest'
import {
  areaReduction,
  attachedCanopyCp,
  type PergolaWindInput,
  windPressures,
} from '@/domain/outdoor/pergolas/pergola-wind'

const free: PergolaWindInput = { windClass: 'N2', mount: 'freestanding', hc: 2800, pitch: 2.5, blocked: 0 }
const attached: PergolaWindInput = { ...free, mount: 'wall', h: 4000, wc: 3500, blocked: 1 }

test.each<[string, PergolaWindInput, number[]]>([
  ['a free roof', free, [-0.6, 0.3, -1.6, 1.95]],
  ['a steep one is read at 15 degrees', { ...free, pitch: 30 }, [-1.1, 0.7, -2.5, 2.7]],
  ['a roof that falls the other way', { ...free, pitch: -5 }, [-0.7, 0.4, -1.8, 2.1]],
  ['all sides blocked', { ...free, pitch: 0, blocked: 3 }, [-1.3, 0.2, -2.2, 1.8]],
  ['on a wall', attached, [-0.6, 0.42, -1.6, 0.975]],
  [
    'on a house of unknown height',
    { ...attached, windClass: 'N3', h: null, pitch: 5, blocked: 2 },
    [-1.4, 0.5, -2.8, 1.05],
  ],
  ['close below the eave', { ...attached, pitch: 2, hc: 3900, wc: 1000 }, [-1.5, 0.28, -3, 0.96]],
])('%s', (_, input, expected) => {
  const { cpUp, cpDown, cpUpEdge, cpDownEdge } = windPressures(input)
  const coefficients = [cpUp, cpDown, cpUpEdge, cpDownEdge]
  for (const [index, value] of expected.entries()) expect(coefficients[index]).toBeCloseTo(value, 2)
})

test('pressures, and the lines that tell where they come from', () => {
  const wind = windPressures({ ...free, blocked: 1 })
  expect(wind.basis).toEqual([
    'N2: V_u 40 m/s → q_u 0.96 kPa; V_s 26 m/s → q_s 0.41 kPa (AS 4055 Table 2.2, q = 0.6V²)',
    'Freestanding roof at 2.5°, blockage φ 0.33 (1 side blocked): c_f -0.85 up / +0.30 down overall; edge zones -1.85 / +1.95 (EN 1991-1-4 Table 7.6 as the free-roof proxy)',
  ])
  const open = windPressures({ ...free, porosity: 0.25 })
  expect(windPressures(free).wuUp).toBeCloseTo(0.576, 6)
  expect(open.wuUp).toBeCloseTo(0.144, 6)
  expect(open.wuUpEdge).toBeCloseTo(0.384, 6)
  expect(open.wsDown).toBeCloseTo(0.3 * 0.25 * 0.4056, 6)
  expect(open.cpUp).toBe(windPressures(free).cpUp)
  expect(open.basis.at(-1)).toContain(' (25 %) ')
  expect(windPressures({ ...free, porosity: 2 })).toEqual(windPressures(free))
})

describe('on a house', () => {
  test('the worse of two tables governs', () => {
    expect(windPressures(attached).basis.slice(1)).toEqual([
      'Attached canopy: hc 2800 / h 4000 → C_p,n -0.43 up / +0.42 down (AS/NZS 1170.2 Table D8, hc/h 0.70 between the 0.5 and 0.75 rows, hc/wc 0.80)',
      'Uplift governed by the free roof, wind along the wall: C_p,n -0.60 (canopy -0.43, free roof -0.60); edges K_l 2.0 → -1.60',
    ])
    const blocked = windPressures({ ...attached, h: 0, blocked: 2, pitch: 12 })
    expect(blocked.basis[1]).toMatch(/^Attached canopy: hc 2800 \/ h — → C_p,n -0\.30 up \/ \+0\.50 down /)
    expect(blocked.basis[2]).toContain(', free roof -1.40, blocked floor 1.00); ')
    expect(blocked.verify.map((line) => line.slice(0, 30))).toEqual([
      'House roof height not given — ',
      'Attached-canopy coefficients a',
      'Free-roof coefficients are EN ',
    ])
  })

  test.each([
    [0.1, -0.2, 1.2, 'hc/h 0.10 ≤ 0.1 row'],
    [0.15, -0.2, 0.95, 'hc/h 0.15 between the 0.1 and 0.2 rows'],
    [0.4999, -0.2, 0.4, 'hc/h 0.50 between the 0.2 and 0.5 rows'],
    [0.5, -0.3, 0.5, 'hc/h 0.50 between the 0.5 and 0.75 rows, hc/wc 1.00'],
    [0.75, -0.5, 0.4, 'hc/h 0.75 between the 0.5 and 0.75 rows, hc/wc 1.00'],
    [2, -0.9, 0.2, 'hc/h 2.00 between the 0.75 and 1.0 rows, hc/wc 1.00'],
  ])('a canopy at %d of its height', (ratio, up, down, note) => {
    const canopy = attachedCanopyCp(ratio, 1)
    expect([canopy.up, canopy.down]).toEqual([expect.closeTo(up, 3), expect.closeTo(down, 3)])
    expect(canopy.note).toBe(note)
  })

  test('uplift is capped', () => {
    expect(attachedCanopyCp(0.975, 3.9)).toMatchObject({
      up: -1.5,
      note: 'hc/h 0.97 between the 0.75 and 1.0 rows, hc/wc 3.90 (uplift capped at −1.5)',
    })
  })
})

test('hipped and louvred roofs are told to be taken as flat ones', () => {
  const linesOf = (roof: PergolaWindInput['roof']) => {
    const { basis, verify } = windPressures({ ...free, roof })
    return `${basis.at(-1)} ${verify.at(-1)}`
  }
  expect(linesOf('hip')).toMatch(/^Hip roof: .+ at 2\.5° .+ local-pressure zones are the engineer's\.$/)
  expect(linesOf('dutch-gable')).toMatch(
    /^Dutch-gable roof: .+ zones and the wind on the gablet face are the engineer's\.$/,
  )
  expect(linesOf('louvre')).toMatch(/^Opening louvre roof: .+ Louvre roof: /)
})

test.each([
  [10, 1],
  [25, 0.9],
  [62.5, 0.85],
  [100, 0.8],
  [500, 0.8],
  [Number.NaN, 1],
])('a gust over %d m² counts %d', (area, factor) => {
  expect(areaReduction(area)).toBeCloseTo(factor, 9)
})

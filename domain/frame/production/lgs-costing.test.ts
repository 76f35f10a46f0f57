import { expect, test } from 'vitest'
import {
  coilMetrics,
  DEFAULT_LGS_COSTING,
  type LgsPrices,
  lgsCost,
  type ProductionLine,
  sameUnit,
  workbookCost,
} from '@/domain/frame/production/lgs-costing'
import { FRAMETEC_SFS_CC75_250 as FRAMETEC } from '@/domain/joinery/roll-formers'

const NO_PRICES: LgsPrices = {
  coilPerTonne: null,
  labourPerHour: null,
  fastenersPerLm: null,
  detailingPerLm: null,
  engineeringPerLm: null,
  softwarePerLm: null,
  machinePerLm: null,
}
const PRICES: LgsPrices = {
  coilPerTonne: 2000,
  labourPerHour: 60,
  fastenersPerLm: 0.5,
  detailingPerLm: 0.2,
  engineeringPerLm: 0.1,
  softwarePerLm: 0.1,
  machinePerLm: 0.1,
}
const wall: ProductionLine = {
  product: 'wall',
  section: 'lgs-c89x415-075',
  label: 'C89×41.5 0.75 BMT',
  bmt: 0.75,
  stripWidth: 190.8,
  metres: 100,
  opsPerMetre: 3.5,
}

test('100 m of wall: coil, time and money', () => {
  const result = lgsCost([wall], PRICES, DEFAULT_LGS_COSTING, FRAMETEC)
  const [line] = result.lines
  expect(line?.machineMinutes).toBeCloseTo(100 / 9.5)
  expect(line).toMatchObject({ assemblyMinutes: 60, elapsedMinutes: 60, bottleneck: 'assembly', labourCost: 300 })
  expect(result.byProduct).toMatchObject({
    wall: { metres: 100, kg: 117.62, elapsedHours: 1, cost: 635.25, perLm: 6.35, bottleneck: 'assembly' },
    joist: { metres: 0, cost: 0, perLm: null, bottleneck: null },
  })
  expect(result.totals).toMatchObject({ days: 0.13, coil: 235.25, labour: 300, cost: 635.25, perLm: 6.35 })
  expect(result.totals.extras).toMatchObject({ fastenersPerLm: 50, detailingPerLm: 20 })
  expect(result.coils).toMatchObject([{ kg: 117.62, tonnes: 0.118, coils: 1, cost: 235.24 }])
  expect(result.unpriced).toEqual([])
  expect(result.warnings).toEqual([
    '0.75 BMT × 190.8 mm: only 118 kg (100 m) — a whole 3000 kg coil for it. Re-gauge those members to a gauge already in the frame, or buy them cut.',
  ])
  expect(result.assumptions).toEqual([
    'Crew of 5; assembly 100 lm/hr wall panels, 250 joists, 200 trusses; 8 h days.',
    'Frametec SFS-CC75-250: rolled at 12–5 m/min by punching count; the crew waits on the slower of rolling and assembly.',
    'Coil: 7853 kg/m³ steel + 275 g/m² zinc; ordered in 3000 kg coils.',
    'Excludes brackets, strap brace, grommets and site work — the frame designer counts those as hardware.',
  ])
})

test('nothing made costs nothing, and only the coil needs no price', () => {
  const { totals, unpriced, assumptions } = lgsCost([{ ...wall, metres: 0 }], NO_PRICES)
  expect(totals).toMatchObject({ metres: 0, coil: 0, labour: 0, cost: 0, perLm: null })
  expect(unpriced).toHaveLength(6)
  expect(unpriced).not.toContain('coilPerTonne')
  expect(assumptions[1]).toBe('No machine: assembly rates only.')
})

test('a price for one thickness leaves the other open', () => {
  const heavy = { ...wall, bmt: 0.95 }
  const { coils, lines, totals, unpriced } = lgsCost([heavy, wall], {
    ...PRICES,
    coilPerTonne: null,
    coilByGauge: { '0.95': 2500 },
  })
  expect(coils.map(({ bmt, coilPerTonne }) => [bmt, coilPerTonne])).toEqual([
    [0.75, null],
    [0.95, 2500],
  ])
  expect(lines.map(({ cost }) => cost === null)).toEqual([false, true])
  expect([totals.coil, totals.labour, totals.cost]).toEqual([null, 600, null])
  expect(unpriced).toEqual(['coilPerTonne'])
})

test('what the machine takes: coil size, strip and thickness', () => {
  const line = { ...wall, bmt: 0.6, stripWidth: 120, metres: 20_000 }
  const costing = { ...DEFAULT_LGS_COSTING, orderCoilKg: 8000 }
  const { warnings, coilKg } = lgsCost([line], PRICES, costing, FRAMETEC)
  expect(coilKg).toBe(6000)
  expect(warnings).toEqual([
    "Coils of 8000 kg are over the Frametec SFS-CC75-250's 6000 kg de-coiler — ordered at 6000 kg.",
    "A 120 mm strip is outside the Frametec SFS-CC75-250's 146.8–403.6 mm.",
    "0.6 BMT is outside the Frametec SFS-CC75-250's 0.75–2.5 mm.",
  ])
})

test('the workbook of one section times every product at the wall rate', () => {
  expect(coilMetrics(0.75, 190.8).lmPerTonne).toBeCloseTo(850.17, 2)
  const { perLm, rates, products } = workbookCost({ bmt: 0.75, stripWidth: 190.8, metres: { joist: 250 } }, PRICES)
  expect(rates.perMonth).toBeCloseTo(29333.33, 2)
  expect(perLm.labour).toBeCloseTo(300 / 183.3333, 4)
  expect(products.joist.minutes).toBeCloseTo(150)
  expect(products.joist.cost).toBeCloseTo(250 * (2000 / 850.17 + 300 / 183.3333 + 1), 1)
  expect(workbookCost({ bmt: 0.75, stripWidth: 190.8, metres: {} }, NO_PRICES).perLm.total).toBeNull()
})

test.each([
  ['lm', ' Lin M ', true],
  ['t', 'Tonnes', true],
  ['box', 'Box', true],
  ['t', 'kg', false],
  ['lm', '', false],
  ['constructor', null, false],
])('a price in %s takes a rate in "%s": %s', (expected, actual, same) => {
  expect(sameUnit(expected, actual)).toBe(same)
})

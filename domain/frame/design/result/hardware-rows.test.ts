import { expect, test } from 'vitest'
import { type HardwareInput, hardwareRows } from '@/domain/frame/design/result/hardware-rows'
import type { FrameMember, FramePanel } from '@/domain/frame/records/frame-records'
import type { BracingElement } from '@/domain/frame/records/house-frame-design'

const frame = (given: Partial<HardwareInput>): HardwareInput => ({
  tieDown: { netUpliftKPa: 0, trussTies: [], anchors: [], holdDowns: [], warnings: [] },
  bracing: { elements: [] },
  panels: [],
  floors: [],
  spec: { material: 'timber' },
  floorSpacing: 450,
  cavityUnits: [],
  ...given,
})

const quantities = (given: Partial<HardwareInput>) => hardwareRows(frame(given)).map(({ key, qty }) => [key, qty])

test.each<[string, Partial<BracingElement>, height: number, (string | number)[][]]>([
  ['sheets as high as the panel', { kind: 'sheet', x1: 2500 }, 2600, [['ply-bracing-2700', 3]]],
  ['on a tall panel', { kind: 'sheet', x1: 2500 }, 3100, [['ply-bracing-3000', 3]]],
  ['straps both ways', { type: 'strap-x', x1: 1800 }, 2700, [['strap-brace', 6.5], ['strap-tensioner', 2]]], // biome-ignore format: a row
  ['on both faces', { type: 'lgs-strap-32x115-double', x1: 1800 }, 2700, [['strap-brace-32×1.15', 13], ['strap-tensioner', 4]]], // biome-ignore format: a row
  ['of a type that nobody knows', { type: 'own', x1: 1800 }, 2700, [['strap-brace', 6.5], ['strap-tensioner', 2]]], // biome-ignore format: a row
  ['angle braces are in no list', { kind: 'brace', x1: 1800 }, 2700, []],
])('bracing: %s', (_, element, height, expected) => {
  const elements = [{ id: 'b1', panel: 'A', x0: 0, kind: 'strap', ...element } as BracingElement]
  const panels = [{ label: 'A', height } as FramePanel]
  expect(quantities({ bracing: { elements }, panels })).toEqual(expected)
})

test('ties of one connector, flooring and cavity sliders', () => {
  const tie = { upliftKN: 1, ok: true }
  const unit = { wallId: 'w', openingId: 'o', frameW: 1710 }
  const joist = { role: 'floor-joist', span: 4000, length: 4090 } as FrameMember
  const rows = hardwareRows(
    frame({
      tieDown: {
        netUpliftKPa: 1,
        anchors: [],
        warnings: [],
        trussTies: [
          { mark: 'T1', heels: 20, connector: 'framing-anchor', ...tie },
          { mark: 'T2', heels: 4, connector: 'framing-anchor', ...tie },
          { mark: 'T3', heels: 2, ...tie, connector: null, ok: false },
        ],
        holdDowns: [{ element: 'b1', panel: 'A', kN: 9, connector: 'own', ok: true }],
      },
      spec: {
        material: 'timber',
        tieDown: { connectors: [{ key: 'own', label: 'Our rod', use: 'hold-down', family: 'any', capacityKN: 9, source: '', verified: true }] }, // biome-ignore format: a row
      },
      floors: Array.from({ length: 10 }, () => joist),
      cavityUnits: [820, 820, 720].map((leafW) => ({ ...unit, leafW })),
    }),
  )
  expect(rows.map(({ key, label, qty }) => [key, label, qty])).toEqual([
    ['tie:framing-anchor', 'Framing anchor, 4 nails each leg', 24],
    ['hold:own', 'Our rod', 2],
    ['flooring-19', 'Structural flooring 19mm, 3600×900', 6],
    ['cavity-unit-820', 'Cavity slider unit, 820 leaf', 2],
    ['cavity-unit-720', 'Cavity slider unit, 720 leaf', 1],
  ])
  expect(rows[2]?.basis).toBe('18 m² + 5%')
})

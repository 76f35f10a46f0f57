import { expect, test } from 'vitest'
import {
  linearSteelSection,
  openAxis,
  panelSteelSections,
  partCutLength,
  trussMemberCutLength,
  trussSteelSections,
} from '@/domain/frame/connections/steel-cut-lengths'
import { trussGeometry } from '@/domain/frame/design/roof/truss-geometry'
import type { FramePart } from '@/domain/frame/records/frame-records'
import { steelHouse, timberHouse } from '@/tests/frames'

type Box = [role: string, x: number, y: number, w: number, h: number]

const HEIGHT = 2700
const STUD_HEIGHT = HEIGHT - 82
const PLATES: Box[] = [
  ['plate', 0, 0, 3000, 41],
  ['plate', 0, HEIGHT - 41, 3000, 41],
]
const stud = (x: number, y = 41, h = STUD_HEIGHT): Box => ['stud', x, y, 41, h]

function steelParts(boxes: Box[], length = 3000) {
  const parts = boxes.map(
    ([role, x, y, w, h], index): FramePart => ({
      id: `p${index + 1}`,
      label: role,
      role,
      pos: [x, y, 0],
      w,
      h,
      d: 89,
      material: 'lgs-c89-075',
      step: 1,
      group: 'frame',
    }),
  )
  const orientations = panelSteelSections({ parts, length })
  return parts.map((part, index) => ({
    cut: partCutLength(part, orientations.get(index)),
    open: orientations.get(index)?.open,
    extend: orientations.get(index)?.extend,
  }))
}

test('a stud stands inside both plates, which open towards it', () => {
  const [foot, head, middle] = steelParts([...PLATES, stud(600)])
  expect(middle).toEqual({ cut: 2698.5, open: 1, extend: [40.25, 40.25] })
  expect([foot, head]).toMatchObject([
    { cut: 3000, open: 1 },
    { cut: 3000, open: -1 },
  ])
})

test('a stud on a second bottom plate stands on the back of its channel', () => {
  const second: Box = ['plate', 0, 41, 3000, 41]
  expect(steelParts([...PLATES, second, stud(600, 82, STUD_HEIGHT - 41)])[3]?.extend).toEqual([0, 40.25])
})

test('a noggin runs into the studs that open towards it; the last stud of a panel opens back', () => {
  const noggin: Box = ['noggin', 41, 1300, 559, 41]
  const boxes = [stud(0), stud(600), noggin]
  expect(steelParts(boxes)[2]).toEqual({ cut: 599.25, open: 1, extend: [40.25, 0] })
  expect(steelParts(boxes, 641)[2]?.extend).toEqual([40.25, 40.25])
})

test('studs side by side stand back to back, unless one is above the other', () => {
  expect(steelParts([stud(600), stud(641)]).map(({ open }) => open)).toEqual([-1, 1])
  expect(steelParts([stud(600, 41, 1000), stud(641, 1041, 1000)]).map(({ open }) => open)).toEqual([1, 1])
})

test('lintels nest into nothing, and nothing into them', () => {
  const [lintel, cripple] = steelParts([['lintel', 600, 2100, 900, 89], stud(900, 2189, 400)])
  expect([lintel?.extend, cripple?.extend]).toEqual([
    [0, 0],
    [0, 0],
  ])
})

test('a truss web runs to the far flange of its chords', () => {
  const steel = trussGeometry(4000, 22.5, 450, { key: 'lgs-c89-095', depth: 89 }, { key: 'lgs-c89-075' })
  const orientations = trussSteelSections(steel)
  expect(orientations.get(3)?.extend).toEqual([43.6, 47.1])
  const cuts = steel.members.map((member, index) => trussMemberCutLength(member, orientations.get(index)))
  expect(cuts).toEqual([2651.9, 2651.9, 4000, 919.1])
  expect(steel.members.map((member) => trussMemberCutLength(member))).toEqual([2652, 2652, 4000, 736])
})

test('where two chords meet, a web is cut for the first one, also when the last digits differ', () => {
  const steel = trussGeometry(4000, 22.5, 450, { key: 'lgs-c89-095', depth: 89 }, { key: 'lgs-c89-075' })
  const [top, , , web] = steel.members
  if (!top || !web) throw new Error('the truss has no web')
  const apex = top.b
  const flat = { ...top, a: apex, b: [apex[0] + 900, apex[1]] as [number, number] }
  const lengths = [apex[1], apex[1] + 2e-13, apex[1] - 2e-13].map((y) => {
    const sloping = { ...top, b: [apex[0], y] as [number, number] }
    return trussSteelSections({ members: [sloping, flat, web] }).get(2)?.extend[1]
  })
  expect(lengths).toEqual([47.1, 47.1, 47.1])
})

test('a web that meets no chord, or meets it too flatly, is cut from node to node', () => {
  const members = steelHouse().trusses.types[0]?.members ?? []
  const [chord, web] = [members[2], members[3]]
  if (!chord || !web) throw new Error('the house has no truss')
  const extensions = (a: [number, number], b: [number, number]) =>
    trussSteelSections({ members: [chord, { ...web, a, b }] }).get(1)?.extend
  expect(extensions([2000, 44.5 + 60], [2000, 900])).toEqual([0, 0])
  expect(extensions([2000, 44.5], [3000, 44.5 + 190])).toEqual([0, 0])
  expect(extensions([2000, 44.5], [3000, 44.5 + 250])?.[0]).toBeGreaterThan(100)
})

test('only rolled channels have an orientation', () => {
  const joist = linearSteelSection('lgs-c200-150')
  expect(joist).toMatchObject({ web: 200, axis: 0, webAxis: 1, open: 1, extend: [0, 0] })
  expect(joist && openAxis(joist)).toBe(2)
  expect(['mgp10-90x35', 'nothing', 'lgs-tophat-40-055', 'shs-89x89-35'].map((key) => linearSteelSection(key))).toEqual(
    [null, null, null, null],
  )
  const [panel] = timberHouse().panels
  expect(panel && panelSteelSections(panel).size).toBe(0)
})

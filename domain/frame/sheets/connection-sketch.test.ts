import { describe, expect, test } from 'vitest'
import { CONNECTION_DETAILS, detailFor } from '@/domain/frame/connections/connection-details'
import { BOLT, type FastenerLine, NAIL, SCREW } from '@/domain/frame/records/fasteners'
import type { JointKind } from '@/domain/frame/records/joint-kinds'
import { compactFasteners } from '@/domain/frame/sheets/compact-fasteners'
import { connectionSketch, connectionSketchSvg } from '@/domain/frame/sheets/connection-sketch'
import { APP_PALETTE, SHEET_PALETTE } from '@/domain/frame/sheets/sketch-symbols'

const textsOf = (svg: string) => [...svg.matchAll(/>([^<]+)<\/text>/g)].map(([, text]) => text)
const screwsIn = (svg: string) => svg.match(/<circle/g)?.length ?? 0
const dashedIn = (svg: string) =>
  svg.match(/fill="none" stroke="#1c1c1e" stroke-width="0.18" stroke-dasharray/g)?.length

const fastener = (kind: string, spec: string, qty: number): FastenerLine => ({ kind, spec, qty })
const screws = (qty: number) => [fastener('screw', SCREW.hex12, qty)]

const steel = (kind: JointKind, fasteners?: FastenerLine[]) =>
  connectionSketch(detailFor(kind, 'steel'), SHEET_PALETTE, fasteners, kind)
const timber = (kind: JointKind, fasteners?: FastenerLine[]) =>
  connectionSketch(detailFor(kind, 'timber'), SHEET_PALETTE, fasteners, kind)

test.each([
  [fastener('screw', SCREW.flange, 2), '2×10g-16×16 wafer'],
  [fastener('screw', SCREW.hex12, 4), '4×12g-14×20 hex'],
  [fastener('screw', SCREW.batten, 1), '1×10g-16×16 hex batten screw'],
  [fastener('nail', NAIL.n75, 2), '2×75×3.05 nail'],
  [fastener('nail', NAIL.n30, 0.5), '0.5×30×2.8 nail'],
  [fastener('bolt', BOLT.m12, 2), '2×M12 bolt + 50×50×3 washer'],
  [fastener('anchor', 'M12 chemical anchor, 100 embedment', 2), '2×M12 chemical anchor'],
  [fastener('plate', 'Nail plate (plant design), each face', 2), '2×Nail plate'],
])('%j in short', (line, expected) => {
  expect(compactFasteners([fastener('nail', 'none', 0), line])).toBe(expected)
})

test('several fasteners in short', () => {
  expect(compactFasteners([fastener('bracket', 'Framing anchor', 1), fastener('nail', NAIL.n30, 8)])).toBe(
    '1×Framing anchor · 8×30×2.8 nail',
  )
})

test('every detail of the catalogue has a sketch within the canvas', () => {
  for (const detail of CONNECTION_DETAILS) {
    const sketch = connectionSketch(detail, SHEET_PALETTE, detail.fasteners)
    expect(sketch, detail.code).not.toBe('')
    expect(sketch, detail.code).not.toMatch(/NaN|undefined/)
    const xs = [...sketch.matchAll(/ x1?="([^"]+)"/g)].map(([, x]) => Number(x))
    const ys = [...sketch.matchAll(/ y1?="([^"]+)"/g)].map(([, y]) => Number(y))
    expect(Math.min(...xs, ...ys), detail.code).toBeGreaterThanOrEqual(0)
    expect([Math.max(...xs) <= 64, Math.max(...ys) <= 48], detail.code).toEqual([true, true])
  }
})

test('a picture of its own takes the colours of the screen, on paper it has a ground', () => {
  const detail = detailFor('strap-end', 'steel')
  const app = connectionSketchSvg(detail)
  expect(app).toMatch(/^<svg xmlns="[^"]+" viewBox="0 0 64 48" width="100%" font-family="[^"]+" role="img"><rect x="8"/)
  expect(app).toContain(`rotate(-37 36 22.5)" fill="none" stroke="currentColor"`)
  expect(app).not.toContain(SHEET_PALETTE.ink)
  const paper = connectionSketchSvg({ ...detail, sketch: 'constructor' }, { palette: SHEET_PALETTE })
  expect(paper).toMatch(/role="img"><rect width="64" height="48" fill="#ffffff"\/><\/svg>$/)
  expect(connectionSketch({ ...detail, sketch: 'constructor' }, APP_PALETTE)).toBe('')
})

describe('fasteners are drawn up to what has room, and written as they are', () => {
  test.each<[string, string, number, string]>([
    ['stud in track', steel('stud-bottom-plate', screws(3)), 4, '3×10G WAFER, 1 EACH FLANGE AT THE DIMPLES'],
    ['stud in track, no lines', steel('stud-bottom-plate'), 2, '2×10G WAFER, 1 EACH FLANGE AT THE DIMPLES'],
    [
      'stud on plate',
      timber('stud-top-plate', [fastener('nail', NAIL.n75, 5)]),
      0,
      '2×75×3.05 END NAILS THROUGH THE PLATE',
    ],
    ['lintel', steel('lintel-jamb', screws(10)), 6, '8×10G INTO KING, 2 INTO JACK HEAD'],
    ['lintel, few screws', steel('lintel-jamb', screws(3)), 4, '4×10G INTO KING, 2 INTO JACK HEAD'],
    ['strap', steel('strap-end', screws(9)), 8, '9×12G-14×20 HEX EACH END'],
    ['strap, no lines', steel('strap-end'), 6, 'SCREW GROUP PER THE BRACING TYPE'],
    ['strap, none', steel('strap-end', screws(0)), 0, ' EACH END'],
    ['timber strap', timber('strap-end'), 9, '4×30×2.8 EACH END INTO STUD + PLATE; TENSIONER'],
    ['hold-down', steel('hold-down', screws(10)), 6, '10×12G-14×20 HEX'],
    ['hold-down, no lines', timber('hold-down'), 4, 'PER THE TIE-DOWN SCHEDULE'],
    ['truss heel, no lines', steel('truss-heel'), 4, 'CONNECTOR PER THE TIE-DOWN SCHEDULE'],
    ['heel joint', steel('heel-joint', screws(12)), 8, '12×10G THROUGH THE LAPPED CHORDS, ⌈R*/ΦVB⌉ MIN 4'],
    ['web', steel('web-chord', screws(7)), 6, '7×10G WAFER THROUGH CHORD FLANGES, IN PAIRS'],
  ])('%s', (_joint, sketch, count, text) => {
    expect(screwsIn(sketch)).toBe(count)
    expect(textsOf(sketch)).toContain(text)
  })
})

test('a plate stands on the floor frame or on a slab, with its anchor and washer', () => {
  expect(textsOf(steel('plate-floor'))).toContain('JOIST / BEARER')
  const lines = [fastener('washer', '50×50×3 washer and nut', 1), fastener('rod', 'M12 rod', 1)]
  const slab = textsOf(timber('plate-shear', lines))
  expect(slab).toEqual(['SLAB', 'STUD', 'PLATE', '50×50×3 WASHER', '1×M12 ROD'])
  expect(textsOf(timber('plate-anchor'))).toContain('ANCHOR PER THE TIE-DOWN SCHEDULE')
})

test('some sketches show the kind of joint that is asked for', () => {
  const outlined = (kind: JointKind) => {
    const sketch = connectionSketch(detailFor('panel-tee', 'timber'), SHEET_PALETTE, [], kind)
    return [dashedIn(sketch), sketch.includes('<rect x="43.5" y="7.5"')]
  }
  expect(outlined('panel-tee')).toEqual([2, true])
  expect(outlined('panel-inline')).toEqual([2, false])
  expect(outlined('apex')).toEqual([1, false])
  expect(textsOf(steel('truss-heel', [fastener('strap', 'Cyclone strap', 1)]))).toContain('STRAP OVER CHORD')
  expect(textsOf(timber('post-base'))).toContain('BASE PLATE')
  expect(textsOf(timber('beam-post'))).toContain('CAP PLATE')
})

test('a bearing names its bracket in full, or is nailed', () => {
  const lines = [fastener('bracket', 'LGS joist bracket, 2 mm', 1), ...screws(4)]
  const bracket = steel('joist-bearing', lines)
  expect(textsOf(bracket)).toEqual([
    'LGS JOIST BRACKET, 2 MM',
    'JOIST',
    'TRACK / BEARER',
    '1×LGS JOIST BRACKET · 4×12G-14×20 HEX',
  ])
  expect(screwsIn(timber('joist-bearing'))).toBe(0)
})

test('a long note is cut', () => {
  const long = timber('hold-down', [fastener('bracket', 'Bracket '.repeat(9), 1)])
  expect(textsOf(long).at(-1)).toMatch(/^.{53}…$/)
})

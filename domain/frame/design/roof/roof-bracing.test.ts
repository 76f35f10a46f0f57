import { describe, expect, test } from 'vitest'
import { braceSize, type RoofBracingOptions, roofPlaneBracing } from '@/domain/frame/design/roof/roof-bracing'
import type { RoofBlock } from '@/domain/frame/records/frame-records'

const GABLE: RoofBlock = {
  id: 'R1',
  level: 0,
  rect: { x0: 0, x1: 12000, y0: 0, y1: 8000 },
  ownU: [0, 12000],
  ridge: 'x',
  kind: 'gable',
  ends: { start: 'gable', end: 'gable' },
  pitchDeg: 22.5,
  endPitchDeg: 22.5,
  highSide: 'end',
  hipSetback: null,
  baseY: 2700,
  auto: true,
}
const HIP: RoofBlock = { ...GABLE, kind: 'hip', ends: { start: 'hip', end: 'hip' } }

const brace = (block: RoofBlock, options: Partial<RoofBracingOptions> = {}) =>
  roofPlaneBracing([block], { windClass: 'N2', spans: new Map(), ceiling: true, ...options })

const NOT_SUITABLE = 'double brace (single is not suitable at'
const OUTSIDE = 'over 13 m span: outside the standard bracing details — specific design'

test.each([
  [7999, 40, 'C4', 1, true, undefined],
  [8000, 22.5, 'N2', 1, true, undefined],
  [8000, 31, 'N2', 2, true, undefined],
  [8000, 22.5, 'N5', 1, true, undefined],
  [9000, 22.5, 'N5', 2, true, `N5: ${NOT_SUITABLE} 23° over 8.5 m)`],
  [12000, 19, 'C3', 1, true, undefined],
  [12000, 35, 'C3', 2, true, `C3: ${NOT_SUITABLE} 35° over any span)`],
  [14000, 20, 'C4', 2, true, 'C4: double brace only'],
  [15600, 20, 'C4', 2, false, `C4 at 20° ${OUTSIDE}`],
  [14000, 21, 'N2', 2, true, undefined],
  [16001, 5, 'N1', 2, false, 'span over 16 m: outside AS 4440 — specific design'],
])('a span of %s at %s° in %s takes %s brace', (span, pitch, windClass, ply, ok, note) => {
  expect(braceSize(span, pitch, windClass)).toEqual({ ply, ok, ...(note && { note }) })
})

describe('the bracing of a roof', () => {
  test('crosses a gable roof in bays', () => {
    const { blocks, totalMetres, warnings } = brace(GABLE)
    expect(blocks).toMatchObject([{ pattern: 'X', ply: 1, runs: 16, span: 8000, length: 12000, notes: [] }])
    expect([totalMetres, warnings]).toEqual([94.3, []])
  })

  test('runs between the apexes of a hip roof, and across its ends', () => {
    expect(brace(HIP)).toMatchObject({ totalMetres: 70.7, blocks: [{ length: 4000, runs: 12 }] })
    expect(brace({ ...HIP, ownU: [0, 8000] })).toMatchObject({ blocks: [{ length: 0, pattern: 'jack-X', runs: 4 }] })
  })

  test('stands at the ends of a skillion, and every 10 m', () => {
    const lean = { ...GABLE, kind: 'skillion' as const }
    expect(brace({ ...lean, ownU: [0, 6000] }).blocks).toMatchObject([{ pattern: 'end-bays', runs: 2 }])
    expect(brace(lean).blocks[0]?.runs).toBe(4)
  })

  test('says where a block is outside the standard details', () => {
    const { warnings } = brace(GABLE, { spans: new Map([['R1', 17000]]) })
    expect(warnings[0]).toBe('Roof R1: span over 16 m: outside AS 4440 — specific design.')
  })

  test('of a roof without width is nothing', () => {
    expect(brace({ ...GABLE, rect: { ...GABLE.rect, y1: 0 } }).totalMetres).toBe(0)
  })
})

test.each([
  [12000, true, undefined],
  [12460, true, 'a 12.5 m span exceeds 12 m'],
  [13000, true, 'a 13 m span exceeds 12 m'],
  [8000, false, 'no direct-fixed ceiling restrains the bottom chords'],
])('bottom chords of %s with a ceiling (%s) are braced because: %s', (span, ceiling, reason) => {
  const { bottomChord, warnings } = brace(GABLE, { spans: new Map([['R1', span]]), ceiling })
  expect(bottomChord).toEqual(reason ? { needed: true, reason } : { needed: false })
  expect(warnings).toEqual(
    reason
      ? [
          `Bottom-chord bracing (binders + diagonals to a rigid element) is needed — ${reason}; the truss designer specifies it.`,
        ]
      : [],
  )
})

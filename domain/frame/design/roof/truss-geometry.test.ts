import { expect, test } from 'vitest'
import { riseAt, trussFromProfile, trussGeometry, webPatternFor } from '@/domain/frame/design/roof/truss-geometry'
import { trussParts } from '@/domain/frame/design/roof/truss-parts'
import type { TrussMember } from '@/domain/frame/records/frame-records'
import { sectionByKey } from '@/domain/joinery/frame-sections'

const CHORD = { key: 'mgp10-90x35', depth: 90 }
const WEB = { key: 'mgp10-70x35' }
const SHAPE = { chord: CHORD, web: WEB, tailL: 450, tailR: 450, pitchDeg: 22.5 }

/** "Web 1 2000→2000 735 0/23": bottom and top x, the length and the two end cuts. */
const line = ({ label, a, b, length, cutA, cutB }: TrussMember) =>
  `${label} ${Math.round(a[0])}→${Math.round(b[0])} ${length} ${cutA}/${cutB}`

const mono = (span: number, pitchDeg: number) => {
  const rise: [number, number][] = [
    [0, 0],
    [span, span * Math.tan((pitchDeg * Math.PI) / 180)],
  ]
  return trussFromProfile({ ...SHAPE, span, rise, role: 'mono', tailR: 0, pitchDeg })
}

test.each([
  [4800, 'kingpost'],
  [4801, 'fink'],
  [9600, 'fink'],
  [9601, 'howe'],
])('a common truss of %s has the webs of a %s', (span, pattern) => {
  expect(webPatternFor(span)).toBe(pattern)
})

test('a short common truss stands on a king post', () => {
  const truss = trussGeometry(4000, 22.5, 450, CHORD, WEB)
  expect(truss).toMatchObject({ height: 922, role: 'common', tailL: 450, tailR: 450 })
  expect(truss.members.map(line)).toEqual([
    'Top chord L -450→2000 2652 23/23',
    'Top chord R 4450→2000 2652 23/23',
    'Bottom chord 0→4000 4000 0/0',
    'Web 1 2000→2000 735 0/23',
  ])
  expect(truss.members[3]?.b[1]).toBeCloseTo(873.4, 1)
})

test('a longer one has two webs a side, each followed by its mirror', () => {
  const truss = trussGeometry(7200, 22.5, 450, CHORD, WEB)
  expect([truss.height, truss.members[0]?.length]).toEqual([1585, 4384])
  expect(truss.members.slice(3).map(line)).toEqual([
    'Web 1 2400→1800 852 39/16',
    'Web 2 4800→5400 852 39/16',
    'Web 3 2400→3600 1763 39/61',
    'Web 4 4800→3600 1763 39/61',
  ])
  expect(trussGeometry(10800, 22.5, 450, CHORD, WEB).members.slice(3)).toHaveLength(9)
})

test('a mono truss ends in a post, and its diagonal climbs towards the low heel', () => {
  const truss = mono(3000, 15)
  expect(truss).toMatchObject({ height: 894, tailL: 450, tailR: 0, pattern: 'pratt' })
  expect(truss.members.map(line)).toEqual([
    'Top chord -450→3000 3572 15/15',
    'Bottom chord 0→3000 3000 0/0',
    'Web 1 1500→1500 310 0/15',
    'Web 2 3000→1500 1289 75/60',
    'End post 3000→3000 712 0/15',
  ])
  expect(truss.members[0]?.a[1]).toBeCloseTo(-75.6, 1)
})

test('a nearly flat roof has no eaves tail and square cuts', () => {
  expect(mono(3000, 1)).toMatchObject({ tailL: 0, overhang: 0, members: [{ cutA: 0, cutB: 0 }, {}] })
})

test('a truncated truss has a flat top between its slopes', () => {
  const truss = trussFromProfile({
    ...SHAPE,
    span: 8000,
    rise: [
      [0, 0],
      [1200, 497],
      [6800, 497],
      [8000, 0],
    ],
    role: 'truncated',
  })
  expect(truss.height).toBe(587)
  expect(truss.members.map(line)).toEqual([
    'Top chord 1 -450→1200 1786 22/22',
    'Top chord 2 1200→6800 5600 0/0',
    'Top chord 3 6800→8450 1786 22/22',
    'Bottom chord 0→8000 8000 0/0',
    'Web 1 1200→1200 407 0/0',
    'Web 2 3067→3067 407 0/0',
    'Web 3 4933→4933 407 0/0',
    'Web 4 6800→6800 407 0/0',
    'Web 5 3067→1200 1582 75/75',
    'Web 6 3067→4933 1582 75/75',
    'Web 7 4933→6800 1582 75/75',
  ])
})

test('a point too near the one before it makes no chord of its own', () => {
  const rise: [number, number][] = [
    [0, 0],
    [0.5, 300],
    [2000, 900],
    [4000, 0],
  ]
  const { profile } = trussFromProfile({ ...SHAPE, span: 4000, rise, role: 'truncated' })
  expect(profile).toEqual([
    [0, 0],
    [2000, 900],
    [4000, 0],
  ])
  expect([-5, 1000, 5000].map((x) => riseAt(profile, x))).toEqual([0, 450, 0])
})

test('in the scene a member is a box about its middle, turned to its slope', () => {
  const parts = trussParts(trussGeometry(4000, 22.5, 0, CHORD, { key: 'nothing' }), sectionByKey)
  expect(parts[2]).toMatchObject({ id: 't3', role: 'joist', step: 1, pos: [0, 0, 0], w: 4000, h: 90, d: 35 })
  expect(parts[0]?.rot[2]).toBeCloseTo(22.5, 9)
  expect(parts[3]).toMatchObject({ role: 'stud', step: 2, h: 90, d: 35, material: 'mgp10-90x35' })
})

import { expect, test } from 'vitest'
import type { FrameParams } from '@/domain/joinery/model/build-model'
import type { BuildPart } from '@/domain/joinery/model/build-part'
import { bottomPlateStack, defaultSpacing, expandFrameAssembly } from '@/domain/joinery/model/frames/frame-assembly'
import {
  labelAtOpening,
  memberName,
  openingOfPart,
  type WallMember,
  wallMemberOf,
} from '@/domain/joinery/model/frames/wall-members'

const WALL: FrameParams = { w: 2400, h: 2400, t: 90, member: 'mgp10-90x45' }
const partsOf = (params: Partial<FrameParams>) => expandFrameAssembly({ ...WALL, ...params }).parts
const lefts = (parts: BuildPart[], label: RegExp) => parts.filter((part) => label.test(part.label)).map((part) => part.pos[0]) // biome-ignore format: a row
const labelled = (parts: BuildPart[], label: string) => parts.find((part) => part.label === label)
const row = (part?: BuildPart) => part && [part.w, part.h, part.d, ...part.pos]

test('studs stand on the grid, and none all but touches the end stud', () => {
  const wall = partsOf({})
  expect(lefts(wall, /^Stud/)).toEqual([0, 427.5, 877.5, 1327.5, 1777.5, 2227.5, 2355])
  expect(lefts(partsOf({ w: 2340 }), /^Stud/)).toEqual([0, 427.5, 877.5, 1327.5, 1777.5, 2295])
  expect(row(labelled(wall, 'Stud 2'))).toEqual([45, 2310, 90, 427.5, 45, 0])
  expect(wall.filter(({ label }) => label === 'Noggin').map(({ w, pos }) => [w, pos[1]])).toEqual([
    [382.5, 1177.5],
    ...Array.from({ length: 4 }, () => [405, 1177.5]),
    [82.5, 1177.5],
  ])
  expect(wall.map(({ id }) => id)).toEqual(wall.map((_, index) => `p${index + 1}`))
})

test('spacing: by the material, or as asked within its limits', () => {
  expect(['lgs-c89-075', 'steel-stud-64', 'lvl-150x45'].map(defaultSpacing)).toEqual([600, 600, 450])
  expect(lefts(partsOf({ spacing: 100 }), /^Stud 2$/)).toEqual([127.5])
  expect(lefts(partsOf({ spacing: 2000 }), /^Stud 2$/)).toEqual([1177.5])
})

test('a window between king and jack studs, under a lintel, with cripples above and below', () => {
  const parts = partsOf({ w: 3600, openings: [{ x: 900, w: 1500, h: 1000, sill: 900 }] })
  const framed = parts.filter(({ label }) => label.endsWith(' — opening 1'))
  expect(framed.map((part) => [part.label.replace(' — opening 1', ''), part.role, ...(row(part) ?? [])])).toEqual([
    ['King stud L', 'stud', 45, 2310, 90, 810, 45, 0],
    ['King stud R', 'stud', 45, 2310, 90, 2445, 45, 0],
    ['Jack stud L', 'stud', 45, 1900, 90, 855, 45, 0],
    ['Jack stud R', 'stud', 45, 1900, 90, 2400, 45, 0],
    ['Lintel', 'lintel', 1590, 150, 45, 855, 1945, 0],
    ['Sill trimmer', 'sill', 1500, 45, 90, 900, 900, 0],
    ...[1327.5, 1777.5, 2227.5].flatMap((x) => [
      ['Cripple over', 'stud', 45, 260, 90, x, 2095, 0],
      ['Cripple under', 'stud', 45, 855, 90, x, 45, 0],
    ]),
  ])
  expect(labelled(parts, 'Lintel — opening 1')?.material).toBe('lvl-150x45')
  expect(lefts(parts, /^Stud/)).toEqual([0, 427.5, 2677.5, 3127.5, 3555])
  expect(lefts(parts, /^Noggin/)).toEqual([45, 472.5, 2490, 2722.5, 3172.5])
})

test('whatever a member is called, its label tells what it is', () => {
  const members: WallMember[] = ['bottom-plate', 'top-plate', 'stud', 'junction', 'king', 'jack', 'cripple']
  const labels = members.map((member) => [memberName(member), labelAtOpening(memberName(member, 'L'), 1)])
  expect(labels.map((names) => names.map((label) => wallMemberOf({ label })))).toEqual(members.map((one) => [one, one]))
  expect(labels.map((names) => names.map((label) => openingOfPart({ label })))).toEqual(members.map(() => [null, 1]))
})

test('an opening that does not fit is moved, cut or taken down to the floor', () => {
  const opening = (one: Partial<NonNullable<FrameParams['openings']>[0]>) =>
    partsOf({ openings: [{ x: 600, w: 1200, h: 2000, ...one }] })
  expect(row(labelled(opening({ x: 0 }), 'Jack stud L — opening 1'))?.slice(3, 4)).toEqual([45])
  expect(labelled(opening({ x: 0, w: 6000 }), 'Lintel — opening 1')?.w).toBe(2400 - 90)
  expect(labelled(opening({}), 'Lintel — opening 1')?.material).toBe('mgp10-90x45')
  const lowSill = opening({ sill: 30, h: 1000 })
  expect(labelled(lowSill, 'Sill trimmer — opening 1')).toBeUndefined()
  expect(labelled(lowSill, 'Jack stud L — opening 1')?.h).toBe(1030)
  const toTheTop = opening({ sill: 900.1, h: 4000 })
  expect(toTheTop.filter(({ label }) => /^(Lintel|Cripple over)/.test(label))).toEqual([])
})

test('plates and noggin rows', () => {
  const bare = partsOf({ plates: { top: 3, bottom: 0 }, noggins: 3 })
  expect(bare.slice(0, 4).map(({ label, pos }) => [label, pos[1]])).toEqual([
    ['Top plate 1', 2355],
    ['Top plate 2', 2310],
    ['Top plate 3', 2265],
    ['Stud 1', 0],
  ])
  expect([1, 2, 3].map((n) => labelled(bare, `Noggin row ${n}`)?.pos[1])).toEqual([543.75, 1110, 1676.25])
  expect(new Set(lefts(partsOf({ noggins: 9 }), /row 6$/)).size).toBe(6)
  expect(lefts(partsOf({ noggins: 'none' }), /Noggin/).concat(lefts(partsOf({ h: 1400 }), /Noggin/))).toEqual([])
  expect(bottomPlateStack({ member: 'mgp10-90x45', plates: { bottom: 2 } })).toBe(90)
})

test('linings: layers outwards from the frame, a notch for a door, and pieces where it cuts through', () => {
  const linings = {
    a: [{ material: 'plasterboard-10', t: 10 }],
    b: [
      { material: 'plasterboard-13', t: 13 },
      { material: 'fc-villaboard-6', t: 6 },
    ],
  }
  const door = [{ x: 900, w: 820, h: 2040 }]
  const { parts, bounding, warnings } = expandFrameAssembly({ ...WALL, linings, openings: door })
  const sheets = parts.filter(({ group }) => group === 'lining')
  expect(sheets.map(({ label, d, pos, facing }) => [label, d, pos[2], facing])).toEqual([
    ['Lining B1', 13, 6, 'back'],
    ['Lining B2', 6, 0, 'back'],
    ['Lining A', 10, 109, 'front'],
  ])
  expect(sheets[0]).toMatchObject({ shape: 'profile', axis: 'z', w: 2400 })
  expect(sheets[0]?.outline).toHaveLength(8)
  expect(sheets[0]).not.toHaveProperty('holes')
  expect([bounding, warnings]).toEqual([{ w: 2400, d: 119, h: 2400 }, undefined])

  const window = partsOf({ linings, openings: [{ x: 900, w: 600, h: 600, sill: 900 }] }).at(-1)
  expect(window?.holes).toEqual([[[900, 945], [1500, 945], [1500, 1545], [900, 1545]]]) // biome-ignore format: a row

  const split = expandFrameAssembly({ ...WALL, linings, plates: { top: 0 }, openings: [{ x: 900, w: 820, h: 2400 }] })
  expect(split.parts.slice(-2).map((part) => [part.label, part.w, part.pos[0], part.outline?.[0]])).toEqual([
    ['Lining A — piece 1 of 2', 900, 0, [0, 0]],
    ['Lining A — piece 2 of 2', 680, 1720, [0, 0]],
  ])
  expect(split.warnings).toEqual([expect.stringContaining('into 2 separate sheets — drawn and taken off as 2 pieces')])
})

test('a floor has joists between headers, blocking, and sheets above and below', () => {
  const floor: FrameParams = {
    ...WALL,
    w: 1000,
    h: 3000,
    t: 190,
    plane: 'floor',
    openings: [{ x: 100, w: 500, h: 500 }],
    linings: { a: [{ material: 'osb-12', t: 12 }], b: [{ material: 'plasterboard-10', t: 10 }] },
  }
  const { parts, bounding } = expandFrameAssembly(floor)
  expect(bounding).toEqual({ w: 1000, d: 3000, h: 212 })
  expect(parts.map((part) => [part.label, ...(row(part) ?? [])])).toEqual([
    ['Header — near', 1000, 190, 45, 0, 10, 0],
    ['Header — far', 1000, 190, 45, 0, 10, 2955],
    ['Joist 1', 45, 190, 2910, 0, 10, 45],
    ['Joist 2', 45, 190, 2910, 427.5, 10, 45],
    ['Joist 3', 45, 190, 2910, 877.5, 10, 45],
    ['Joist 4', 45, 190, 2910, 955, 10, 45],
    ['Blocking', 382.5, 190, 45, 45, 10, 1477.5],
    ['Blocking', 405, 190, 45, 472.5, 10, 1477.5],
    ['Lining under', 1000, 10, 3000, 0, 0, 0],
    ['Deck', 1000, 12, 3000, 0, 200, 0],
  ])
})

test('a panel ends at its 400th part', () => {
  const parts = partsOf({ w: 6000, spacing: 150, openings: Array(9).fill({ x: 0, w: 5700, h: 900, sill: 900 }) })
  expect([parts.length, parts.at(-1)?.id]).toEqual([400, 'p400'])
})

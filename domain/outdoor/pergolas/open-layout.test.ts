import { expect, test } from 'vitest'
import { type MemberSection, pergolaSection } from '@/domain/outdoor/members/member-sections'
import { layoutAndCheck } from '@/domain/outdoor/pergolas/open-layout'
import { sizeHeelTie } from '@/domain/outdoor/pergolas/open-layout-members'
import { sizeOpenLayout } from '@/domain/outdoor/pergolas/open-layout-sizing'
import { normaliseBrief } from '@/domain/outdoor/pergolas/pergola-brief'
import type { PergolaBrief, PergolaLayoutInput, SizedSections } from '@/domain/outdoor/pergolas/pergola-record'

function section(name: string): MemberSection {
  const found = pergolaSection(name)
  if (!found) throw new Error(`No section ${name}`)
  return found
}

const STEEL: SizedSections = {
  post: section('75x75x3 SHS'),
  beam: section('150x50x3 RHS'),
  rafter: section('125x75x3 RHS'),
  purlin: section('50x25x2 RHS'),
}

/** A steel patio on a wall, 6 m by 3 m, falling 2.5° to the front. */
function inputOf(brief: PergolaBrief, sec: Partial<SizedSections> = {}): PergolaLayoutInput {
  const site = { windClass: 'N2', siteClass: 'M', blocked: 1, ...brief.site } as const
  const terms = normaliseBrief({
    form: 'flat',
    mount: 'wall',
    length: 6000,
    projection: 3000,
    pitch: 2.5,
    ...brief,
    site,
  })
  return { ...terms, sec: { ...STEEL, ...sec }, sheetSpan: terms.covering.span.n13, warnings: [] }
}

const layoutOf = (brief: PergolaBrief) => {
  const input = inputOf(brief)
  const layout = layoutAndCheck(input)
  const { checks, joints, pieces } = layout
  return {
    ...layout,
    warnings: input.warnings,
    check: (id: string) => checks.find((check) => check.id === id),
    joint: (id: string) => joints.find((joint) => joint.id === id),
    piecesOf: (kind: string) => pieces.filter((piece) => piece.kind === kind),
  }
}

// Posts and rafters

test('members are checked at the wanted spacing, then the rafters move closer so that one lies over every post', () => {
  const layout = layoutOf({})
  expect(layout.check('purlin')?.subject).toBe('Purlin over 1200 rafter centres')
  expect(layout.posts.map(({ x }) => x)).toEqual([0, 3000, 6000])
  expect(layout.piecesOf('rafter').map(({ a }) => a[0])).toEqual([0, 1000, 2000, 3000, 4000, 5000, 6000])
})

test.each([
  { posts: 12, count: 5, warnings: ['12 posts per line asked for — held to 5 (1.5 m centres)'] },
  { posts: 3, count: 3, warnings: [] },
  { posts: 1, count: 3, warnings: [] },
  { posts: 'many' as never, count: 3, warnings: [] },
])('a brief that wants $posts posts gets $count', ({ posts, count, warnings }) => {
  const layout = layoutOf({ posts })
  expect(layout.posts).toHaveLength(count)
  expect(layout.warnings).toEqual(warnings)
})

test('a beam that fails gets one more post, unless the brief fixed them', () => {
  const weak = { sections: { beam: '50x25x2 RHS' }, site: { windClass: 'N4' } } as const
  const automatic = layoutOf(weak)
  expect([automatic.postSpacing, automatic.check('beam')?.status, automatic.check('beam')?.pinned]).toEqual([
    2000,
    'fail',
    true,
  ])
  expect(layoutOf({ ...weak, posts: 3 }).postSpacing).toBe(3000)
})

test('posts without braces share the wind, each fixed in its footing', () => {
  const { posts, allBraced, anyBrace, check, joint } = layoutOf({ bracing: 'none' })
  expect(new Set(posts.map(({ lateral }) => lateral)).size).toBe(1)
  expect([allBraced, anyBrace, joint('J-knee')]).toEqual([false, false, undefined])
  expect(check('post')?.subject).toMatch(/, fixed base$/)
})

// Height at the house

test('a roof on the fascia hangs where the eave has it', () => {
  const input = inputOf(
    { mount: 'fascia', height: 2400, host: { eaveHeight: 2700 } },
    { purlin: section('50x50x2 SHS') },
  )
  expect(layoutAndCheck(input).heights.underBeam).toBe(2064)
  expect(input.warnings).toEqual([
    'height 2400 does not suit a fascia mount off a 2700 eave at 2.5° — the front beam sits at 2064 (the house sets it)',
    'the front beam sits at 2064 — under 2100 clear; flatten the pitch, shorten the projection, or use a fly-over',
  ])
})

test('a height of 0 asks for none', () => {
  const { warnings } = layoutOf({ mount: 'fascia', height: 0, host: { eaveHeight: 3000 } })
  expect(warnings).toEqual([])
})

test('a roof on the wall keeps its height, but is told when it reaches past the eave', () => {
  const layout = layoutOf({ height: 2400, host: { eaveHeight: 2600 } })
  expect(layout.heights.underBeam).toBe(2400)
  expect(layout.warnings).toEqual([
    'the back of the roof reaches 2886, above the 2600 eave less 100 — mount it on the fascia or as a fly-over, or lower it',
  ])
})

// What decides a member

test.each([
  { name: 'one side blocked', blocked: 1, basis: 'table', source: /^Timber Queensland/ },
  { name: 'two sides blocked', blocked: 2, basis: 'calc', source: /^$/ },
])('a timber rafter with $name is decided by $basis', ({ blocked, basis, source }) => {
  const timber: PergolaBrief = { system: 'timber', rafterSpacing: 900, sections: { rafter: 'tp-f7-190x45' } }
  const rafter = layoutOf({ ...timber, site: { blocked } }).check('rafter')
  expect(rafter?.basis).toBe(basis)
  expect(rafter?.source ?? '').toMatch(source)
})

test("a kit's member that its maker's table doesn't know fails, whatever its deflection", () => {
  const kit = {
    kit: 'lysaght-firmlok',
    sections: { beam: 'Firmlok F15015' },
    site: { windClass: 'N3', blocked: 2 },
  } as const
  expect(layoutOf(kit).check('beam')).toMatchObject({
    status: 'fail',
    ratio: 9.99,
    governing: "outside the maker's table",
  })
})

test.each([
  { rule: 'ponding', brief: { pitch: 0 }, expected: { status: 'fail', ratio: 9.99 } },
  { rule: 'overhang', brief: { overhang: { front: 900 } }, expected: { status: 'fail', ratio: 1.2 } },
])('the rule on $rule', ({ rule, brief, expected }) => {
  expect(layoutOf(brief).check(rule)).toMatchObject(expected)
  expect(layoutOf({}).check(rule)).toBeUndefined()
})

test('the thrust of a gable: wL²/8 over its rise', () => {
  const input = inputOf({ form: 'gable', mount: 'freestanding', pitch: 15 })
  const { plan, wind, checks } = sizeOpenLayout(input)
  const [rafter] = checks.filter(({ id }) => id === 'rafter')
  if (!rafter) throw new Error('A gable has rafters')
  const loads = { areaLoads: null as never, edgeLoads: null as never, withQ: null as never }
  const tie = sizeHeelTie({ input, plan, wind, loads }, { ...rafter, reaction: { down: 2, up: 1.5 } }, 3000)
  expect(tie.tension).toBeCloseTo(7.46, 2)
  expect(tie.compression).toBeCloseTo(5.6, 2)
})

// A deck lies on its beams

test('a deck on free posts gets a beam every span and an end beam at both sides', () => {
  const deck: PergolaBrief = {
    mount: 'freestanding',
    covering: 'flatdek-042',
    projection: 6000,
    overhang: { front: 300 },
  }
  const { beams } = sizeOpenLayout(inputOf(deck))
  expect(beams.lines.map(({ key, label, loadWidth }) => [key, label, loadWidth])).toEqual([
    ['B1', 'Back beam', 1500],
    ['B2', 'Intermediate beam 1', 3000],
    ['B3', 'Front beam', 1920],
  ])
  const layout = layoutOf(deck)
  expect(layout.checks.map(({ id }) => id)).toEqual(['rafter', 'end-beam', 'overhang', 'beam', 'post'])
  expect(layout.check('rafter')?.ratio).toBe(0.67)
  expect(layout.piecesOf('rafter').map(({ key }) => key)).toEqual(['E1-1', 'E1-2', 'E1-3', 'E2-1', 'E2-2', 'E2-3'])
})

test('on a house the back support stands in for the back beam', () => {
  const { piecesOf, joint } = layoutOf({ covering: 'flatdek-042', projection: 6000 })
  expect(piecesOf('beam').map(({ key, label }) => `${key} ${label}`)).toEqual([
    'B1 Intermediate beam 1',
    'B2 Front beam',
  ])
  expect(piecesOf('rafter')[0]).toMatchObject({ key: 'E1-1', a: [0, expect.any(Number), 0] })
  expect(joint('J-deck')?.where).toBe('Flatdek / patio deck 0.42 BMT to the beams and the back support')
})

// Pieces

test('purlins stand 50 in from the edges of the roofing, the others evenly between', () => {
  expect(
    layoutOf({})
      .piecesOf('purlin')
      .map(({ a }) => a[2]),
  ).toEqual([50, 1500, 2950])
  const gable = layoutOf({ form: 'gable', mount: 'freestanding', pitch: 15, overhang: { front: 300, sides: 300 } })
  const left = gable.piecesOf('purlin').filter(({ key }) => key.startsWith('PUL'))
  const cos = Math.cos((15 * Math.PI) / 180)
  expect(left.map(({ a }) => Math.round(((a[0] + 300) / cos) * 10) / 10)).toEqual([50, 1708.2, 3366.4])
})

test('a beam longer than the stock is joined over the post nearest to its middle', () => {
  const joined = layoutOf({ length: 9000, posts: 4 })
  expect(joined.piecesOf('beam').map(({ key, length }) => [key, length])).toEqual([
    ['B1-1', 3000],
    ['B1-2', 6000],
  ])
  expect(joined.joint('J-splice-B1')).toMatchObject({ count: 1, where: 'Front beam splice over a post' })
  const whole = layoutOf({ length: 9000, posts: 2 })
  expect(whole.piecesOf('beam').map(({ key, length }) => [key, length])).toEqual([['B1', 9000]])
  expect(whole.warnings).toEqual([
    'Front beam is 9000 long with no interior post to join over — ordered to length (8000 stock)',
  ])
})

test('the last sheet ends with the roof', () => {
  const { sheets } = layoutOf({ covering: 'trimdek-042', overhang: { sides: 150 } })
  expect(sheets).toHaveLength(9)
  expect(sheets.at(-1)).toMatchObject({ x0: 5946, x1: 6150, width: 762 })
})

test('a corner post of a free roof has two braces, that along the beam under it first', () => {
  const [along, across] = layoutOf({ mount: 'freestanding' }).piecesOf('brace')
  expect(along).toMatchObject({
    key: 'KB1',
    label: 'Knee brace at P1 (x)',
    b: [expect.any(Number), expect.any(Number), 0],
  })
  expect(across).toMatchObject({
    key: 'KB2',
    label: 'Knee brace at P1 (z)',
    b: [0, expect.any(Number), expect.any(Number)],
  })
})

test('an open pergola has rafters and nothing on them', () => {
  const { sheets, gutters, purlinSpacing, joint, piecesOf, wind } = layoutOf({ form: 'open', system: 'timber' })
  expect([sheets, gutters, purlinSpacing, joint('J-purlin'), piecesOf('purlin')]).toEqual([[], [], 0, undefined, []])
  expect(wind.basis.at(-1)).toMatch(/^Open roof: pressures scaled/)
})

// Joints

test.each([
  {
    mount: 'wall',
    wall: 'brick-veneer',
    where: 'Ledger to the brick-veneer (into the frame, through the veneer)',
    count: 11,
    detail: 'P4',
  },
  {
    mount: 'wall',
    wall: 'double-brick',
    where: 'Ledger to the double-brick (into the frame)',
    count: 8,
    detail: 'P4A',
  },
  { mount: 'wall', wall: null, where: 'Ledger to the wall (into the frame)', count: 11, detail: 'P4' },
  { mount: 'fascia', wall: null, where: 'Fascia brackets to the house rafters', count: 8, detail: 'P4F' },
  { mount: 'flyover', wall: null, where: 'Riser brackets to the top plate', count: 8, detail: 'P4R' },
] as const)('on a $mount of $wall: $detail', ({ mount, wall, where, count, detail }) => {
  expect(layoutOf({ mount, host: { wall } }).joint('J-house')).toMatchObject({ where, count, detail })
})

test('a gable on a house hangs in two brackets, without posts at the wall', () => {
  const { joint, posts, house } = layoutOf({ form: 'gable', projection: 6000 })
  expect(joint('J-house')?.count).toBe(2)
  expect(posts.map(({ z }) => z)).not.toContain(0)
  expect(house?.note).toMatch(/^Each side beam's back end is held by a wall bracket/)
})

test('over an inner beam a rafter joint holds down both spans that meet there', () => {
  const twoSpans = layoutOf({ projection: 8000, sections: { rafter: '100x50x2 RHS' }, site: { windClass: 'N3' } })
  const oneEnd = twoSpans.check('rafter')?.reaction.up ?? 0
  expect(twoSpans.rafterSpans).toBeGreaterThan(1)
  expect(oneEnd).toBeGreaterThan(0)
  expect(twoSpans.joint('J-rafter')?.demandUp).toBeCloseTo(2.5 * oneEnd, 1)
  expect(twoSpans.joint('J-rafter-back')?.demandUp).toBeCloseTo(1.25 * oneEnd, 1)
})

test.each([
  { system: 'steel', base: 'slab', detail: 'P7A' },
  { system: 'steel', base: 'pier', detail: 'P7' },
  { system: 'timber', base: 'slab', detail: 'PT7' },
] as const)('a $system post on a $base: $detail', ({ system, base, detail }) => {
  expect(layoutOf({ system, site: { base } }).joint('J-base')?.detail).toBe(detail)
})

import { expect, test } from 'vitest'
import { hasSkewYaw, leafDims, panelExtents } from '@/domain/joinery/model/build-part'
import { collectRuns, isEditableModel } from '@/domain/joinery/model/expansion/collect-runs'
import { expandBuildModel } from '@/domain/joinery/model/expansion/expand-model'
import { helixPartBox, helixPartLengthMm } from '@/domain/joinery/model/helix-parts'
import { constructionRules, versionDefaults } from '@/domain/joinery/model/model-versions'

const box = (rest: object = {}) => ({ label: 'Box', w: 600, d: 300, h: 720, pos: [0, 0, 0], ...rest })
const explicit = (...parts: object[]) => ({ kind: 'explicit', parts })
const composite = (...children: object[]) => ({ kind: 'composite', children })
const child = (model: object, rest: object = {}) => ({ at: [0, 0, 0], model, ...rest })
const partsOf = (model: unknown) => expandBuildModel(model)?.parts ?? []
const only = (model: unknown) => partsOf(model)[0]

test.each([
  ['nothing', null],
  ['no parts', explicit()],
  ['no children', composite()],
  ['children without parts', composite(child(explicit()))],
  ['a run without its settings', { kind: 'cabinet_run' }],
  ['another kind', { kind: 'toString' }],
  ['what cannot be read', explicit({ label: 'x', get w(): never { throw new Error('no') } })], // biome-ignore format: a row
])('has no parts: %s', (_, model) => {
  expect(expandBuildModel(model)).toBeNull()
})

test('copies of a part, each with its own id, label and place', () => {
  const door = box({ id: 'door', label: 'Door', repeat: { count: 3, step: [600, 0, 0] } })
  const { parts, bounding } = expandBuildModel(explicit(door, box({ label: '' }))) ?? { parts: [] }
  expect(parts.map(({ id, label, pos }) => [id, label, pos[0]])).toEqual([
    ['door', 'Door 1', 0],
    ['door-2', 'Door 2', 600],
    ['door-3', 'Door 3', 1200],
    ['p4', 'Part 2', 0],
  ])
  expect(parts[0]).toMatchObject({ material: 'board', step: 1, group: 'special', facing: 'front' })
  expect(bounding).toEqual({ w: 1800, d: 300, h: 720 })
})

test('a part stands where its anchor says, and against the whole when that is not there', () => {
  const at = (ref: string, where: object = {}) => box({ w: 100, h: 100, d: 100, pos: { ref, ...where } })
  const model = {
    ...explicit(
      box({ label: 'Gable left', pos: [50, 0, 0] }),
      at('part:gable', { x: 'right-of', y: 'top', z: 'center', dx: 5 }),
      at('bounding', { x: 'right', y: 'above', z: 'behind' }),
      { ...at(' bay:1 ', { x: 'center' }), repeat: { count: 2, step: [0, 0, 0] } },
    ),
    bounding: { w: 1000, d: 600, h: 900 },
  }
  expect(partsOf(model).map(({ pos, unresolvedRef }) => [...pos, unresolvedRef])).toEqual([
    [50, 0, 0, undefined],
    [655, 620, 100, undefined],
    [900, 900, -100, undefined],
    [450, 0, 0, 'bay:1'],
    [450, 0, 0, undefined],
  ])
})

test.each([
  ['cylinder', { shape: 'cylinder', axis: 'z' }, { shape: 'cylinder', axis: 'z' }],
  ['profile', { shape: 'profile', outline: [[0, 0, 99], [9, 0, 0], [9, 9], ['a', 0]] }, { shape: 'profile', axis: 'y', outline: [[0, 0, 10], [9, 0], [9, 9]] }], // biome-ignore format: a row
  ['catalogue item', { shape: 'prefab', prefab: { key: 'FRIDGE' } }, { shape: 'prefab', prefab: { key: 'fridge' } }],
  ['turned', { rot: [0, 0, 400] }, { rot: [0, 0, 360], facing: 'none' }],
])('shapes: %s', (_, spec, fields) => {
  expect(only(explicit(box(spec)))).toMatchObject(fields)
})

test.each([
  ['two points', { shape: 'profile', outline: [[0, 0], [9, 0]] }], // biome-ignore format: a row
  ['no such item', { shape: 'prefab', prefab: { key: 'constructor' } }],
  ['half a helix', { shape: 'helix', helix: { radius: 500, turnDeg: 0 } }],
  ['no turn', { rot: [0, 0, 0] }],
])('a plain box stays: %s', (_, spec) => {
  expect(only(explicit(box(spec)))).toStrictEqual(only(explicit(box())))
})

test('a quarter turn moves what a part shows, and keeps plain boxes plain', () => {
  const turned = partsOf(composite(child(explicit(box(), box({ shape: 'cylinder' })), { rot_y: 90 })))
  expect(turned[0]).toMatchObject({ id: 'c0/p1', w: 300, d: 600, pos: [0, 0, 0], facing: 'right' })
  expect(turned[0]).not.toHaveProperty('yaw')
  expect(turned[1]).toMatchObject({ local: { w: 600, h: 720, d: 300 }, yaw: 90 })
})

test.each([
  [0, [0, 0, 0]],
  [90, [0, 0, 600]],
  [180, [600, 0, 300]],
  [-90, [300, 0, 0]],
])('turned by %i degrees about its own corner, and all moved to start at 0', (angle, neighbour) => {
  const model = composite(child(explicit(box()), { rot_y: angle }), child(explicit(box())))
  expect(partsOf(model).map(({ pos }) => pos)).toEqual([[0, 0, 0], neighbour])
})

test('a turn by 45 degrees keeps the size of the part beside that of its box', () => {
  const door = only(composite(child(explicit(box({ d: 18 })), { rot_y: 45 })))
  if (!door) throw new Error('no door')
  expect([door.yaw, door.facing, hasSkewYaw(door), door.w]).toEqual([45, 'right', true, expect.closeTo(437, 0)])
  expect([panelExtents(door), leafDims(door)]).toEqual([{ w: 18, h: 720, d: 600 }, { w: 600, h: 720, t: 18 }]) // biome-ignore format: a row
})

test.each([
  ['there and back', 45, -45, 'front', { w: 600, d: 18 }, false],
  ['to a quarter', 45, 45, 'right', { w: 18, d: 600 }, false],
  ['by less than half a quarter twice', 30, 30, 'right', { w: 316, d: 529 }, true],
])('two turns keep the size of a part: %s', (_, first, second, facing, boxed, isSkew) => {
  const inner = composite(child(explicit(box({ d: 18 })), { rot_y: first }))
  const door = only(composite(child(inner, { rot_y: second })))
  if (!door) throw new Error('no door')
  expect([door.facing, Math.round(door.w), Math.round(door.d)]).toEqual([facing, boxed.w, boxed.d])
  expect(hasSkewYaw(door)).toBe(isSkew)
  expect(leafDims(door)).toEqual({ w: expect.closeTo(600), h: 720, t: expect.closeTo(18) })
})

test('ids, items, tags and steps tell the way through nested models', () => {
  const inner = composite(child(explicit(box({ item: 'cupboard', step: 2 })), { tag: 'left', step_offset: 3 }))
  const model = composite(child(explicit()), child(inner, { at: [-500, 0, 0] }), child(explicit(box()), { tag: ' ' }))
  expect(partsOf(model).map(({ id, item, tag, step, pos }) => [id, item, tag, step, pos[0]])).toEqual([
    ['c1/c0/p1', 'cupboard@c1/c0', 'left', 5, 0],
    ['c2/p1', undefined, undefined, 1, 500],
  ])
})

test('limits: 400 parts of a list, 1500 of a composite, which counts what it leaves out', () => {
  const many = (count: number) => explicit(...Array.from({ length: count }, () => box()))
  expect(partsOf(many(500))).toHaveLength(400)
  expect(partsOf(explicit(box({ repeat: { count: 300, step: [1, 0, 0] } }), ...many(400).parts))).toHaveLength(400)
  const full = expandBuildModel(composite(...[400, 400, 400, 400, 7].map((count) => child(many(count)))))
  expect([full?.parts.length, full?.truncated, full?.parts.at(-1)?.id]).toEqual([1500, 107, 'c3/p300'])
})

test('composites nest four levels deep, runs are found one level less deep', () => {
  const nest = (levels: number, leaf: object): object =>
    levels === 0 ? leaf : composite(child(nest(levels - 1, leaf)))
  expect(partsOf(nest(4, explicit(box())))).toHaveLength(1)
  expect(expandBuildModel(nest(5, explicit(box())))).toBeNull()
  const run = { kind: 'cabinet_run', params: { w: 600, d: 560, h: 720 }, version: 3 }
  expect(collectRuns(nest(3, run))).toEqual([{ prefix: 'c0/c0/c0/', params: run.params, version: 3 }])
  expect([run, nest(3, run), nest(4, run), explicit(box())].map(isEditableModel)).toEqual([true, true, false, false])
})

test('a bar wound about an axis, in its own box', () => {
  const helix = { cx: 0, cz: 0, y0: 0, radius: 500, pitch: 2000, turnDeg: 360, startDeg: 0, dia: 40 }
  expect(helixPartBox(helix, { x: 0, z: 0 }, 0)).toEqual({
    pos: [-520, -20, -520],
    w: 1040,
    h: 2040,
    d: 1040,
    helix: { ...helix, cx: 520, cz: 520, y0: 20 },
  })
  expect(helixPartLengthMm(helix)).toBeCloseTo(Math.hypot(Math.PI * 1000, 2000))
  expect(helixPartLengthMm({ ...helix, pitch: 0, turnDeg: -180 })).toBeCloseTo(Math.PI * 500)
})

test('a model keeps the rules of its version', () => {
  expect([versionDefaults(undefined).backT, versionDefaults(1).kickerH, versionDefaults(2).kickerH]).toEqual([6, 100, 150]) // biome-ignore format: a row
  const rulesAt = (version: number) => Object.values(constructionRules(version)).filter(Boolean).length
  expect([1, 2, 3, 4, 5, 6, 7, 8, 9].map(rulesAt)).toEqual([0, 0, 4, 6, 7, 10, 11, 12, 14])
})

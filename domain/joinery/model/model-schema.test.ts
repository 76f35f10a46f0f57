import { expect, test } from 'vitest'
import type { BuildModel, PartSpec } from '@/domain/joinery/model/build-model'
import { generatorSpecOf, withGenerator } from '@/domain/joinery/model/model-generator'
import { accessibleSurfaceOk, buildModelSchema } from '@/domain/joinery/model/model-schema'

const run = (params: object = {}, rest: object = {}) => ({
  kind: 'cabinet_run',
  params: { w: 2400, d: 560, h: 720, ...params },
  ...rest,
})
const explicit = (part: object = {}, rest: object = {}) => ({
  kind: 'explicit',
  bounding: { w: 600, d: 600, h: 600 },
  parts: [{ label: 'Shelf', w: 600, d: 300, h: 18, pos: [0, 0, 0], ...part }],
  ...rest,
})
const issuesOf = (model: unknown): string[] => {
  const checked = buildModelSchema(model)
  return checked.ok ? [] : checked.issues.map(({ path, message }) => `${path.join('.')}: ${message}`)
}
const pathsOf = (model: unknown): string[] => issuesOf(model).map((issue) => issue.replace(/: .*/s, ''))

test.each([
  ['all defaults', run()],
  ['24 bays', run({ bays: 24 }, { version: 9 })],
  ['no benchtop', run({ benchtop: null, seat: { cushion: null } })],
  ['a catalogue item in any spelling', explicit({ shape: 'prefab', prefab: { key: ' Fridge ' } })],
  ['an arc, and a part placed against another', explicit({ outline: [[0, 0, 1], [9, 0], [9, 9]], pos: { ref: 'part:Gable' } })], // biome-ignore format: a row of points
  ['a wall', { kind: 'frame_assembly', params: { w: 3000, h: 5000, t: 90, member: 'mgp10-90x45', noggins: 2 } }],
  ['nested', { kind: 'composite', children: [{ at: [0, 0, 0], model: { kind: 'composite', children: [{ at: [1, 2, 3], model: run() }] } }] }], // biome-ignore format: a row
])('fits: %s', (_, model) => {
  expect(issuesOf(model)).toEqual([])
})

test.each([
  ['versions that there are not', run({}, { version: 10 }), ['version']],
  ['half a version', run({}, { version: 2.5 }), ['version']],
  ['too many bays', run({ bays: 25 }), ['params.bays']],
  ['too many bays in a list', run({ bays: Array(25).fill({ front: 'door' }) }), ['params.bays']],
  ['unknown fields of closed records', run({ fronts: { colour: 'red' }, construction: { glue: true } }), ['params.fronts.colour', 'params.construction.glue']], // biome-ignore format: a row
  ['a corner of two numbers', explicit({ pos: [0, 0] }), ['parts.0.pos']],
  ['an anchor to nothing', explicit({ pos: { ref: 'bay:100' } }), ['parts.0.pos.ref']],
  ['a code of blanks', explicit({ finish_code: '  ' }), ['parts.0.finish_code']],
  ['a kind that there is not', { kind: 'constructor' }, ['kind']],
  ['a list as what it was made from', explicit({}, { generator: { kind: 'stair', spec: [] } }), ['generator.spec']],
  ['an issue deep inside', { kind: 'composite', children: [{ at: [0, 0, 0], model: run({ w: 1 }) }] }, ['children.0.model.params.w']], // biome-ignore format: a row
  ['nothing', null, ['']],
])('is refused: %s', (_, model, paths) => {
  expect(pathsOf(model)).toEqual(paths)
})

test('rules of our own say what is missing', () => {
  const section = { front: 'door' }
  expect(issuesOf(run({ bays: [{ sections: [section] }] }))).toContain(
    "params.bays.0: a bay needs either 'front' or 'sections' (2+)",
  )
  expect(issuesOf(explicit({ shape: 'profile' }))).toEqual(["parts.0: shape 'profile' needs an outline of 3+ points"])
  expect(issuesOf(explicit({ shape: 'prefab', prefab: { key: 'constructor' } }))).toEqual([
    "parts.0: shape 'prefab' needs prefab:{key} naming a catalogue item (list_item_library)",
  ])
  expect(issuesOf(explicit({}, { generator: { kind: 'shed', spec: {} } }))).toEqual([
    'generator.kind: generator kind must be one of framed_shell, l_corner, wall_panelling, curved_run, pod, stair',
  ])
})

test('the copy holds what is named, with codes trimmed', () => {
  const checked = buildModelSchema(
    run({ bays: [{ front: 'door', colour: 'red' }], finish: { codes: { fronts: ' W01 ' } } }, { generator: {} }),
  )
  expect(checked).toEqual({
    ok: true,
    value: run({ bays: [{ front: 'door' }], finish: { codes: { fronts: 'W01' } } }),
  })
})

test('a model knows what made it', () => {
  const part: PartSpec = { label: 'Tread', w: 900, d: 250, h: 30, pos: [0, 0, 0] }
  const model: BuildModel = { kind: 'explicit', bounding: { w: 1, d: 1, h: 1 }, parts: [part] }
  const stair = withGenerator(model, 'stair', { rise: 2700 })
  expect([generatorSpecOf(stair, 'stair'), generatorSpecOf(stair, 'pod'), generatorSpecOf(null, 'stair')]).toEqual([
    { rise: 2700 },
    null,
    null,
  ])
})

test('surfaces that one can sit at or wheel under', () => {
  const surfaces = [[850, 800], [780, 640], [870, 799], [800, 900]] as const // biome-ignore format: a row
  expect(surfaces.map(([surface, clear]) => accessibleSurfaceOk(surface, clear))).toEqual([true, true, false, false])
})

import { expect, test } from 'vitest'
import { type ModelWarning, validateModelWarnings } from '@/domain/joinery/model/checks/model-warnings'
import { describeTbc, hasTbc, tbcDims } from '@/domain/joinery/model/checks/tbc-dims'

const run = (params: object = {}, rest: object = {}) => ({
  kind: 'cabinet_run',
  version: 9,
  params: { w: 600, d: 560, h: 720, ...params },
  ...rest,
})
const composite = (...children: object[]) => ({ kind: 'composite', children })
const child = (model: object, at = [0, 0, 0], tag?: string) => ({ at, model, ...(tag && { tag }) })
const explicit = (...parts: object[]) => ({
  kind: 'explicit',
  bounding: { w: 1000, d: 600, h: 900 },
  parts: parts.map((part) => ({ label: 'Part', w: 100, d: 100, h: 18, pos: [0, 0, 0], ...part })),
})
const told = (model: unknown, message: RegExp) =>
  validateModelWarnings(model).filter((warning) => message.test(warning.message))
const row = ({ level, path, message }: ModelWarning) => [level, path, message]

test('a model that cannot be saved says why, and nothing else', () => {
  expect(validateModelWarnings(null)).toEqual([])
  expect(validateModelWarnings({ kind: 'cabinet_run' }).map(row)).toEqual([
    ['warn', 'params', 'Not a valid model at params: is missing — it cannot be saved until this is fixed'],
  ])
  expect(validateModelWarnings('a text')[0]?.message).toMatch(/^Not a valid model: /)
  expect(validateModelWarnings(explicit(...Array.from({ length: 20 }, () => ({ w: 0 }))))).toHaveLength(12)
})

test.each([
  [400, /^(child 1: )+kicker 250mm is outside/],
  [1500, /is outside|is nested too deeply/], // which of them depends on the room that the stack has
  [9000, /^Not a valid model: is nested too deeply/],
])('composites in composites, %i deep, get an answer', (levels, message) => {
  let nested: object = run({ kicker_h: 250 })
  for (let level = 0; level < levels; level++) nested = composite(child(nested))
  expect(validateModelWarnings(nested)[0]?.message).toMatch(message)
})

test('a part that finds nothing to stand against, once for each label and place', () => {
  const lost = (label: string, ref: string) => ({ label, pos: { ref } })
  const parts = [lost('Post', 'part:x'), lost('Post', 'part:x'), lost('Post', 'part:y'), lost('Rail', 'bounding')]
  expect(validateModelWarnings(explicit(...parts)).map(row)).toEqual([
    ['warn', 'parts', "'Post' anchors to 'part:x' which matches nothing — it is sitting at the fallback position"],
    ['warn', 'parts', "'Post' anchors to 'part:y' which matches nothing — it is sitting at the fallback position"],
  ])
  const extra = { label: 'Post', w: 50, d: 50, h: 50 }
  const extras = [
    { ...extra, pos: [0, 0, 0] },
    { ...extra, pos: { ref: 'bay:9' } },
  ]
  expect(told(run({}, { extra_parts: extras }), /anchors/).map(({ path }) => path)).toEqual(['extras.1'])
})

test.each([
  [
    'barely outside',
    {
      outline: [
        [0, 0],
        [100.4, 0],
        [100, 100],
      ],
    },
    [],
  ],
  ['outside', { outline: [[0, 0], [100.6, 0], [100, 100]] }, [/^'Part' draws 1mm outside its own 100 × 100mm box\. The box/]], // biome-ignore format: a row
  ['an arc that bows out', { axis: 'z', outline: [[0, 0, 1], [100, 0], [100, 18]] }, [/draws 50mm outside its own 100 × 18mm box — an arc bows/]], // biome-ignore format: a row
])('shaped parts: %s', (_, shape, messages) => {
  const warnings = validateModelWarnings(explicit({ shape: 'profile', ...shape }, { shape: 'profile', ...shape }))
  expect(warnings.map(({ message }) => message)).toEqual(messages.map((message) => expect.stringMatching(message)))
})

test('a styled front that is too small is told once for each size', () => {
  const drawers = { front: 'drawers', drawers: 6 }
  const styled = (bays: object[]) => told(run({ w: 1200, fronts: { style: 'shaker' }, bays }), /shaker/)
  expect(styled([drawers, drawers]).map(({ path, message }) => [path, message.split(':')[0]])).toEqual([
    ['bays.0', 'Drawer 1 — bay 1'],
  ])
  expect(styled([{ ...drawers, w: 300 }, drawers])).toHaveLength(2)
  expect(told(run({ bays: [drawers] }), /shaker/)).toEqual([])
})

test('cut-outs need a benchtop, and room in it', () => {
  const sink = { kind: 'sink', x: 30, w: 400, d: 400 }
  expect(told(run({ benchtop: { cutouts: [sink] } }), /cut-out/).map(row)).toEqual([
    [
      'warn',
      'benchtop',
      'the sink cut-out leaves under 50mm of top at the left end — it will crack; move it or shrink it',
    ],
  ])
  const without = run({ benchtop: { cutouts: [{ ...sink, x: 300 }] } })
  expect(told(without, /cut-out/)).toEqual([])
})

test('a blind corner needs its room, at the end of the run', () => {
  const corner = (settings: object) => ({ front: 'blind-corner', corner: settings })
  const bays = [corner({ fitting: 'lemans' }), corner({ blind_side: 'left' })]
  expect(told(run({ w: 1632, bays }), /blind/).map(row)).toEqual([
    ['warn', 'bays.0', 'bay 1: a lemans swing-out blind corner needs a 900 carcass bay — this one is 792'],
    ['info', 'bays.0', expect.stringMatching(/^bay 1: blind corner — pull/)],
    ['warn', 'bays.1', expect.stringMatching(/^bay 2: its blind side \(left\) is not at the end of the run/)],
    ['info', 'bays.1', expect.stringMatching(/^bay 2: blind corner — pull/)],
  ])
})

// Composites

const upper = (settings: object = {}) => run({ benchtop: null, ...settings })

test.each<[string, model: object, tag: string | undefined, height: number, expected: unknown[]]>([
  ['on a unit', upper(), 'Top', 720, [['children.1.kicker_h', /^'Top' sits on top of the unit below it but still has a 150mm kick/]]], // biome-ignore format: a row
  ['on a unit, without a kick', upper({ kicker_h: 0 }), 'Top', 720, []],
  ['above a unit', upper(), undefined, 760, [['children.1.mounting', /^child 2 is placed 760mm above the floor but is set to floor-mounted, so its 150mm kick is drawn/]]], // biome-ignore format: a row
  ['above a unit, without a kick', upper({ kicker_h: 0 }), undefined, 760, [['children.1.mounting', /floor-mounted — set mounting:'wall'.+70kg\/pair rating$/]]], // biome-ignore format: a row
  ['on the wall', upper({ mounting: 'wall' }), undefined, 760, []],
  ['several in one', composite(child(upper()), child(upper())), undefined, 760, [['children.1', /\(2 runs inside it are floor-mounted\), so/]]], // biome-ignore format: a row
  ['on the floor', upper(), undefined, 0.4, []],
])('a run that is lifted: %s', (_, model, tag, height, expected) => {
  const warnings = told(composite(child(upper()), child(model, [0, height, 0], tag)), /floor|sits on top/)
  expect(warnings.map(({ path, message }) => [path, message])).toEqual(
    expected.map((it) => [(it as [string, RegExp])[0], expect.stringMatching((it as [string, RegExp])[1])]),
  )
})

test('children say what they have to say under their own name', () => {
  const model = composite(child(run({ kicker_h: 250 }), [0, 0, 0], 'Upper'), child(run({ panel_t: 17 }), [900, 0, 0]))
  expect(validateModelWarnings(model).map(({ path, message }) => [path, message.slice(0, 22)])).toEqual([
    ['children.0.kicker_h', 'Upper: kicker 250mm is'],
    ['children.1.panel_t', 'child 2: 17mm board is'],
  ])
})

test('sizes to be confirmed are told with the innermost name that they have', () => {
  const inner = composite(child(run({ tbc: ['h'] }), [0, 0, 0], 'Bar'), child(run({ tbc: ['w'] })))
  const model = composite(
    child(run({ tbc: ['w', 'h'] }), [0, 0, 0], 'Island'),
    child(run({ tbc: ['d'] })),
    child(inner),
  )
  expect(describeTbc(model)).toBe('width (Island), height (Island), depth (child 2), height (Bar), width (child 2)')
  expect([hasTbc(model), hasTbc(run()), hasTbc(null)]).toEqual([true, false, false])
  expect(tbcDims(run({ tbc: ['d', 'd'] }))).toEqual([{ dim: 'd', run: null }, { dim: 'd', run: null }]) // biome-ignore format: a row
})

// Framed panels

const panel = (params: object) => ({ kind: 'frame_assembly', params: { w: 3000, h: 2400, t: 90, member: 'mgp10-90x45', ...params } }) // biome-ignore format: a row
const openings = (...places: [x: number, w: number, rest?: object][]) => ({
  openings: places.map(([x, w, rest]) => ({ x, w, h: 1000, sill: 900, ...rest })),
})

test.each<[string, params: object, expected: [path: string, message: RegExp][]]>([
  ['sound', openings([500, 900]), []],
  ['another material', { member: 'plasterboard' }, [['member', /^Member 'plasterboard' resolved to .+not a structural/]]], // biome-ignore format: a row
  ['packed out', { t: 120 }, [['t', /^Frame depth 120mm differs from the member's 90mm section/]]],
  ['far apart', { spacing: 900 }, [['spacing', /^900mm centres/]]],
  ['too high', { h: 5000 }, [['h', /^5000mm wall height exceeds 4200mm/]]],
  ['openings close together', openings([1500, 900], [500, 900]), [['openings.1', /^Openings 1 and 2 are 100mm apart — closer than the 180mm/]]], // biome-ignore format: a row
  ['openings in each other', openings([500, 900], [600, 900]), [['openings.1', /are 0mm apart/]]],
  ['an opening at the end', openings([50, 300]), [['openings.0', /x=50mm sits inside the end framing zone — it is shifted right to 90mm/]]], // biome-ignore format: a row
  ['an opening past the end', openings([2000, 950]), [['openings.0', /\(2000 \+ 950mm\) runs past/]]],
  ['an opening in the plate', openings([500, 900, { h: 1450 }]), [['openings.0', /sill 900 \+ 1450mm leaves no room/]]], // biome-ignore format: a row
  ['a low sill', openings([500, 900, { sill: 30, role: 'door' }]), [['openings.0', /^Opening 1 has a 30mm sill — under the 45mm/], ['openings.0', /is marked door but has a 30mm sill/]]], // biome-ignore format: a row
  ['a wide opening', openings([200, 2500]), [['openings.0', /clear span 2500mm exceeds 2400/]]],
  ['a floor', { plane: 'floor', h: 5000, ...openings([500, 900]) }, [['openings', /in floor panels yet.+the 1 declared/], ['h', /^5000mm joist span.+at 450 centres/]]], // biome-ignore format: a row
  ['a lining', { linings: { b: [{ material: 'plasterboard', t: 10 }, { material: 'stone', t: 20 }] } }, [['linings.b.1', /^Lining B2 'stone' resolved to a stone material/]]], // biome-ignore format: a row
  ['heavy', { w: 4000 }, [['w', /^4000mm panel.+past 6000mm it must ship/]]],
])('framed panels: %s', (_, params, expected) => {
  expect(validateModelWarnings(panel(params)).map(({ path, message }) => [path, message])).toEqual(
    expected.map(([path, message]) => [path, expect.stringMatching(message)]),
  )
})

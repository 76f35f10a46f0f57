import { expect, test } from 'vitest'
import type { CabinetRunModel, CabinetRunParams, RunBay } from '@/domain/joinery/model/build-model'
import type { BuildPart } from '@/domain/joinery/model/build-part'
import { countRunParts, expandCabinetRun } from '@/domain/joinery/model/cabinets/run-carcass'

const run = (params: Partial<CabinetRunParams> = {}, rest: Partial<CabinetRunModel> = {}) =>
  expandCabinetRun({ kind: 'cabinet_run', version: 9, params: { w: 600, d: 560, h: 720, ...params }, ...rest })
const partsOf = (...args: Parameters<typeof run>): BuildPart[] => run(...args).parts
const row = ({ label, w, d, h, pos }: BuildPart) => [label, [w, d, h], pos]
const rows = (parts: readonly BuildPart[], label: RegExp) => parts.filter((part) => label.test(part.label)).map(row)
const labels = (parts: readonly BuildPart[]) => parts.map(({ label }) => label)
const bays = (...fronts: RunBay['front'][]): RunBay[] => fronts.map((front) => ({ front }))

test('a cabinet, board by board', () => {
  const { bounding, parts } = run()
  expect(parts.map(row)).toEqual([
    ['Kicker face', [568, 16, 150], [16, 0, 494]],
    ['Kicker back rail', [568, 16, 150], [16, 0, 0]],
    ['Bottom panel', [568, 560, 16], [16, 150, 0]],
    ['Gable — left', [16, 560, 720], [0, 0, 0]],
    ['Gable — right', [16, 560, 720], [584, 0, 0]],
    ['Top rail — back', [568, 100, 16], [16, 704, 0]],
    ['Top rail — front', [568, 100, 16], [16, 704, 460]],
    ['Back panel', [568, 16, 538], [16, 166, 0]],
    ['Shelf — bay 1', [566, 524, 16], [17, 435, 16]],
    ['Door — bay 1', [596, 16, 568], [2, 151, 560]],
    ['Hinge — bay 1', [40, 70, 60], [21, 231, 480]],
    ['Hinge — bay 1', [40, 70, 60], [21, 579, 480]],
    ['Handle — bay 1', [14, 14, 150], [558, 360, 582]],
    ['Benchtop', [660, 590, 20], [-30, 720, 0]],
  ])
  expect(parts.map(({ id }) => id)).toEqual(parts.map((_, index) => `p${index + 1}`))
  expect(bounding).toEqual({ w: 600, d: 560, h: 740 })
  expect(parts[3]?.note).toBe('Notch 50 × 150 at the front foot — the kick rail lands on the notch face.')
  expect(parts[9]).toMatchObject({ material: 'laminate-timber', step: 5, group: 'fronts', role: 'door', hinge: 'left', facing: 'front', origin: { section: 'bays', index: 0 } }) // biome-ignore format: a row
})

test('the same cabinet as the first version made it', () => {
  expect(partsOf({}, { version: 1 }).map(row)).toEqual([
    ['Kicker face', [568, 16, 100], [16, 0, 504]],
    ['Bottom panel', [568, 560, 16], [16, 100, 0]],
    ['Gable — left', [16, 560, 620], [0, 100, 0]],
    ['Gable — right', [16, 560, 620], [584, 100, 0]],
    ['Top panel', [568, 560, 16], [16, 704, 0]],
    ['Back panel', [568, 6, 588], [16, 116, 0]],
    ['Shelf — bay 1', [568, 534, 16], [16, 410, 6]],
    ['Door — bay 1', [566, 16, 618], [17, 101, 560]],
    ['Benchtop', [660, 590, 33], [-30, 720, 0]],
  ])
})

test('the floor runs through under a fridge', () => {
  const parts = partsOf({ w: 1864, bays: bays('door', 'fridge', 'door') })
  expect(rows(parts, /Kicker face|Bottom|Shelf/)).toEqual([
    ['Kicker face — segment 1', [616, 16, 150], [16, 0, 494]],
    ['Kicker face — segment 2', [616, 16, 150], [1232, 0, 494]],
    ['Bottom panel — segment 1', [616, 560, 16], [16, 150, 0]],
    ['Bottom panel — segment 2', [616, 560, 16], [1232, 150, 0]],
    ['Shelf — bay 1', [598, 524, 16], [17, 435, 16]],
    ['Shelf — bay 3', [598, 524, 16], [1249, 435, 16]],
  ])
})

test('no sliver of a bottom is left over beside the last bay', () => {
  const parts = partsOf({ w: 1200, bays: bays('door', 'door', 'door', 'door', 'door', 'door', 'fridge') })
  expect(rows(parts, /Bottom/).map(([label]) => label)).toEqual(['Bottom panel'])
})

test('legs in pairs, between which the gables stop', () => {
  const parts = partsOf({ w: 1232, plinth: 'legs' })
  expect(rows(parts, /leg/).map(([, , pos]) => pos)).toEqual([[32, 0, 60], [32, 0, 450], [592, 0, 60], [592, 0, 450], [1152, 0, 60], [1152, 0, 450]]) // biome-ignore format: a row
  expect(rows(parts, /Kicker|Gable — left/).map(([label]) => label)).toEqual(['Kicker face (clip-on)', 'Gable — left'])
  expect(parts.find(({ label }) => label === 'Gable — left')).toMatchObject({ h: 570, pos: [0, 150, 0] })
  expect(partsOf({ plinth: 'sealed' })[0]).toMatchObject({
    label: 'Sealed plinth (coved)',
    d: 560,
    role: 'sealed-plinth',
  })
})

test('a back that is set forward leaves a void, in which a wall unit hangs', () => {
  const parts = partsOf({ w: 1200, d: 600, bays: 2, back_setback: 50, mounting: 'wall' })
  expect(rows(parts, /Divider|Back|Hanging/)).toEqual([
    ['Divider 1', [16, 534, 688], [592, 16, 66]],
    ['Back panel', [1168, 16, 688], [16, 16, 50]],
    ['Hanging rail — bay 1', [576, 16, 100], [16, 604, 0]],
    ['Hanging rail — bay 2', [576, 16, 100], [608, 604, 0]],
  ])
  expect(rows(partsOf({ d: 300, back_setback: 200 }), /Back panel/)[0]?.[2]).toEqual([16, 166, 134])
  expect(rows(partsOf({ mounting: 'wall' }), /Hanging/)).toEqual([['Hanging rail', [568, 16, 100], [16, 604, 16]]])
})

test('a bay for trays has them one above the other, and its shelves too', () => {
  const shelvesOf = (bay: RunBay) => partsOf({ h: 2100, bays: [bay] }).filter(({ group }) => group === 'shelves')
  const trays = [466, 766, 1066, 1366, 1666, 1966].map((y) => [y, 'tray-shelf'])
  expect(shelvesOf({ front: 'tray' }).map(({ pos, role }) => [pos[1], role])).toEqual([...trays, [1125, undefined]])
  expect(shelvesOf({ front: 'tray', shelves: 0 })).toHaveLength(6)
})

test('sections have a rail between them, their own shelves, and drawers numbered from the top', () => {
  const sections: RunBay['sections'] = [{ front: 'drawers', drawers: 2 }, { front: 'door' }, { front: 'drawers' }]
  const parts = partsOf({ h: 2106, bays: [{ sections, name: 'Pantry' }] })
  const inBay = parts.filter(({ purpose }) => purpose === 'Pantry')
  expect(rows(inBay, /^Rail|^Shelf|^Door|^Drawer \d —/)).toEqual([
    ['Rail 1 — bay 1', [568, 544, 16], [16, 794, 16]],
    ['Rail 2 — bay 1', [568, 544, 16], [16, 1446, 16]],
    ['Shelf — bay 1', [566, 524, 16], [17, 1128, 16]],
    ['Drawer 2 — bay 1', [596, 16, 150], [2, 651, 560]],
    ['Drawer 3 — bay 1', [596, 16, 498], [2, 151, 560]],
    ['Door — bay 1', [596, 16, 650], [2, 803, 560]],
    ['Drawer 1 — bay 1', [596, 16, 650], [2, 1455, 560]],
  ])
  const two = partsOf({ bays: [{ sections: [{ front: 'drawers' }, { front: 'door' }] }] })
  expect(rows(two, /^Rail/)).toEqual([['Rail 1 — bay 1', [568, 544, 16], [16, 427, 16]]])
})

test('drawers with boxes of the chosen system, and as the shop made them before', () => {
  const drawers = { bays: bays('drawers') }
  const parts = partsOf(drawers)
  expect(rows(parts, /^Drawer \d —/)).toEqual([
    ['Drawer 1 — bay 1', [596, 16, 150], [2, 569, 560]],
    ['Drawer 2 — bay 1', [596, 16, 207], [2, 360, 560]],
    ['Drawer 3 — bay 1', [596, 16, 207], [2, 151, 560]],
  ])
  expect(rows(parts, /3 box/)).toEqual([
    ['Drawer 3 box side L — bay 1', [13, 476, 115], [40.5, 166, 81]],
    ['Drawer 3 box side R — bay 1', [13, 476, 115], [546.5, 166, 81]],
    ['Drawer 3 box bottom — bay 1', [493, 476, 16], [53.5, 166, 81]],
    ['Drawer 3 box back — bay 1', [481, 15, 116], [59.5, 182, 81]],
  ])
  expect(rows(partsOf(drawers, { version: 4 }), /1 box/)).toEqual([
    ['Drawer 1 box side L — bay 1', [15, 504, 120], [30, 579, 53]],
    ['Drawer 1 box side R — bay 1', [15, 504, 120], [555, 579, 53]],
    ['Drawer 1 box bottom — bay 1', [510, 504, 16], [45, 579, 53]],
    ['Drawer 1 box back — bay 1', [510, 15, 104], [45, 595, 53]],
  ])
})

test.each<[string, RunBay, expected: unknown[]]>([
  [
    'two doors',
    { front: 'double-door' },
    [
      ['Door L — bay 1', [449, 16, 568], [2, 151, 560]],
      ['Door R — bay 1', [449, 16, 568], [453, 151, 560]],
    ],
  ],
  [
    'sliding',
    { front: 'door', door_mode: 'sliding' },
    [
      ['Sliding door 1 — bay 1', [475, 16, 568], [2, 151, 560]],
      ['Sliding door 2 — bay 1', [475, 16, 568], [427, 151, 576]],
    ],
  ],
  [
    'lift-up',
    { front: 'double-door', door_mode: 'lift-up' },
    [['Lift-up front — bay 1', [900, 16, 568], [2, 151, 560]]],
  ],
  ['false', { front: 'false' }, [['False front — bay 1', [900, 16, 568], [2, 151, 560]]]],
  ['open', { front: 'bin' }, []],
  [
    'a blind corner',
    { front: 'blind-corner', corner: { blind_side: 'right', fitting: 'carousel' } },
    [
      ['Blind panel — bay 1', [448, 16, 568], [454, 151, 560]],
      ['Door — bay 1', [450, 16, 568], [2, 151, 560]],
    ],
  ],
])('fronts: %s', (_, bay, expected) => {
  const fronts = partsOf({ w: 904, bays: [bay] }).filter(({ group }) => group === 'fronts')
  expect(fronts.map(row)).toEqual(expected)
})

test('the door of a blind corner hangs on the blind side, and its panel says what is behind', () => {
  const corner = { blind_side: 'right', fitting: 'carousel' } as const
  const parts = partsOf({ w: 904, bays: [{ front: 'blind-corner', corner }] })
  expect(parts.find(({ role }) => role === 'door')?.hinge).toBe('right')
  expect(parts.find(({ role }) => role === 'false-front')?.note).toBe('Blind corner — the return run needs a ≥ 75 filler so its fronts clear this door; Half-moon carousel behind the door') // biome-ignore format: a row
})

test('two fronts meet over their divider', () => {
  expect(rows(partsOf({ w: 1200, bays: 2 }), /^Door/)).toEqual([
    ['Door — bay 1', [597, 16, 568], [2, 151, 560]],
    ['Door — bay 2', [597, 16, 568], [601, 151, 560]],
  ])
})

test.each([
  ['bar', [['Handle — bay 1', [14, 14, 150], [531, 509, 582]]]],
  ['knob', [['Handle — bay 1', [30, 25, 30], [523, 644, 576]]]],
  ['push', [['Push latch — bay 1', [30, 60, 20], [547.5, 658.75, 498]]]],
  ['finger-pull', []],
])('a handle that somebody chose: %s', (handle, expected) => {
  const parts = partsOf({ fronts: { handle } })
  expect(rows(parts, /^Handle|^Push/)).toEqual(expected)
  expect(parts.find(({ role }) => role === 'door')?.front?.handle).toBe(handle)
})

test('a front that is pushed to open has wider gaps', () => {
  expect(rows(partsOf({ bays: [{ front: 'door', fronts: { handle: 'push' } }] }), /^Door/)).toEqual([
    ['Door — bay 1', [595, 16, 567.5], [2.5, 151.25, 560]],
  ])
})

test('benchtop, apron, upstand and a raised tier', () => {
  const cutouts = [{ kind: 'sink', x: 300, w: 400, d: 400 } as const]
  const parts = partsOf({
    bays: bays('bin'),
    benchtop: { edge_profile: 'mitred-apron', upstand: {}, cutouts },
    hob: { h: 900, d: 300 },
  })
  const top = parts.filter(({ step }) => step === 6)
  expect(top.map(row)).toEqual([
    ['Benchtop', [660, 590, 20], [-30, 720, 0]],
    ['Benchtop apron', [660, 20, 40], [-30, 680, 570]],
    ['Upstand', [660, 20, 100], [-30, 740, 0]],
    ['Hob top', [640, 300, 33], [-20, 867, 0]],
    ['Hob gable — left', [16, 280, 127], [0, 740, 20]],
    ['Hob gable — right', [16, 280, 127], [584, 740, 20]],
    ['Hob face', [600, 18, 160], [0, 740, 300]],
  ])
  expect(top[0]).toMatchObject({
    shape: 'profile',
    axis: 'y',
    outline: [
      [0, 0],
      [660, 0],
      [660, 590],
      [0, 590],
    ],
    holes: [
      [
        [130, 115],
        [530, 115],
        [530, 515],
        [130, 515],
      ],
    ],
    note: 'Bin chute over bay 1 — 140mm round chute (235mm for a 250-dia benchtop bin); Sink cut-out 400 × 400, centre 300 from the left carcass edge, 75 from the front edge',
  })
})

test('end panels and fillers widen the run', () => {
  const { bounding, parts } = run({ scribe: { left: 20, right: 0.5 }, end_panels: { left: true, right: { to_floor: false, t: 18 } } }) // biome-ignore format: a row
  expect(rows(parts, /End|Scribe|Benchtop/)).toEqual([
    ['Benchtop', [694, 590, 20], [-46, 720, 0]],
    ['End panel — left', [16, 576, 720], [-16, 0, 0]],
    ['End panel — right', [18, 576, 570], [600, 150, 0]],
    ['Scribe filler — left', [20, 16, 720], [-36, 0, 560]],
    ['Scribe filler — right', [1, 16, 720], [618, 0, 560]],
  ])
  expect(bounding.w).toBe(655)
})

test('extra parts find bays and boards, and there are only so many', () => {
  const post = { label: 'Post', w: 50, d: 50, h: 300 }
  const parts = partsOf(
    {},
    {
      extra_parts: [
        { ...post, pos: { ref: 'bay:1', x: 'center' } },
        { ...post, label: '', pos: { ref: 'part:post', y: 'above' }, repeat: { count: 2, step: [100, 0, 0] } },
        { ...post, pos: { ref: 'part:(none' } },
        { ...post, label: 'More', pos: [0, 0, 0], repeat: { count: 100, step: [0, 0, 0] } },
        { ...post, label: 'More', pos: [0, 0, 0], repeat: { count: 100, step: [0, 0, 0] } },
      ],
    },
  )
  const extras = parts.filter(({ origin }) => origin?.section === 'extras')
  expect(extras.slice(0, 4).map(row)).toEqual([
    ['Post', [50, 50, 300], [275, 166, 16]],
    ['Component 1', [50, 50, 300], [275, 466, 16]],
    ['Component 2', [50, 50, 300], [375, 466, 16]],
    ['Post', [50, 50, 300], [0, 0, 0]],
  ])
  expect(extras[0]).toMatchObject({ id: 'p15', material: 'metal', step: 7, group: 'special' })
  expect(extras[3]?.unresolvedRef).toBe('part:(none')
  expect(extras).toHaveLength(150)
})

test('a kick that leaves no room for the carcass leaves out its boards, and the others keep their numbers', () => {
  const parts = partsOf({ h: 320, kicker_h: 300 })
  expect(parts.every(({ w, d, h }) => Math.min(w, d, h) > 0)).toBe(true)
  expect(labels(parts)).not.toContain('Back panel')
  expect(parts.find(({ label }) => label === 'Shelf — bay 1')?.id).toBe('p9')
})

test.each<[string, Partial<CabinetRunParams>, repeats?: number[]]>([
  ['plain', {}],
  ['a kick without a carcass', { h: 320, kicker_h: 300 }],
  ['drawers in sections', { h: 2400, bays: [{ sections: [{ front: 'drawers', drawers: 6 }, { front: 'door' }] }] }],
  ['a seat', { h: 375, seat: { access: 'lift-lid', back: {}, divisions: 'each-bay' }, bays: 3 }],
  ['all around it', { hob: { h: 1100, d: 300 }, scribe: { left: 20 }, end_panels: { right: true }, plinth: 'legs' }],
  ['extra parts', { w: 2400, bays: 4 }, [1, 7, 100, 100]],
])('its parts are counted as they are made: %s', (_, params, repeats = []) => {
  const nowhere: BuildPart['pos'] = [0, 0, 0]
  const extra_parts = repeats.map((count) => ({
    label: 'Post',
    w: 50,
    d: 50,
    h: 300,
    pos: nowhere,
    repeat: { count, step: nowhere },
  }))
  const model: CabinetRunModel = { kind: 'cabinet_run', version: 9, params: { w: 600, d: 560, h: 720, ...params }, extra_parts } // biome-ignore format: a row
  expect(countRunParts(model)).toBe(expandCabinetRun(model).parts.length)
})

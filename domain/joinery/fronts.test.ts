import { describe, expect, test } from 'vitest'
import { describeFrontOps, frontComponents, frontOps } from '@/domain/joinery/front-cutting'
import { frontRelief, frontStrokes } from '@/domain/joinery/front-drawing'
import { styledFrontOrder } from '@/domain/joinery/front-order'
import {
  type FrontSettings,
  frontGap,
  frontStyleWarnings,
  handleSpot,
  type LeafPlacement,
  type ResolvedFront,
  resolveFronts,
} from '@/domain/joinery/fronts'

const front = (settings: FrontSettings) => resolveFronts(settings)

describe('settings', () => {
  test('a front without settings is a slab with a bar', () => {
    expect(resolveFronts()).toEqual({
      style: 'slab',
      handle: 'bar',
      handleLength: 150,
      frameW: 63,
      pocketDepth: 6,
      groovePitch: 100,
      grooveDepth: 3,
      grooveDir: 'vertical',
      panelT: 6,
      glass: 'clear',
    })
  })

  test.each<[string, FrontSettings, Partial<ResolvedFront>]>([
    ['a finger-pull front opens by its edge', { style: 'finger-pull' }, { handle: 'finger-pull' }],
    ['an aluminium frame is narrow', { style: 'glass-alu' }, { frameW: 20 }],
    ['but not narrower than asked for', { style: 'glass-alu', frame_w: 10 }, { frameW: 45 }],
    ['flutes stand close', { style: 'fluted' }, { groovePitch: 25, grooveDepth: 4 }],
    ['unknown words', { style: 'constructor', handle: '__proto__' }, { style: 'slab', handle: 'bar' }],
    ['an emptied number is the least', { handle_length: null, pocket_depth: '' }, { handleLength: 64, pocketDepth: 2 }],
    ['a number as a text, and none', { frame_w: '80', panel_t: 'thick' }, { frameW: 80, panelT: 6 }],
  ])('%s', (_, settings, resolved) => {
    expect(front(settings)).toMatchObject(resolved)
  })

  test("a bay's settings win over its run's", () => {
    expect(resolveFronts({ style: 'shaker', frame_w: 70 }, { style: 'slab' })).toMatchObject({
      style: 'slab',
      frameW: 70,
    })
  })

  test('a front that is pushed open has room to move', () => {
    expect([frontGap(front({ handle: 'push' })), frontGap(front({ handle: 'push' }), 3), frontGap(null)]).toEqual([
      2.5, 3, 2,
    ])
  })
})

describe('handles', () => {
  const door: LeafPlacement = { w: 600, h: 720, hinge: 'left' }

  test.each<[string, LeafPlacement, ReturnType<typeof handleSpot>]>([
    ['under a bench', door, { x: 540, y: 585, vertical: true }],
    ['hinged on the right', { ...door, hinge: 'right' }, { x: 60, y: 585, vertical: true }],
    ['on a wall unit', { ...door, mount: 'wall' }, { x: 540, y: 135, vertical: true }],
    ['on a tall unit', { ...door, h: 2100, mount: 'tall', floorY: 150 }, { x: 540, y: 850, vertical: true }],
    ['on a short door of a tall unit', { ...door, h: 240, mount: 'tall' }, { x: 540, y: 105, vertical: true }],
    ['on a low drawer', { w: 600, h: 100, role: 'drawer-front' }, { x: 300, y: 50, vertical: false }],
    ['on a lift-up front', { w: 600, h: 400, role: 'lift-front' }, { x: 300, y: 40, vertical: false }],
  ])('%s', (_, leaf, spot) => {
    expect(handleSpot(front({}), leaf)).toEqual(spot)
  })

  test('a knob has no length, a rail no place', () => {
    expect(handleSpot(front({ handle: 'knob' }), door)?.y).toBe(660)
    expect(handleSpot(front({ handle: 'j-profile' }), door)).toBeNull()
  })
})

describe('cutting', () => {
  const shaker5 = front({ style: 'shaker-5pc' })

  test('a 5-piece front is two stiles, two rails and a panel that sits in their grooves', () => {
    expect(frontComponents(shaker5, 600, 720, 18)).toEqual([
      { suffix: 'stile', l: 720, w: 63, t: 18, qty: 2, kind: 'board' },
      { suffix: 'rail', l: 494, w: 63, t: 18, qty: 2, kind: 'board' },
      { suffix: 'panel', l: expect.closeTo(610.8), w: expect.closeTo(490.8), t: 6, qty: 1, kind: 'panel' },
    ])
  })

  test('a routed pocket leaves 6 of the board, and its border a third of a low front', () => {
    const ops = frontOps(front({ style: 'shaker', pocket_depth: 12 }), 300, 100, 10)
    expect(ops[0]).toEqual({ kind: 'pocket', x: 33, y: 33, w: 234, h: 34, depth: 4, cornerR: 3, tool: 'flat' })
  })

  test('grooves stand in the middle of the front, in the cut, the drawing and the body alike', () => {
    const grooved = front({ style: 'v-groove' })
    const ops = frontOps(grooved, 600, 720, 18)
    expect(ops.map((op) => op.kind === 'groove' && [op.x1, op.y1, op.x2, op.y2])).toEqual(
      frontStrokes(grooved, 600, 720),
    )
    expect(frontStrokes(grooved, 600, 720).map(([x]) => x)).toEqual([100, 200, 300, 400, 500])
    expect(frontRelief(grooved, 600, 720, 18)[0]).toEqual({ x: 97, y: 0, w: 6, h: 720, z: -3, d: 0.6, kind: 'groove' })
    expect(describeFrontOps(grooved, ops)).toBe('5 V-grooves @ 100 × 3 deep (vertical)')
  })

  test('flutes can lie', () => {
    const [flute] = frontOps(front({ style: 'fluted', groove_dir: 'horizontal' }), 600, 50, 18)
    expect(flute).toMatchObject({ x1: 0, y1: 25, x2: 600, y2: 25, width: 10, tool: 'ball' })
  })

  test('a front that is too narrow for a groove is a slab, and says so', () => {
    const grooved = front({ style: 'v-groove' })
    expect(frontOps(grooved, 140, 720, 18)).toEqual([])
    expect(describeFrontOps(grooved, [])).toBeNull()
    expect(frontStyleWarnings(grooved, 140, 720, 'Door')).toEqual([
      'Door: narrower than one groove pitch (100) — it will read as a slab.',
    ])
    expect(frontStyleWarnings(grooved, 150, 720, 'Door')).toEqual([])
  })

  test.each<[FrontSettings, string | null]>([
    [{ style: 'shaker' }, 'routed shaker pocket 63 border × 6 deep'],
    [{ style: 'shaker-5pc' }, '5-piece frame: 63 stiles/rails, 10 tenons, 6.4 panel groove'],
    [{ style: 'glass-timber' }, 'timber frame rebated 10 for glass'],
    [{ style: 'finger-pull', handle: 'knob' }, '45° finger-pull 20 on the top edge'],
    [{ handle: 'finger-pull' }, '45° finger-pull 20 on the top edge'],
    [{ style: 'slab' }, null],
  ])('%j reads "%s"', (settings, text) => {
    expect(describeFrontOps(front(settings), frontOps(front(settings), 600, 720, 18))).toBe(text)
  })
})

test('glass in a timber frame is drawn with its stiles and its mark, and lies in the middle of the board', () => {
  const glazed = front({ style: 'glass-timber' })
  const strokes = frontStrokes(glazed, 600, 800)
  expect(strokes).toHaveLength(4 + 4 + 2)
  expect(strokes.at(-1)).toEqual([262.5, 400, 300, 362.5])
  expect(frontRelief(glazed, 600, 800, 18)).toEqual([{ x: 63, y: 63, w: 474, h: 674, z: -9, d: 4, kind: 'glass' }])
})

test('what is bought for the fronts of two units', () => {
  const sized = (settings: FrontSettings, w = 600, h = 720) => ({ front: front(settings), w, h })
  const items = [
    sized({ handle: 'j-profile' }),
    sized({ handle: 'knob' }),
    sized({ handle: 'j-profile' }, 450),
    sized({ style: 'glass-timber', handle: 'none', glass: 'frosted' }),
    sized({ style: 'glass-alu' }, 596.5, 716),
  ]
  expect(styledFrontOrder(items, 2.4)).toEqual({
    handlesCovered: 10,
    lines: [
      { description: 'J-profile aluminium handle rail', qty: 2.1, unit: 'm' },
      { description: 'Knob', qty: 2, unit: 'ea' },
      { description: 'Glass panel 4mm frosted 611×491 + glazing bead', qty: 2, unit: 'ea' },
      { description: 'Bar handle 150mm', qty: 2, unit: 'ea' },
      { description: 'Aluminium-frame glass door 597×716 (clear) — made to size', qty: 2, unit: 'ea' },
    ],
  })
  expect(styledFrontOrder(items.slice(0, 3), 0).lines[0]?.qty).toBe(1.05)
})

test('what a style cannot do', () => {
  expect(frontStyleWarnings(front({ style: 'shaker', handle: 'channel' }), 600, 140.4, 'Drawer 1')).toEqual([
    'Drawer 1: 600×140 is too small for a 63 shaker frame — the centre panel would be under 60 mm. Use a slab front here, or a narrower frame.',
    'Drawer 1: a channel (handle-less) front needs channel rails in the carcass — order the rails and allow the cut-outs; they are not drawn yet.',
  ])
  expect(frontStyleWarnings(front({ style: 'glass-alu' }), 600, 2500, 'Door')).toEqual([
    'Door: aluminium glass frames are made to about 2400 high — 2500 needs a split or a timber frame.',
  ])
})

import { expect, test } from 'vitest'
import { drawPrefab } from '@/domain/joinery/draw-prefab'
import { prefabSketch } from '@/domain/joinery/prefab-sketch'
import { PREFABS, prefabDefaultSize } from '@/domain/joinery/prefabs'

const size = (w: number, h: number, d: number) => ({ w, h, d })
const labels = (...drawn: Parameters<typeof drawPrefab>) => drawPrefab(...drawn).map(({ label }) => label)

test('the usual fridge, part by part', () => {
  const parts = drawPrefab(' Fridge', size(900, 1780, 700))
  expect(parts.map(({ label, at, size: extent }) => [label, ...at, ...extent])).toEqual([
    ['Cabinet', 0, 0, 0, 900, 1780, 630],
    ['Kick grille', 15, 0, 630, 870, 66, 18],
    ['Freezer drawer', 0, 70, 630, 900, 543.2, 30],
    ['Door left', 0, 617.2, 630, 448, 1162.8, 30],
    ['Door right', 452, 617.2, 630, 448, 1162.8, 30],
    ['Handle left stand-off', 402, 697, 660, 12, 12, 26],
    ['Handle left stand-off', 402, 1125, 660, 12, 12, 26],
    ['Handle left', 401, 687, 686, 14, 460, 14],
    ['Handle right stand-off', 486, 697, 660, 12, 12, 26],
    ['Handle right stand-off', 486, 1125, 660, 12, 12, 26],
    ['Handle right', 485, 687, 686, 14, 460, 14],
    ['Drawer handle stand-off', 190, 547.2, 660, 12, 12, 26],
    ['Drawer handle stand-off', 698, 547.2, 660, 12, 12, 26],
    ['Drawer handle', 180, 546.2, 686, 540, 14, 14],
  ])
  expect(parts[0]).toEqual({
    label: 'Cabinet',
    kind: 'round',
    at: [0, 0, 0],
    size: [900, 1780, 630],
    mat: 'stainless',
    r: 6,
  })
})

test.each([
  ['a low single door has a bar across', 500, 1099, 'single', 'x'],
  ['a high one an upright handle', 500, 1100, 'single', 'y'],
])('%s', (_, w, h, style, axis) => {
  expect(drawPrefab('fridge', size(w, h, 560), { style }).at(-1)).toMatchObject({ label: 'Handle', axis })
})

test.each([
  [1200, 1],
  [1500, 2],
  [2100, 2],
  [3600, 5],
])('a sofa of %d has %d seat cushions', (w, cushions) => {
  const drawn = labels('sofa', size(w, 820, 920))
  expect(drawn.filter((label) => label.startsWith('Seat cushion'))).toHaveLength(cushions)
  expect(drawn.filter((label) => label.startsWith('Back cushion'))).toHaveLength(cushions)
})

test('cushions and pillows stand side by side', () => {
  const at = (key: string, drawn: ReturnType<typeof size>, label: string) =>
    drawPrefab(key, drawn).find((part) => part.label === label)
  expect(at('sofa', size(2100, 820, 920), 'Back cushion 2')).toMatchObject({
    at: [1054, 434.6, 202.4],
    size: [872, 331.4, 156.4],
  })
  expect(at('bed', size(1600, 1050, 2130), 'Pillow 2')).toMatchObject({ at: [830, 609, 103.9], size: [750, 130, 426] })
})

test('what a size or an option adds and takes away', () => {
  const count = (label: string, ...drawn: Parameters<typeof drawPrefab>) =>
    labels(...drawn).filter((name) => name.startsWith(label)).length
  expect([449, 450, 749, 750].map((w) => count('Cooking zone', 'cooktop', size(w, 50, 520)))).toEqual([2, 4, 4, 5])
  expect([1200, 1201].map((w) => count('Pillow', 'bed', size(w, 1050, 2130)))).toEqual([1, 2])
  expect(count('Leg', 'bed', size(1600, 1050, 2130))).toBe(2)
  expect(count('Throw', 'bed', size(1600, 1050, 2130), { throw: 'none' })).toBe(0)
  expect([319, 320].map((h) => count('Shelf', 'coffee-table', size(1100, h, 600)))).toEqual([0, 1])
  expect([1499, 1500].map((h) => count('Water', 'fridge', size(910, h, 720), { style: 'side-by-side' }))).toEqual([
    0, 1,
  ])
  expect(labels('dishwasher', size(600, 820, 570), { style: 'integrated' })).toEqual(['Body', 'Kick plate', 'Door'])
})

test('a finish is a material by its key or in words, or else the usual one', () => {
  const top = (finish?: string) => drawPrefab('desk', size(1500, 740, 700), {}, finish)[0]?.mat
  expect(['2pac-navy', 'Walnut', 'constructor', undefined].map(top)).toEqual([
    '2pac-navy',
    'woodmatt-walnut',
    'woodmatt-oak',
    'woodmatt-oak',
  ])
  const plate = drawPrefab('cooktop', size(900, 60, 520), { type: 'gas' }, 'appliance-white')[1]
  expect(plate).toMatchObject({ label: 'Top plate', mat: 'stainless' })
})

test('every item is drawn in its usual size, and what is left of it in none', () => {
  for (const item of PREFABS) {
    expect(drawPrefab(item.key, prefabDefaultSize(item)).length).toBeGreaterThan(1)
    const tiny = drawPrefab(item.key, size(0, 0, 0))
    expect(tiny.flatMap((part) => part.size).every((extent) => extent > 0)).toBe(true)
  }
  expect(drawPrefab('constructor', size(1, 1, 1))).toEqual([])
  expect(drawPrefab('sofa', size(1e12, 820, 920))).toEqual([])
})

test('a television as a sketch', () => {
  const sketch = prefabSketch('tv', size(1000, 500, 60))
  expect(sketch?.viewBox).toEqual([-92.3, -541.2, 999.5, 1111.9])
  expect(sketch?.polys.slice(-3)).toEqual([
    {
      points: [
        [0, -500],
        [866, 0],
        [814.9, 29.5],
        [-51.1, -470.5],
      ],
      fill: '#373a3f',
    },
    {
      points: [
        [-51.1, 29.5],
        [814.9, 529.5],
        [814.9, 29.5],
        [-51.1, -470.5],
      ],
      fill: '#33363a',
    },
    {
      points: [
        [866, 500],
        [814.9, 529.5],
        [814.9, 29.5],
        [866, 0],
      ],
      fill: '#2a2c30',
    },
  ])
})

test('a flat hood is as light as a top, a steep one as a front', () => {
  const brassFronts = (h: number) =>
    prefabSketch('rangehood', { h }, null, 'brass')?.polys.filter(({ fill }) => fill === '#b8965a').length
  expect([brassFronts(900), brassFronts(1000)]).toEqual([2, 3])
})

test('one looks through glass, and sees the usual size where none is given', () => {
  expect(prefabSketch('dryer')?.polys.some(({ opacity }) => opacity === 0.35)).toBe(true)
  expect(prefabSketch('dryer', { w: 'wide', h: -1 })).toEqual(prefabSketch('dryer'))
  expect(prefabSketch('wall oven')).toBeNull()
})

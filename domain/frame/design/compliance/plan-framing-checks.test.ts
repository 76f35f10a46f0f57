import { describe, expect, test } from 'vitest'
import { livableHousing } from '@/domain/frame/design/compliance/livable-housing'
import { planFramingChecks, wallRuns } from '@/domain/frame/design/compliance/plan-framing-checks'
import { empty } from '@/domain/frame/design/result/empty-design'
import type { FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import type { HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import { resolveSiteWind } from '@/domain/frame/wind/resolve-site-wind'
import type { FloorPlan, PlanRoom } from '@/domain/plans/plan-record'

type Opening = [x: number, w: number, sill?: number]

/** From `origin` along `dir`. */
const panel = (
  wallId: string,
  origin: PlanPoint,
  dir: PlanPoint,
  length: number,
  openings: Opening[] = [],
  more: Partial<FramePanel> = {},
): FramePanel =>
  ({
    wallId,
    label: wallId,
    origin,
    dir,
    length,
    external: true,
    level: 0,
    kg: 50,
    params: { openings: openings.map(([x, w, sill = 0]) => ({ x, w, sill, h: 1200 })) },
    ...more,
  }) as FramePanel

const designOf = (panels: FramePanel[], more: Partial<HouseFrameDesign> = {}): HouseFrameDesign => ({
  ...empty({ material: 'timber' }, resolveSiteWind(null, null), []),
  panels,
  levels: [{ index: 0, name: 'Ground', baseY: 0, plateLevel: 2700, floorDepth: 0 }],
  ...more,
})

describe('lines of external wall', () => {
  const second = (gap: number) => wallRuns([panel('A', [0, 0], [1, 0], 3000), panel('B', [3000 + gap, 0], [1, 0], 2000)]) // biome-ignore format: a row

  test('a gap of 300 joins, one of 301 parts', () => {
    expect(second(300).map(({ wallId, length }) => [wallId, length])).toEqual([['A+B', 5300]])
    expect(second(301).map(({ wallId }) => wallId)).toEqual(['A', 'B'])
  })

  test('a wall drawn backwards keeps its openings where they stand', () => {
    const [run] = wallRuns([
      panel('A', [3000, 0], [-1, 0], 3000, [[200, 800]]),
      panel('B', [3000, 0], [1, 0], 2000, [[500, 600, 900]]),
    ])
    expect(run).toEqual({
      key: '0/A',
      level: 0,
      wallId: 'A+B',
      length: 5000,
      openings: [
        { x: 2000, w: 800, sill: 0, kind: 'door' },
        { x: 3500, w: 600, sill: 900, kind: 'window' },
      ],
    })
  })
})

test.each<[string, number, Opening[], string[]]>([
  ['a window 600 from the corner', 6000, [[600, 900, 900]], ['corner-bracing', 'corner-window']],
  ['a window 900 from it', 6000, [[900, 900, 900]], []],
  ['a door in a short wall', 2000, [[900, 300]], ['corner-bracing', 'wide-opening']],
  ['250 between openings', 6000, [[1000, 900], [2150, 900]], ['narrow-pier']], // biome-ignore format: a row
  ['openings that touch', 6000, [[1000, 900], [1900, 900]], ['narrow-pier']], // biome-ignore format: a row
  ['openings one over the other', 6000, [[1000, 900], [1000, 900, 2200]], []], // biome-ignore format: a row
])('openings: %s', (_, length, openings, codes) => {
  const checks = planFramingChecks(designOf([panel('A', [0, 0], [0, 1], length, openings)]), [])
  expect(checks.map(({ code }) => code)).toEqual(codes)
})

test.each<[string, Partial<PlanRoom>, ceilingH: number, string[]]>([
  ['a low bedroom', { name: 'Bed 1', ceilingH: 2350 }, 2400, ['Bed 1: ceiling 2350 is below the 2400 NCC minimum for a habitable room.']], // biome-ignore format: a row
  ['its ensuite may be as low', { name: 'Bed 1 Ensuite', ceilingH: 2350 }, 2400, []],
  ['a room of no known kind', { name: 'Vault', ceilingH: 1900 }, 2745, []],
  ['a ceiling beside the sheets', { name: 'Hall' }, 2760, ['Ground: a 2760 ceiling cuts every plasterboard sheet — 2400 / 2440 / 2550 / 2590 / 2700 / 2745 / 3000 use the stock sheet heights.']], // biome-ignore format: a row
])('ceilings: %s', (_, room, ceilingH, messages) => {
  const plan = { level: { name: 'Ground', ffl: 0, ceilingH }, rooms: [{ id: 'r1', ...room }] } as FloorPlan
  expect(planFramingChecks(designOf([]), [plan]).map(({ message }) => message)).toEqual(messages)
})

test('heavy panels, and upper bracing walls on nothing', () => {
  const heavy = [120, 140, 100].map((kg, index) => panel(`P${index}`, [0, index * 3000], [1, 0], 3000, [], { kg }))
  const element = { level: 1, wallId: 'w5' } as HouseFrameDesign['bracing']['elements'][number]
  const check = { id: 'support:1:w5', application: 'support', status: 'fail' } as HouseFrameDesign['checks'][number]
  const design = designOf(heavy, { checks: [check], bracing: { elements: [element], directions: [], warnings: [] } })
  expect(planFramingChecks(design, []).map(({ code, message }) => [code, message.slice(0, 45)])).toEqual([
    ['upper-bracing-unsupported', 'L1 wall w5 is a bracing wall but does not sta'],
    ['panel-weight', '2 panels over 100 kg (heaviest P1 140 kg) — p'],
  ])
})

test('livable housing, where a state has adopted it', () => {
  const rooms = ['Bathroom', 'WC', 'Main ENSUITE', 'Study'].map((name) => ({ name }))
  const plan = { rooms } as FloorPlan
  expect(livableHousing([plan], undefined, 'timber')).toBeNull()
  expect(livableHousing([plan], 'AU-QLD', 'steel')).toMatchObject({ applies: true, rooms: ['Bathroom', 'WC', 'Main ENSUITE'] }) // biome-ignore format: a row
  expect(livableHousing([plan], 'AU-NSW', 'steel')?.note).toBe('AU-NSW has not adopted the Livable Housing Design Standard.') // biome-ignore format: a row
})

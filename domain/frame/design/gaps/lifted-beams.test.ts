import { expect, test } from 'vitest'
import { liftedBeams } from '@/domain/frame/design/gaps/lifted-beams'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { DEFAULT_LOADS } from '@/domain/frame/records/design-loads'

// 190×45 of MGP10 carries 0.8 × f'b × Z, about 3.5 kNm, in a gust. Over 2 m, 3 kPa on 4 m of roof make 6 kNm.
const lifted = (
  roof: number,
  more: { net?: number; walls?: number; floor?: number; girder?: number; section?: string } = {},
) => {
  const { net = 3, walls = 0, floor = 0, girder = 0, section = 'mgp10-190x45' } = more
  const uses = liftedBeams({
    spec: { material: 'timber' },
    loads: DEFAULT_LOADS,
    tieDown: { netUpliftKPa: net },
    // The wall's studs are strong, and so are its lintels.
    checks: [{ id: 'lintel:N:1', application: 'lintel', section: 'mgp10-90x45', span: 2000 }],
    panels: [{ label: 'N', wallId: 'w1', params: { openings: [{ x: 1100, w: 1955 }, { x: 3200, w: 600 }] }, parts: [{ role: 'lintel', label: 'Lintel — opening 1', material: section, pos: [1055, 2100, 0] }], height: 2440, origin: [0, 0], dir: [1, 0], length: 4000, depth: 90 }], // biome-ignore format: a row
    placements: [
      { mark: 'T1', origin: [1000, 0], dir: [0, 1], level: 0, bearing: { start: 'wall', end: 'wall' } },
      { mark: 'TG1', origin: [2100, 0], dir: [0, 1], level: 0, bearing: { start: 'wall' }, upliftKN: girder },
    ],
    trussTypes: [
      { mark: 'T1', span: 8000, tailL: 0, tailR: 0 },
      { mark: 'TG1', span: 8000, tailL: 0, tailR: 0, girder: {} },
    ],
    beams: [{ label: 'Roof beam', section, span: 2000, length: 4000, loadWidth: { roof, floor } }],
    rlw: new Map([['0/w1', roof]]),
    flw: new Map([['0/w1', floor]]),
    wallsAbove: new Map([['0/w1', walls]]),
  } as unknown as DesignPass)
  return uses.filter(({ use }) => use > 1).map(({ name }) => name)
}

test('lintels and beams that the wind on the roof would break', () => {
  expect(lifted(4000)).toEqual(['N opening 1', 'Roof beam'])
  expect(lifted(2000)).toEqual([])
  // In the middle of 2 m, 8 kN make 4 kNm.
  expect(lifted(2000, { girder: 8 })).toEqual(['N opening 1'])
  expect(lifted(4000, { net: 0 })).toEqual([])
  // What stands on them holds them down.
  expect(lifted(4000, { walls: 6 })).toEqual(['Roof beam'])
  expect(lifted(4000, { floor: 12_000 })).toEqual([])
  // Of 3.9 kNm that the channel carries with both flanges held, 2.9 are left where the lower one is free.
  expect(lifted(2300, { section: 'lgs-c150-115' })).toEqual(['N opening 1'])
})

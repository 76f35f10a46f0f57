import { expect, test } from 'vitest'
import type { DesignPass } from '@/domain/frame/design/design-pass'
import { liftedBeams } from '@/domain/frame/design/gaps/lifted-beams'
import { DEFAULT_LOADS } from '@/domain/frame/design-loads'

// 190×45 of MGP10 carries 0.8 × f'b × Z, about 3.5 kNm, in a gust. Over 2 m, 3 kPa on 4 m of roof make 6 kNm.
const lifted = (roof: number, more: { net?: number; walls?: number; floor?: number } = {}) => {
  const { net = 3, walls = 0, floor = 0 } = more
  return liftedBeams({
    ...{ spec: { material: 'timber' }, loads: DEFAULT_LOADS, tieDown: { netUpliftKPa: net } },
    checks: [{ id: 'lintel:N:1', application: 'lintel', section: 'mgp10-190x45', span: 2000 }],
    panels: [{ label: 'N', level: 0, wallId: 'w1', openingIds: ['o1', 'unchecked'] }],
    beams: [{ label: 'Roof beam', section: 'mgp10-190x45', span: 2000, length: 4000, loadWidth: { roof, floor } }],
    ...{ rlw: new Map([['0/w1', roof]]), flw: new Map([['0/w1', floor]]), wallsAbove: new Map([['0/w1', walls]]) },
  } as unknown as DesignPass)
}

test('lintels and beams that the wind on the roof would break', () => {
  expect(lifted(4000)).toEqual(['N opening 1', 'Roof beam'])
  expect(lifted(2000)).toEqual([])
  expect(lifted(4000, { net: 0 })).toEqual([])
  // What stands on them holds them down.
  expect(lifted(4000, { walls: 6 })).toEqual(['Roof beam'])
  expect(lifted(4000, { floor: 12_000 })).toEqual([])
})

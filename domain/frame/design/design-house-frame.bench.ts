import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import type { FrameSpec } from '@/domain/frame/records/house-frame-design'
import type { PlanOpening } from '@/domain/plans/plan-record'
import { bench } from '@/scripts/bench'
import { linePlan } from '@/tests/plans'

/** 15 × 10 m with eight rooms, a window or two in each outer wall and a door in each inner one. */
function storey(index: number) {
  const inner = [4000, 8000, 11500].flatMap((x, at) => [
    [`P${at}`, [x, 0, x, 5200]] as const,
    [`Q${at}`, [x, 5200, x, 10000]] as const,
  ])
  const opening = (wall: string, offset: number, isWindow: boolean): PlanOpening => ({
    id: `${wall}${offset}`,
    wall,
    offset,
    w: isWindow ? 1800 : 820,
    h: isWindow ? 1200 : 2100,
    sill: isWindow ? 900 : 0,
    kind: isWindow ? 'window' : 'door',
  })
  return linePlan(
    {
      N: [0, 0, 15000, 0],
      E: [15000, 0, 15000, 10000],
      S: [15000, 10000, 0, 10000],
      W: [0, 10000, 0, 0],
      M: [0, 5200, 15000, 5200],
      ...Object.fromEntries(inner),
    },
    {
      level: { name: '', ffl: 0, ceilingH: 2400, storey: index },
      openings: [
        ...['N', 'S'].flatMap((wall) => [1000, 5000, 9000, 12500].map((offset) => opening(wall, offset, true))),
        ...['E', 'W'].flatMap((wall) => [1500, 7000].map((offset) => opening(wall, offset, true))),
        ...inner.map(([wall]) => opening(wall, 1200, false)),
      ],
    },
  )
}

for (const material of ['timber', 'steel'] as const) {
  const spec: FrameSpec = { material, roof: { kind: 'hip-truss' }, site: { windClass: 'N3' } }
  bench(
    `design a house frame: two storeys, 300 m², ${material}`,
    () => [storey(0), storey(1)],
    (plans) => designHouseFrame(plans, spec),
  )
}

import { expect, it } from 'vitest'
import { placePost, resolveRail } from '@/domain/outdoor/stairs/stair-rails'
import type { StairBrief, StairRun } from '@/domain/outdoor/stairs/stair-record'

it.each<[StairBrief['handrail'], string, number]>([
  [undefined, '32NB x 3.2 CHS (42.5 OD)', 42.5],
  [{ type: 'chs', size: 48 }, '48 dia', 48],
  [{ type: 'chs', size: '48' }, '48 dia', 48],
  [{ size: 100 }, '100 dia', 80],
  [{ type: 'shs' }, '50x50x3 SHS', 50],
  [{ type: 'flat' }, '50x10 FL', 50],
  [{ type: 'brass' }, '32 dia brass', 32],
  [{ type: 'brass', size: 38 }, '38 dia brass', 38],
  [{ type: 'timber' }, '50 dia timber', 50],
  [{ size: 'rope 38' }, 'rope 38', 38],
  [{ size: 'rope' }, 'rope', 42],
])('a handrail of %j is %s', (handrail, size, dia) => {
  expect(resolveRail({ handrail })).toMatchObject({ size, dia })
})

it('makes one post where two are placed at the same corner', () => {
  const run = { terms: { materials: { steel: 'metal' } }, parts: [], posts: new Map(), postHeights: [] }
  const place = (x: number, y0: number, y1: number) =>
    placePost(run as unknown as StairRun, x, 0, 50, 50, y0, y1, 'Newel')
  expect([place(100.4, 200, 1000), place(99.8, 100, 900), place(160, 0, 500)]).toEqual([true, false, true])
  expect(run.parts).toMatchObject([
    { pos: [100, 100, 0], h: 900 },
    { pos: [160, 0, 0], h: 500 },
  ])
  expect(run.postHeights).toEqual([800, 500])
})

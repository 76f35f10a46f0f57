import { trussGeometry } from '@/domain/frame/design/roof/truss-geometry'
import { solveTruss } from '@/domain/frame/members/truss-solver'
import { FRAME_SECTIONS, sectionByKey } from '@/domain/joinery/frame-sections'
import { bench } from '@/scripts/bench'

const sectionOf = (key: string) => sectionByKey(key) ?? (FRAME_SECTIONS[0] as (typeof FRAME_SECTIONS)[number])

bench(
  'solve a truss of 16 m a hundred times',
  () => trussGeometry(16000, 22.5, 450, { key: 'mgp10-90x35', depth: 90 }, { key: 'mgp10-70x35' }),
  (truss) => {
    for (let load = 0; load < 100; load++) {
      solveTruss(truss, 900, load / 100, 0.2, 0, 1, { top: 900, bottom: 450 }, sectionOf)
    }
  },
)

import { isUnder } from '@/domain/frame/connections/connection-context'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import type { PointLoad } from '@/domain/frame/design/roof-loads/moments'
import { loadsOnTrimmers } from '@/domain/frame/design/roof-loads/stair-openings'
import type { FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import { dist, dot, sub } from '@/domain/plans/geometry'
import { sum } from '@/domain/shared/numbers'

const panelUnder = ({ panels }: DesignPass, level: number, end: PlanPoint): { panel: FramePanel; x: number } | null => {
  const panel = panels.find((candidate) => isUnder(candidate, level, end))
  return panel ? { panel, x: dot(sub(end, panel.origin), panel.dir) } : null
}

/** What the headers around stairs and voids bring to the ends of the joists that hold them: N for each kPa. */
export const headersOnPanels = (pass: DesignPass): { panel: FramePanel; x: number; P: number }[] =>
  [...loadsOnTrimmers(pass)].flatMap(([{ level, a, b }, headers]) => {
    const total = sum(headers.map(({ P }) => P))
    const atEnd = sum(headers.map(({ x, P }) => (P * x) / dist(a, b)))
    const [start, end] = [panelUnder(pass, level, a), panelUnder(pass, level, b)]
    return total > 0 ? [...(start ? [{ ...start, P: total - atEnd }] : []), ...(end ? [{ ...end, P: atEnd }] : [])] : []
  })

/** What the ends of joists bring to each panel of the storey below, under a load on the floor in kPa. */
export function floorOnPanels(pass: DesignPass, kPa: number): Map<FramePanel, PointLoad[]> {
  const joists = pass.floors.filter(({ role }) => role === 'floor-joist')
  const ends = joists.flatMap(({ level, a, b, length }) =>
    [a, b].flatMap((end) => {
      const under = panelUnder(pass, level, end)
      return under ? [{ ...under, P: (pass.floorSpacing * length) / 2000 }] : []
    }),
  )
  const onPanels = new Map<FramePanel, PointLoad[]>()
  for (const { panel, x, P } of [...ends, ...headersOnPanels(pass)]) {
    onPanels.set(panel, [...(onPanels.get(panel) ?? []), { x, P: kPa * P }])
  }
  return onPanels
}

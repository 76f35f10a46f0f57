import { isUnder, planPointOn } from '@/domain/frame/connections/connection-context'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import type { FramePanel, PlanPoint } from '@/domain/frame/records/frame-records'
import type { BracingElement } from '@/domain/frame/records/house-frame-design'
import { dot, sub } from '@/domain/plans/geometry'
import { groupBy } from '@/domain/shared/lists'

/**
 * Bracing that pulls one end of its stretch up pushes the other down as hard: on its own wall, and from an upper storey
 * also on all the walls below. Where two stretches meet, one pushes while the other pulls, which leaves next to nothing.
 */

export interface BracingPush {
  /** Along the panel, in mm. */
  x: number
  /** Below 0 it pulls. */
  kN: number
  /** Where the wind blows to: one gust brings all the pushes that have the same. */
  gust: string
  /** Whether an upper storey's bracing pushes, and so on the top plates. */
  isFromAbove: boolean
}

/** The pushes on each panel that has any. */
export type BracingPushes = ReadonlyMap<FramePanel, readonly BracingPush[]>

interface PushedEnd extends Pick<BracingPush, 'kN' | 'gust'> {
  panel: FramePanel
  at: PlanPoint
}

/** This near to the end of a panel, the next one takes half of what comes from above: the plates run on over both. */
const AT_END = 120
const SHARED = 0.5

/** Bracing stronger than it has to be is pushed no harder for that. */
function pushOf({ bracing }: DesignPass, { level, wind, holdDownKN }: BracingElement): number {
  const direction = bracing.directions.find((row) => row.level === level && row.wind === wind)
  if (!direction) return holdDownKN
  const asked = (direction.demandKN - direction.nominalKN) / direction.structuralKN
  return holdDownKN * Math.max(0, Math.min(1, asked))
}

function pushedEnds(pass: DesignPass): PushedEnd[] {
  const panels = new Map(pass.panels.map((panel) => [panel.label, panel]))
  return pass.bracing.elements.flatMap((element) => {
    const panel = panels.get(element.panel)
    if (!panel) return []
    const kN = pushOf(pass, element)
    const [along, back] = [`along ${element.wind}`, `back along ${element.wind}`]
    const isReversed = panel.dir[element.wind === 'x' ? 0 : 1] < 0
    return [element.x0, element.x1].flatMap((x, index) => {
      const at = planPointOn(panel, x)
      const [pushes, pulls] = (index === 1) === isReversed ? [back, along] : [along, back]
      return [
        { panel, at, kN, gust: pushes },
        { panel, at, kN: -kN, gust: pulls },
      ]
    })
  })
}

export function bracingPushes(pass: DesignPass): BracingPushes {
  const ends = pushedEnds(pass)
  const onPanels = new Map<FramePanel, BracingPush[]>()
  for (const panel of pass.panels) {
    const { level = 0, origin, dir, length } = panel
    const pushes = ends.flatMap(({ panel: braced, at, kN, gust }) => {
      const isFromAbove = (braced.level ?? 0) > level && isUnder(panel, level + 1, at)
      if (braced !== panel && !isFromAbove) return []
      const x = dot(sub(at, origin), dir)
      const isShared = isFromAbove && (x < AT_END || x > length - AT_END)
      return [{ x, kN: isShared ? SHARED * kN : kN, gust, isFromAbove }]
    })
    if (pushes.length > 0) onPanels.set(panel, pushes)
  }
  return onPanels
}

/** What the bracing of upper storeys does to a panel, gust by gust. */
export const gustsFromAbove = (bracing: BracingPushes, panel: FramePanel): BracingPush[][] => [
  ...groupBy(
    (bracing.get(panel) ?? []).filter(({ isFromAbove }) => isFromAbove),
    ({ gust }) => gust,
  ).values(),
]

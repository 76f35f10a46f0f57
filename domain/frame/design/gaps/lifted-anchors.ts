import { connectorTable } from '@/domain/frame/bracing/connectors'
import { pullsOnAnchors } from '@/domain/frame/bracing/plate-anchors'
import { CLEARLY, type MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { fastenersHold, hangingJamb, jointsInLine, trussesAtJoints } from '@/domain/frame/design/gaps/joined-plates'
import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { liftingTrusses, pullsOnPlates } from '@/domain/frame/design/roof-loads/lifted-plates'
import { panelsUnderRoof } from '@/domain/frame/design/roof-loads/truss-heels'
import { SURE_WEIGHT } from '@/domain/frame/records/design-loads'
import { frameKey, openingName } from '@/domain/frame/records/frame-key'
import type { FramePanel } from '@/domain/frame/records/frame-records'
import { dot, sub } from '@/domain/plans/geometry'
import { groupBy } from '@/domain/shared/lists'
import { roundTo } from '@/domain/shared/rounding'

/**
 * How hard the roof lifts the anchors of the walls under it. The panels of a wall are fixed to each other: beside a
 * doorway at the end of one, the next one's anchor holds the jamb. What stands on a lower wall holds it down as well.
 */

/** `panels` are those of one wall, in their order along it. */
function liftedPanels(pass: DesignPass, key: string, panels: readonly FramePanel[]): MemberUse[] {
  const { tieDown, wallsAbove, flw, loads, spec } = pass
  const connectors = connectorTable(spec.tieDown?.connectors)
  const rows = new Map(tieDown?.anchors.map((row) => [row.panel, row]))
  const [first] = panels
  const anchored = panels.flatMap((panel) => {
    const row = rows.get(panel.label)
    return first && row ? [{ panel, row, start: dot(sub(panel.origin, first.origin), first.dir) }] : []
  })
  const standing = (wallsAbove.get(key) ?? 0) + (loads.floorG * (flw.get(key) ?? 0)) / 1000
  const pulls = pullsOnAnchors(
    {
      length: Math.max(0, ...anchored.map(({ panel, start }) => start + panel.length)),
      params: {
        openings: anchored.flatMap(({ panel, start }) =>
          (panel.params.openings ?? []).map((opening) => ({ ...opening, x: start + opening.x })),
        ),
      },
    },
    {
      positions: anchored.flatMap(({ row, start }) => row.positions.map((at) => start + at)),
      upliftKNm: (anchored[0]?.row.upliftKNm ?? 0) - SURE_WEIGHT * standing,
    },
  )
  return anchored.map(({ panel, row, start }) => {
    const own = pulls.filter(({ x }) => x >= start && x <= start + panel.length)
    const pull = roundTo(Math.max(0, ...own.map(({ kN }) => kN)), 1)
    const holds = connectors.get(row.connector)?.capacityKN ?? 0
    const figures = pull === Number.POSITIVE_INFINITY ? 'no room for one' : `${pull} kN on ${holds} kN`
    return { name: panel.label, use: pull / holds, figures }
  })
}

/**
 * Where no anchor fits beside a doorway, what fixes its panel to the next one of the wall has to hold the jamb. Where
 * none fits on either side of a joint, or the wall ends there, that is said of the panel.
 */
function hangingJambs(pass: DesignPass, panels: readonly FramePanel[]): MemberUse[] {
  const { tieDown, spec } = pass
  const rows = new Map(tieDown?.anchors.map((row) => [row.panel, row]))
  const joints = jointsInLine(panels)
  const lifting = pullsOnPlates(pass, trussesAtJoints(liftingTrusses(pass), joints))
  const uses = joints.flatMap((joint) => {
    const jambs = joint.flatMap(({ panel, end }) => {
      const [row, pulls] = [rows.get(panel.label), lifting.get(panel)]
      const jamb = row && pulls && hangingJamb({ panel, anchors: row.positions, pulls }, end)
      return jamb ? [{ panel, ...jamb }] : []
    })
    const [jamb] = jambs
    if (!jamb || jambs.length > 1 || joint[0].panel.wallId !== joint[1].panel.wallId) return []
    const holds = fastenersHold(jamb.panel, spec.sections)
    const [kN, heldKN] = [jamb.pull, holds].map((N) => roundTo(N / 1000, 1))
    const figures = `${kN} kN on ${spec.material === 'steel' ? 'screws' : 'nails'} that hold ${heldKN} kN`
    return [{ name: openingName(jamb.panel, jamb.opening), use: jamb.pull / holds, figures }]
  })
  return uses.filter(({ use }) => use > CLEARLY)
}

/** The worst anchor of each panel that carries the roof, on the lowest storey or on those above, and jambs without one. */
export function liftedAnchors(pass: DesignPass, on: 'lowest' | 'upper'): MemberUse[] {
  const carrying = new Set([...panelsUnderRoof(pass)].map(({ label }) => label))
  const panels = pass.panels.filter(({ level }) => (level === pass.storeys[0]?.index) === (on === 'lowest'))
  const anchors = [...groupBy(panels, ({ level = 0, wallId }) => frameKey(level, wallId))]
    .flatMap(([key, ofWall]) => liftedPanels(pass, key, ofWall))
    .filter(({ name }) => carrying.has(name))
  return [...anchors, ...hangingJambs(pass, panels)]
}

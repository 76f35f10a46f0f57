import type { DesignPass } from '@/domain/frame/design/design-pass'
import type { MemberUse } from '@/domain/frame/design/gaps/design-gap'
import { continuousMoment } from '@/domain/frame/design/gaps/moments'
import { fullStuds } from '@/domain/frame/design/gaps/panel-studs'
import { panelsUnderRoof } from '@/domain/frame/design/gaps/truss-heels'
import { frameKey } from '@/domain/frame/frame-key'
import type { FramePanel } from '@/domain/frame/frame-records'
import { caps, sectionFor, weakMoment } from '@/domain/frame/member-capacity'
import type { FrameSection } from '@/domain/joinery/frame-sections'

/**
 * When the wind lifts the roof, the studs pull the bottom plate up, and it is held at its anchors only. These are spaced
 * for what one anchor holds; how far the plate bends between them, no check says. Steel counts by a rough index.
 */

/** The share of the weight that is sure to hold a wall down. */
const SURE_WEIGHT = 0.9
/** A gust is short: timber has its full strength. */
const GUST = 1

/** `upliftNmm` pulls along the top of the panel, and `anchors` are places along it. */
export function bottomPlateUse(
  { parts, params, length }: Pick<FramePanel, 'parts' | 'params' | 'length'>,
  upliftNmm: number,
  anchors: readonly number[],
  sections?: readonly FrameSection[],
): number {
  const plates = parts.filter(({ role, label }) => role === 'plate' && label.startsWith('Bottom plate'))
  const [plate] = plates
  if (!plate || !(upliftNmm > 0)) return 0
  const section = sectionFor(plate.material, [plate.h, plate.d], sections)
  const holds = plates.length * weakMoment(caps(section, GUST, plate.w, plate.w), section)
  const studs = fullStuds({ parts }).map(({ x }) => x)
  const pulls = studs.map((x, index) => {
    const [before = 0, after = length] = [studs[index - 1], studs[index + 1]]
    const from = index === 0 ? 0 : (before + x) / 2
    const to = index === studs.length - 1 ? length : (x + after) / 2
    return { x, P: upliftNmm * (to - from) }
  })
  // A doorway has no plate, so on each side of it the plate is one of its own.
  const doors = (params.openings ?? []).filter(({ sill = 0 }) => sill === 0).sort((one, other) => one.x - other.x)
  const ends = [0, ...doors.flatMap(({ x, w }) => [x, x + w]), length]
  const moments = doors.concat({ x: length, w: 0, h: 0 }).map((_, index) => {
    const [from = 0, to = 0] = ends.slice(2 * index, 2 * index + 2)
    const isOn = (x: number) => x >= from && x <= to
    return continuousMoment(
      anchors.filter(isOn),
      pulls.filter(({ x }) => isOn(x)),
    )
  })
  return Math.max(0, ...moments) / holds
}

/** What stands on a wall holds it down, and so does its own weight. */
function upliftOf({ rlw, flw, wallsAbove, loads, tieDown }: DesignPass, panel: FramePanel): number {
  const key = frameKey(panel.level ?? 0, panel.wallId)
  const roof = ((tieDown?.netUpliftKPa ?? 0) * (rlw.get(key) ?? 0)) / 1000
  const own = ((panel.selfKPa ?? 0) * panel.height) / 1000
  const weight = own + (wallsAbove.get(key) ?? 0) + (loads.floorG * (flw.get(key) ?? 0)) / 1000
  return roof - SURE_WEIGHT * weight
}

export function liftedPlates(pass: DesignPass): MemberUse[] {
  const anchors = new Map(pass.tieDown?.anchors.map(({ panel, positions }) => [panel, positions]))
  return [...panelsUnderRoof(pass)].map((panel) => ({
    name: panel.label,
    use: bottomPlateUse(panel, upliftOf(pass, panel), anchors.get(panel.label) ?? [], pass.spec.sections),
  }))
}

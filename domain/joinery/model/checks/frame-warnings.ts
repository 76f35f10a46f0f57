import type { MaterialDef } from '@/domain/joinery/material-data'
import { materialCategory, resolveMaterialDef } from '@/domain/joinery/materials'
import type { FrameOpening, FrameParams } from '@/domain/joinery/model/build-model'
import { inform, type ModelWarning, warn } from '@/domain/joinery/model/checks/part-warnings'
import { MAX_FRAME_PANEL_H_MM, MAX_FRAME_PANEL_W_MM } from '@/domain/joinery/model/model-limits'

/* Where a framed panel will be made differently from how it was entered, or needs an engineer. Lengths in mm. */

const WIDEST_SPACING = 600
const LONGEST_JOIST = 4800
const WIDEST_AUTO_LINTEL = 2400
const EASILY_CARRIED_W = 3600

interface Frame {
  params: FrameParams
  /** The material of its members. */
  material: MaterialDef
  memberT: number
  spacing: number
}

function memberWarnings({ params, material, spacing }: Frame): ModelWarning[] {
  const { member, t } = params
  const { label, section } = material
  const warnings: ModelWarning[] = []
  const isStructural = materialCategory(material) === 'structural'
  if (!isStructural) {
    warnings.push(
      warn(
        'member',
        `Member '${member}' resolved to ${label}, which is not a structural member — the schedule and stock lengths will be wrong. Use a framing key like 'mgp10-90x45' or 'steel-stud-92'.`,
      ),
    )
  }
  if (section && isStructural && Math.abs(section.w - t) > 2) {
    warnings.push(
      inform(
        't',
        `Frame depth ${t}mm differs from the member's ${section.w}mm section — members are drawn at ${t}mm deep. Intentional for a packed-out wall; otherwise match t to the member.`,
      ),
    )
  }
  if (spacing > WIDEST_SPACING) {
    const message = `${spacing}mm centres exceed the 600mm framing convention — anything wider is an engineered design.`
    warnings.push(warn('spacing', message))
  }
  return warnings
}

// Walls

/** Between two openings there must be room for the studs of both. */
function openingGapWarnings(openings: readonly FrameOpening[], memberT: number): ModelWarning[] {
  return openings.flatMap((one, i) =>
    openings.slice(i + 1).flatMap((other, after) => {
      const j = i + 1 + after
      const [left, right] = other.x < one.x ? [other, one] : [one, other]
      const gap = right.x - (left.x + left.w)
      if (gap >= 4 * memberT) return []
      const shown = Math.max(0, Math.round(gap))
      return [
        warn(
          `openings.${j}`,
          `Openings ${i + 1} and ${j + 1} are ${shown}mm apart — closer than the ${4 * memberT}mm their king and jack studs need, so the framing between them collides. Widen the gap or combine them into one opening.`,
        ),
      ]
    }),
  )
}

function openingWarnings({ params, memberT }: Frame, opening: FrameOpening, index: number): ModelWarning[] {
  const { x, w, h, sill = 0, role } = opening
  const path = `openings.${index}`
  const name = `Opening ${index + 1}`
  const warnings: ModelWarning[] = []
  if (x < 2 * memberT) {
    const shifted = `it is shifted right to ${2 * memberT}mm so its king stud stays inside the panel`
    warnings.push(
      warn(path, `${name} at x=${x}mm sits inside the end framing zone — ${shifted}. Check the setting-out.`),
    )
  }
  if (x + w > params.w - 2 * memberT) {
    const clamped = 'it is clamped, and the drawn opening is narrower than asked'
    warnings.push(warn(path, `${name} (${x} + ${w}mm) runs past the panel's framable width — ${clamped}.`))
  }
  if (sill + h > params.h - 2 * memberT) {
    const noRoom = `sill ${sill} + ${h}mm leaves no room for a lintel under the top plate`
    warnings.push(warn(path, `${name} runs into the plate zone — ${noRoom}.`))
  }
  if (sill > 0 && sill < memberT) {
    warnings.push(
      warn(
        path,
        `${name} has a ${sill}mm sill — under the ${memberT}mm sill trimmer, so it is framed to the plate as a full-height opening. Use 0 for a door, or a sill of ${memberT} or more.`,
      ),
    )
  }
  if (w > WIDEST_AUTO_LINTEL) {
    warnings.push(
      warn(
        path,
        `${name} clear span ${w}mm exceeds 2400 — the auto lintel stops being a rule of thumb here; have the lintel sized by an engineer.`,
      ),
    )
  }
  if (role === 'door' && sill > 0) {
    const framed = 'it will be framed as a window (sill trimmer + cripples)'
    warnings.push(inform(path, `${name} is marked door but has a ${sill}mm sill — ${framed}.`))
  }
  return warnings
}

function wallWarnings(frame: Frame): ModelWarning[] {
  const { params, material, memberT } = frame
  const { h, openings = [] } = params
  const warnings: ModelWarning[] = []
  if (h > MAX_FRAME_PANEL_H_MM) {
    warnings.push(
      warn(
        'h',
        `${h}mm wall height exceeds ${MAX_FRAME_PANEL_H_MM}mm — the panel is clamped there. Double-height walls need engineering this model does not carry.`,
      ),
    )
  }
  const studL = h - 2 * memberT
  const longest = material.stock?.lengths.at(-1)
  if (longest !== undefined && studL > longest) {
    const message = `Stud length ${studL}mm exceeds the longest stocked ${material.label} (${longest}mm) — order specials or drop the wall height.`
    warnings.push(warn('h', message))
  }
  return [
    ...warnings,
    ...openingGapWarnings(openings, memberT),
    ...openings.flatMap((opening, index) => openingWarnings(frame, opening, index)),
  ]
}

// Floors and ceilings

function deckWarnings({ params, material, spacing }: Frame): ModelWarning[] {
  const { h, plane, openings = [] } = params
  const warnings: ModelWarning[] = []
  if (openings.length > 0) {
    warnings.push(
      warn(
        'openings',
        `Openings are not framed in ${plane} panels yet (stair voids are a later scope) — the ${openings.length} declared opening(s) are ignored, not drawn.`,
      ),
    )
  }
  if (h > LONGEST_JOIST) {
    const message = `${h}mm joist span needs engineering — ${material.label} at ${spacing} centres is not a rule-of-thumb span at this length.`
    warnings.push(warn('h', message))
  }
  return warnings
}

// Every panel

const LINING_CATEGORIES: ReadonlySet<string> = new Set(['lining', 'cladding', 'board', 'membrane'])

const liningWarnings = ({ linings }: FrameParams): ModelWarning[] =>
  (['a', 'b'] as const).flatMap((face) =>
    (linings?.[face] ?? []).flatMap(({ material }, index) => {
      const category = materialCategory(resolveMaterialDef(material))
      if (LINING_CATEGORIES.has(category)) return []
      const name = `Lining ${face.toUpperCase()}${index + 1}`
      const message = `${name} '${material}' resolved to a ${category} material — check the key.`
      return [inform(`linings.${face}.${index}`, message)]
    }),
  )

export function frameWarnings(params: FrameParams): ModelWarning[] {
  const material = resolveMaterialDef(params.member)
  const frame: Frame = { params, material, memberT: material.section?.d ?? 45, spacing: params.spacing ?? 450 }
  const isWall = (params.plane ?? 'wall') === 'wall'
  const warnings = [
    ...memberWarnings(frame),
    ...(isWall ? wallWarnings(frame) : deckWarnings(frame)),
    ...liningWarnings(params),
  ]
  if (params.w > EASILY_CARRIED_W) {
    const twoPanels = `past ${MAX_FRAME_PANEL_W_MM}mm it must ship as two panels`
    warnings.push(inform('w', `${params.w}mm panel — check transport and site handling; ${twoPanels}.`))
  }
  return warnings
}

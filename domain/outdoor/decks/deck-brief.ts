import type { BoardFixing, DeckBoard } from '@/domain/outdoor/decks/deck-boards'
import type {
  DeckFinish,
  DeckFoundation,
  DeckMount,
  DeckPattern,
  DeckSite,
  DeckSkirting,
  DeckUse,
  ZoneCorner,
} from '@/domain/outdoor/decks/deck-record'
import type { DeckSection, DeckSystem } from '@/domain/outdoor/decks/deck-sections'

/** No zone reaches further than this from the origin, in x or z. */
export const ZONE_EXTENT = 11_500
/** A post's foot stands this far above the ground. */
export const STIRRUP_CLEARANCE = 75
/** Where a wall takes no ledger, the deck stands on posts this far off it. */
export const WALL_POST_OFFSET = 300
/** Width of a herringbone or chevron band, whose joints lie on double joists. */
export const PATTERN_BAND = 1200
export const DECK_BLOCK_HEIGHT = 200

/** What a post costs beside the timber of the frame, to compare layouts by. */
export const POST_COST: Readonly<Record<DeckFoundation, number>> = {
  stumps: 0.08,
  adjustable: 0.08,
  'screw-piles': 0.08,
  blocks: 0.012,
  pedestals: 0.005,
}

// The brief

export interface CutOutBrief {
  key?: string | null
  name?: string | null
  x?: number | null
  z?: number | null
  length?: number | null
  width?: number | null
}

export interface ArcBrief {
  /** "front", "back", "left" or "right"; other words are told and drawn straight. */
  edge?: string | null
  rise?: number | null
  facets?: number | null
}

export interface ZoneBrief {
  key?: string | null
  name?: string | null
  x?: number | null
  z?: number | null
  length?: number | null
  width?: number | null
  level?: number | null
  chamfer?: Partial<Record<ZoneCorner, number | null>> | null
  /** "along" for boards along the house; any other word lays them away from it. */
  direction?: string | null
  arc?: ArcBrief | null
  cutOuts?: CutOutBrief[] | null
}

export interface StairBrief {
  /** A zone's key. */
  zone?: string | null
  edge?: string | null
  kind?: string | null
  width?: number | null
  offset?: number | null
  /** How far the ground at its foot lies below that at the plan's origin. */
  groundDrop?: number | null
}

/**
 * As it is stored with the item that was made. The designer first takes out whatever is not of these types, so that the
 * stages find what stands here, or nothing.
 */
export interface DeckBrief {
  board?: string | null
  foundation?: string | null
  subframe?: string | null
  mount?: string | null
  pattern?: string | null
  fixing?: string | null
  use?: string | null
  options?: { spa?: { zone?: string | null; massKg?: number | null } | null } | null
  site?: {
    siteClass?: string | null
    windClass?: string | null
    jurisdiction?: string | null
    soil?: string | null
    slopeAway?: number | null
    slopeAlong?: number | null
    distanceToSurf?: number | null
    pool?: boolean | null
    bal?: string | null
    boundarySetback?: number | null
    forwardOfBuildingLine?: boolean | null
  } | null
  host?: {
    wall?: string | null
    thresholdHeight?: number | null
    stepDown?: number | null
    cornerWall?: { side?: string | null; wall?: string | null } | null
  } | null
  finish?: string | null
  coats?: number | null
  pictureFrame?: boolean | null
  fascia?: boolean | null
  skirting?: string | null
  joistSpacing?: number | null
  height?: number | null
  length?: number | null
  width?: number | null
  zones?: ZoneBrief[] | null
  direction?: string | null
  overhang?: number | null
  /** Above 0 where the stages see it. */
  maxPostSpacing?: number | null
  /** By key, label or designation. */
  sections?: { joist?: string | null; bearer?: string | null; post?: string | null } | null
  stairs?: StairBrief[] | null
  balustrade?: { type?: string | null; edges?: string[] | null } | null
  breakers?: number | null
  label?: string | null
  colour?: unknown
}

// What it settles

export interface SettledZone extends ZoneBrief {
  key: string
  name: string
  x: number
  z: number
  length: number
  width: number
  level: number
}

/** What holds for the whole deck, with what had to be said on the way. */
export interface DeckTerms {
  /** For what only one stage reads. */
  brief: DeckBrief
  board: DeckBoard
  foundation: DeckFoundation
  /** Sections are looked up by it. "aluminium" only on pedestals. */
  subframe: DeckSystem
  mount: DeckMount
  pattern: DeckPattern
  fixing: BoardFixing
  use: DeckUse
  site: DeckSite
  finish: DeckFinish
  coats: number
  pictureFrame: boolean
  fascia: boolean
  skirting: DeckSkirting
  joistSpacing: number
  /** Largest joist spacing that the board allows in this pattern and use. */
  spanLimit: number
  /** Board and gap. */
  pitch: number
  /** The longest length that the board is sold in. */
  longestStock: number
  /** Of the boards, kPa. */
  g: number
  settledZones: SettledZone[]
  braceSection: DeckSection
  engineer: string[]
  warnings: string[]
  notes: string[]
}

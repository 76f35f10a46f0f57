/*
 * How large a build model may be, and how many parts it may expand to. The schema refuses a model past most of the
 * limits. The expansion keeps to all of them, also for a model that no schema has checked; only a list of bays is never
 * cut short. Lengths in mm.
 */

// A run of cabinets

export const MAX_BAYS = 24
export const MAX_SECTIONS_PER_BAY = 5
export const MAX_SHELVES_PER_BAY = 8
export const MAX_DRAWERS_PER_BAY = 6
export const MAX_EXTRA_PARTS = 150
/** The widest run whose back, bottom and kick come off one sheet. */
export const MAX_SINGLE_CARCASS_MM = 2400

// Single parts and composites

export const MAX_EXPLICIT_PARTS = 400
export const MAX_REPEAT_COUNT = 100
export const MAX_COMPOSITE_CHILDREN = 16
/** The depth of composites in composites, the outermost being at 0. */
export const MAX_COMPOSITE_DEPTH = 3
export const MAX_COMPOSITE_PARTS = 1500

// Framed panels

/** The greatest width of a panel, and the longest span of a floor or a ceiling. */
export const MAX_FRAME_PANEL_W_MM = 6000
export const MAX_FRAME_PANEL_H_MM = 4200
export const MAX_FRAME_OPENINGS = 8
export const MIN_FRAME_DEPTH_MM = 35
export const MAX_FRAME_DEPTH_MM = 400
export const MIN_MEMBER_SPACING_MM = 150
export const MAX_MEMBER_SPACING_MM = 1200
export const MAX_FRAME_MEMBERS = 400

/** The groups that are shown with a unit, but are no part of its weight. */
export const DISPLAY_PART_GROUPS: ReadonlySet<string> = new Set(['drawer-box', 'hardware', 'fixture', 'furniture'])

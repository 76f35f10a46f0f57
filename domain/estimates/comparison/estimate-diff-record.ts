import type { LinePair, MatchableLine, SplitGroup } from '@/domain/estimates/comparison/line-matching'
import type { TotalledEstimate, TotalledLine } from '@/domain/estimates/lines/estimate-totals'

/*
 * The difference between two versions of an estimate, A before and B after, as a record: every line with both its
 * sides, every section, the totals, and what drove the sell price. All money is in dollars ex GST.
 */

/** A line of a revision snapshot or of the working estimate. */
export interface ComparedLine extends TotalledLine, MatchableLine {
  supply_by?: unknown
  cost_type?: unknown
  is_provisional?: unknown
  ps_status?: unknown
  ps_expected_amount?: unknown
  ps_confirmed_amount?: unknown
  ps_min_amount?: unknown
  ps_max_amount?: unknown
  rate_book_item_id?: unknown
  notes?: unknown
  metadata?: unknown
}

export interface ComparedSection {
  name?: unknown
  margin_pct?: unknown
  labour_margin_pct?: unknown
  contingency_pct?: unknown
  is_excluded?: unknown
}

export interface EstimateVersion extends TotalledEstimate {
  items?: readonly ComparedLine[] | null
  sections?: readonly ComparedSection[] | null
}

/**
 * "moved" went to another section; "repriced" costs the same and sells for something else; "quiet" differs only in
 * its approval, notes or metadata.
 */
export const LINE_STATUSES = ['added', 'removed', 'moved', 'changed', 'repriced', 'quiet', 'unchanged'] as const
export type LineStatus = (typeof LINE_STATUSES)[number]
export type LineCounts = Record<LineStatus, number>

export interface LineSide {
  id: string | null
  section: string
  qty: number | null
  unit: string | null
  mat_rate: number | null
  labour_hrs: number | null
  hr_rate: number | null
  cost: number
  sell: number
  /** A real margin, in percent of sell. */
  margin_pct: number | null
  /** True when the line is not excluded and stands in a section. */
  priced: boolean
  approved: boolean
}

export interface FieldDiff {
  field: string
  before: unknown
  after: unknown
  /** Only numbers have a delta. */
  delta?: number
  delta_pct?: number | null
}

/** What changed the sell price of a line that stayed in its section. */
export interface LineEffects {
  qty: number
  rate: number
  labour: number
  margin: number
  other: number
}

export interface LineDiff {
  /** The line's places in the two lists: "3:4", "3:" when removed, ":4" when added. */
  key: string
  status: LineStatus
  match: Pick<LinePair, 'basis' | 'score'> | null
  section_a: string | null
  section_b: string | null
  description: string
  split_group?: string
  fields: FieldDiff[]
  a: LineSide | null
  b: LineSide | null
  delta_cost: number
  delta_sell: number
  effects: LineEffects | null
}

/** What changed the sell price of a section or of the whole estimate; together they add up to the change. */
export interface SellDrivers extends LineEffects {
  added: number
  removed: number
  moved: number
}

export interface SectionSide {
  lines: number
  cost: number
  sell: number
  gross_margin_pct: number | null
  /** Mark-ups on cost, in percent, as the section has them. */
  margin_pct: number | null
  labour_margin_pct: number | null
  contingency_pct: number | null
  is_excluded: boolean
}

export interface SectionDiff {
  key: string
  name: string
  name_a: string | null
  name_b: string | null
  status: 'added' | 'removed' | 'changed' | 'unchanged'
  a: SectionSide | null
  b: SectionSide | null
  delta: { cost: number; sell: number; sell_pct: number | null; margin_pts: number | null }
  /** A moved line counts only in the section it moved to. */
  counts: LineCounts
  drivers: SellDrivers
  /** The part of the change that comes from selling sections in whole dollars. */
  rounding_adjustment: number
  markup_changed: boolean
  /** A moved line is listed in both its sections. */
  lines: LineDiff[]
}

export interface TotalsSide {
  lines: number
  cost: number
  sell: number
  approved_sell: number
  gross_margin_pct: number | null
}

/** Mark-ups on cost, in percent. */
export interface ProjectMarkup {
  margin_pct: number | null
  labour_margin_pct: number | null
}

/** A change that explains much of the movement in sell: a section's new mark-up, or a line. */
export type KeyChange = { section: string; delta_sell: number; summary: string } & (
  | { kind: 'section_margin'; description: null }
  | { kind: 'line'; description: string; line_key: string }
)

export interface EstimateDiff {
  totals: {
    a: TotalsSide
    b: TotalsSide
    delta: {
      cost: number
      sell: number
      sell_pct: number | null
      approved_sell: number
      margin_pts: number | null
    }
    project_markup_changed: boolean
    project_markup: { a: ProjectMarkup; b: ProjectMarkup }
  }
  sections: SectionDiff[]
  counts: LineCounts
  drivers: SellDrivers
  key_changes: KeyChange[]
  /** One line that became several, or the other way round; `a` and `b` are the keys of the lines. */
  splits: { id: string; kind: SplitGroup['kind']; section: string; a: string[]; b: string[] }[]
}

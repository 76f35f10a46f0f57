import { isLeadStage, type LeadStage } from '@/domain/crm/pipelines/lead-stages'
import { isOneOf } from '@/domain/shared/lists'

/*
 * What a firm can say about a stage of its own. A stage has a name that only the firm knows ("Check measure"), so each
 * one also behaves like one of the built-in stages, and every rule about leads asks for that behaviour. On top of it
 * come a few switches: an organisation can turn them on or off, or leave them to what suits the behaviour.
 */

export const STAGE_COLOURS = [
  'slate',
  'blue',
  'aqua',
  'yellow',
  'orange',
  'magenta',
  'violet',
  'green',
  'red',
  'gray',
] as const
export type StageColour = (typeof STAGE_COLOURS)[number]

export const STAGE_COLOUR_LABELS: Readonly<Record<StageColour, string>> = {
  slate: 'Slate',
  blue: 'Blue',
  aqua: 'Aqua',
  yellow: 'Yellow',
  orange: 'Orange',
  magenta: 'Magenta',
  violet: 'Violet',
  green: 'Green',
  red: 'Red',
  gray: 'Grey',
}

/** "parked" is neither being worked nor closed. */
export type StageKind = 'open' | 'won' | 'lost' | 'parked'

interface Behaviour {
  label: string
  kind: StageKind
  colour: StageColour
  explain: string
}

export const BEHAVES_LIKE: Readonly<Record<LeadStage, Behaviour>> = {
  enquiry: {
    label: 'New enquiry',
    kind: 'open',
    colour: 'slate',
    explain: 'A new enquiry nobody has answered or priced yet. Speed to lead is measured from here.',
  },
  site_visit: {
    label: 'Meeting or site visit',
    kind: 'open',
    colour: 'blue',
    explain: 'Meeting the client or seeing the site before you price it.',
  },
  estimating: {
    label: 'Pricing',
    kind: 'open',
    colour: 'yellow',
    explain: "Working out the price. Counts against your estimators' capacity on the Tenders view.",
  },
  quote_submitted: {
    label: 'Price with the client',
    kind: 'open',
    colour: 'orange',
    explain:
      'The client has your price. Moving a lead here can book a follow-up call, and the quote chase runs from here.',
  },
  negotiation: {
    label: 'Agreeing terms',
    kind: 'open',
    colour: 'violet',
    explain: 'Agreeing the final price, scope or contract with the client.',
  },
  won: {
    label: 'Won',
    kind: 'won',
    colour: 'green',
    explain: 'The job is yours. Its open follow-ups close and Tarnel offers to create the project from the quote.',
  },
  lost: {
    label: 'Lost',
    kind: 'lost',
    colour: 'red',
    explain: 'It went elsewhere or did not go ahead. Tarnel asks why, so Win & loss can learn from it.',
  },
  on_hold: {
    label: 'On hold',
    kind: 'parked',
    colour: 'gray',
    explain: 'The client has paused. The lead leaves the board and never rots; set a date to check back.',
  },
}

export const OPEN_BEHAVIOURS = ['enquiry', 'site_visit', 'estimating', 'quote_submitted', 'negotiation'] as const
export type OpenBehaviour = (typeof OPEN_BEHAVIOURS)[number]

export const NOT_CLOSED_BEHAVIOURS = [...OPEN_BEHAVIOURS, 'on_hold'] as const

/** The place of a stage in the sale, from 0 for an enquiry; −1 for what is no working stage. */
export const funnelStep = (behaviour: string): number => (OPEN_BEHAVIOURS as readonly string[]).indexOf(behaviour)

export const isOpenBehaviour = (value: unknown): value is OpenBehaviour => isOneOf(OPEN_BEHAVIOURS, value)

const BUILT_IN_NAMES: Readonly<Record<LeadStage, string>> = {
  enquiry: 'Enquiry',
  site_visit: 'Site visit',
  estimating: 'Estimating',
  quote_submitted: 'Quote submitted',
  negotiation: 'Negotiation',
  won: 'Won',
  lost: 'Lost',
  on_hold: 'On hold',
}

/** What a lead's stage is called where the firm has no stage of its own for it. */
export const builtInStageName = (behaviour: string): string =>
  isLeadStage(behaviour) ? BUILT_IN_NAMES[behaviour] : behaviour

/** The days that a lead may stay before it goes stale, unless a stage says otherwise. Null is never. */
export const ROTTING_DAYS: Readonly<Record<LeadStage, number | null>> = {
  enquiry: 2,
  site_visit: 7,
  estimating: 14,
  quote_submitted: 10,
  negotiation: 14,
  won: null,
  lost: null,
  on_hold: null,
}

/** The phases of a stage: before the first contact, during the sale, or with a customer who is already won. */
export const STAGE_PHASES = ['before', 'during', 'after_win'] as const
export type StagePhase = (typeof STAGE_PHASES)[number]

/** Marks the stage that another feature looks for, whatever the firm calls it. */
export const STAGE_ROLES = ['research', 'intake', 'onboarding'] as const
export type StageRole = (typeof STAGE_ROLES)[number]

/** A stage as stored or proposed. A switch that is null or absent is left to its default. */
export interface SwitchedStage {
  behaves_like: string
  phase?: string | null
  response_clock?: boolean | null
  counts_in_forecast?: boolean | null
  show_as_column?: boolean | null
  counts_in_hit_rate?: boolean | null
  ends_relationship?: boolean | null
  role?: string | null
}

export interface StageSwitches {
  phase: StagePhase
  responseClock: boolean
  countsInForecast: boolean
  showAsColumn: boolean
  countsInHitRate: boolean
  endsRelationship: boolean
  role: StageRole | null
}

/** What is in force on a stage: the firm's choices, with the defaults of its behaviour where it made none. */
export function stageSwitches(stage: SwitchedStage): StageSwitches {
  const kind = isLeadStage(stage.behaves_like) ? BEHAVES_LIKE[stage.behaves_like].kind : 'open'
  const phase = isOneOf(STAGE_PHASES, stage.phase) ? stage.phase : 'during'
  const isBeforeContact = phase === 'before'
  return {
    phase,
    responseClock: !isBeforeContact && (stage.response_clock ?? stage.behaves_like === 'enquiry'),
    countsInForecast: kind === 'open' && (stage.counts_in_forecast ?? !isBeforeContact),
    showAsColumn: stage.show_as_column ?? (kind === 'open' || kind === 'won'),
    countsInHitRate: stage.counts_in_hit_rate ?? true,
    endsRelationship: Boolean(stage.ends_relationship),
    role: isOneOf(STAGE_ROLES, stage.role) ? stage.role : null,
  }
}

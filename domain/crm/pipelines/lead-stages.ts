import { isOneOf } from '@/domain/shared/lists'

/**
 * The stages that every lead goes through, in the order of the sale. The named stages of a firm's own pipelines each
 * behave like one of them, and `leads.stage` always holds the word from here.
 */
export const LEAD_STAGES = [
  'enquiry',
  'site_visit',
  'estimating',
  'quote_submitted',
  'negotiation',
  'won',
  'lost',
  'on_hold',
] as const
export type LeadStage = (typeof LEAD_STAGES)[number]

export const isLeadStage = (value: unknown): value is LeadStage => isOneOf(LEAD_STAGES, value)

/** Why a lead was lost, in the order in which people choose. */
export const LOST_REASONS = [
  'price',
  'timing',
  'went_elsewhere',
  'client_no_proceed',
  'scope_too_large',
  'no_response',
  'declined',
  'other',
  'not_a_lead',
  'duplicate',
  'builder_not_awarded',
  'over_budget',
  'finance',
  'lead_time',
] as const
export type LostReason = (typeof LOST_REASONS)[number]

import type { Row } from '@/domain/shared/tables'

/** A lead as the screens see it, with the names that go with it. */
export interface LeadView
  extends Pick<
    Row<'leads'>,
    | 'id'
    | 'title'
    | 'stage'
    | 'created_at'
    | 'updated_at'
    | 'pipeline_id'
    | 'pipeline_stage_id'
    | 'contract_value_estimate'
    | 'probability_pct'
    | 'expected_duration_weeks'
    | 'follow_up_date'
    | 'expected_close_date'
    | 'score_band'
    | 'notes'
    | 'source'
    | 'project_type'
    | 'quote_due_at'
    | 'expected_start_on'
    | 'estimator_id'
  > {
  company_name: string | null
  contact_name: string | null
  contact_phone: string | null
  contact_email: string | null
  custom_fields: Record<string, unknown>
  project_id: string | null
}

/** The stages in which a lead is still being worked, in the order of the pipeline. */
export const OPEN_STAGES = ['enquiry', 'site_visit', 'estimating', 'quote_submitted', 'negotiation'] as const
export type OpenStage = (typeof OPEN_STAGES)[number]

export const STAGE_LABEL: Readonly<Record<OpenStage, string> & Partial<Record<string, string>>> = {
  enquiry: 'Enquiry',
  site_visit: 'Site visit',
  estimating: 'Estimating',
  quote_submitted: 'Quoted',
  negotiation: 'Negotiation',
  won: 'Won',
  lost: 'Lost',
  on_hold: 'On hold',
}

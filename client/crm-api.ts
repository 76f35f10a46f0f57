import { joined } from '@/client/joined'
import { supabase } from '@/client/supabase'
import type { LeadView } from '@/domain/crm/lead-view'
import { numberOrNull } from '@/domain/shared/numbers'
import { pageAll } from '@/domain/shared/paged-reads'
import { isRecord } from '@/domain/shared/schema'

const readLeads = () =>
  supabase.from('leads').select('*, companies(name), contacts:contacts!primary_contact_id(name, phone, email)')

type ReadLead = NonNullable<Awaited<ReturnType<typeof readLeads>>['data']>[number]

function mapLead(row: ReadLead): LeadView {
  const { companies, contacts, linked_project_id, ...lead } = row
  const company = joined<{ name: string | null }>(companies)
  const contact = joined<{ name: string | null; phone: string | null; email: string | null }>(contacts)
  return {
    id: lead.id,
    title: lead.title,
    stage: lead.stage,
    created_at: lead.created_at,
    updated_at: lead.updated_at,
    pipeline_id: lead.pipeline_id,
    pipeline_stage_id: lead.pipeline_stage_id,
    contract_value_estimate: numberOrNull(lead.contract_value_estimate),
    probability_pct: numberOrNull(lead.probability_pct),
    expected_duration_weeks: numberOrNull(lead.expected_duration_weeks),
    follow_up_date: lead.follow_up_date,
    expected_close_date: lead.expected_close_date,
    score_band: lead.score_band,
    notes: lead.notes,
    source: lead.source,
    project_type: lead.project_type,
    quote_due_at: lead.quote_due_at,
    expected_start_on: lead.expected_start_on,
    estimator_id: lead.estimator_id,
    company_name: company?.name ?? null,
    contact_name: contact?.name ?? null,
    contact_phone: contact?.phone ?? null,
    contact_email: contact?.email ?? null,
    custom_fields: isRecord(lead.custom_fields) ? lead.custom_fields : {},
    project_id: linked_project_id,
  }
}

export const crmApi = {
  /** Every lead that the person may see, the one touched last first. In pages, so that none is missing. */
  async listLeads(): Promise<LeadView[]> {
    const { data, error } = await pageAll((first, last) =>
      readLeads().order('updated_at', { ascending: false }).order('id', { ascending: true }).range(first, last),
    )
    if (error) throw new Error(error.message)
    return data.map(mapLead)
  },
}

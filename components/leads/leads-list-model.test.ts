import { expect, test, vi } from 'vitest'
import {
  followUpLine,
  leadFigures,
  leadsInView,
  listedLeads,
  shownLeads,
  shownPipeline,
  whoLine,
} from '@/components/leads/leads-list-model'
import type { PipelineSetup } from '@/domain/crm/pipelines/pipeline-setup'
import { builtInPipeline } from '@/domain/crm/pipelines/pipeline-stages'

const pipeline = (id: string, more = {}) => {
  const { stages, ...rest } = builtInPipeline()
  return { ...rest, id, ...more, stages: stages.map((stage) => ({ ...stage, id: `${id}:${stage.behaves_like}` })) }
}
const setup = (...pipelines: ReturnType<typeof pipeline>[]): PipelineSetup => ({
  pipelines,
  fields: [],
  builtIn: false,
})
const sales = pipeline('sales')
const tenders = pipeline('tenders', { is_default: false, position: 1, name: 'Tenders' })
const old = pipeline('old', { is_default: false, position: 2, archived_at: '2026-01-01' })

const lead = (id: string, stage: string, more = {}) => ({
  id,
  title: id,
  stage,
  pipeline_id: null,
  pipeline_stage_id: null,
  company_name: null,
  contact_name: null,
  follow_up_date: null,
  contract_value_estimate: null,
  ...more,
})
const ids = (leads: { id: string }[]) => leads.map(({ id }) => id).join()

vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 10, 9) })

const LEADS = [
  lead('new', 'enquiry', { follow_up_date: '2026-03-10', contract_value_estimate: 1000 }),
  lead('late', 'negotiation', { follow_up_date: '2026-03-05', contract_value_estimate: 500, pipeline_id: 'old' }),
  lead('later', 'estimating', { follow_up_date: '2026-03-12', pipeline_id: 'tenders' }),
  lead('parked', 'on_hold', { follow_up_date: '2026-03-01', contract_value_estimate: 9000 }),
  lead('won', 'won', { follow_up_date: '2026-03-01', contract_value_estimate: 9000 }),
]

test('with one pipeline every lead is in view', () => {
  const shown = shownPipeline(setup(sales, old), 'old')
  const leads = leadsInView(listedLeads(LEADS, setup(sales, old)), shown)
  const { byFilter, byStage, openValue } = leadFigures(leads)
  expect([shown.hasSeveral, shown.shown?.id, shown.stages.length]).toEqual([false, 'sales', 8])
  expect(Object.fromEntries(byFilter)).toEqual({ open: 3, follow: 2, won: 1, lost: 0, all: 5 })
  expect(openValue).toBe(1500)
  expect(byStage.get('sales:on_hold')).toBe(1)
  expect(ids(shownLeads(leads, 'follow', null))).toBe('new,late')
  expect(ids(shownLeads(leads, 'won', 'sales:on_hold'))).toBe('parked')
})

test('with several, each has its own leads, and the default one those without a pipeline in use', () => {
  const all = setup(sales, tenders, old)
  const leads = listedLeads(LEADS, all)
  expect(ids(leadsInView(leads, shownPipeline(all, 'tenders')))).toBe('later')
  expect(ids(leadsInView(leads, shownPipeline(all, null)))).toBe('new,late,parked,won')
  expect(shownPipeline(setup(old), null)).toMatchObject({ shown: null, stages: [] })
})

test('what a row says', () => {
  const lines = listedLeads(LEADS, setup(sales)).map((one) => followUpLine(one)?.text)
  expect(lines).toEqual([
    'follow up today',
    'follow up 5d overdue',
    expect.stringMatching(/^follow up 12 Mar/),
    undefined,
    undefined,
  ])
  expect(whoLine({ company_name: 'Tallow', contact_name: 'Ada' })).toBe('Tallow · Ada')
  expect(whoLine({ company_name: null, contact_name: '' })).toBe('No contact yet')
})

import { beforeEach, expect, test } from 'vitest'
import { loadPipelineSetup } from '@/domain/crm/pipelines/pipeline-setup'
import type { Pipeline } from '@/domain/crm/pipelines/pipeline-stages'
import {
  dropResearchTargets,
  keepResearchTargets,
  researchDecisionText,
  settleResearchBatchItems,
  suggestedInBatch,
} from '@/domain/crm/research/research-decisions'
import type { Database } from '@/domain/shared/context'
import { clientOnBadLine, failingClient } from '@/tests/failing-client'
import { NOW, testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db, userId } = firm.as('manager')
const at = NOW.toISOString()

let pipelines: Pipeline[]
let stageId: string
beforeEach(async () => {
  const pipeline = await firm.add('crm_pipelines', { name: 'Sales' })
  const stage = (name: string, position: number, values: object) =>
    firm.add('crm_pipeline_stages', {
      pipeline_id: pipeline.id,
      name,
      position,
      behaves_like: 'enquiry',
      colour: 'slate',
      ...values,
    })
  await stage('Cold', 0, { phase: 'before' })
  stageId = (await stage('Research', 1, { phase: 'before', role: 'research' })).id
  pipelines = (await loadPipelineSetup(firm.admin, firm.id)).pipelines
})

const suggest = (name: string, research: object = {}, values: object = {}) =>
  firm.add('companies', {
    name,
    research: { status: 'suggested', batch: 'b1', pipeline_id: pipelines[0]?.id, extra: 1, ...research },
    ...values,
  })
const keep = (companyIds: string[], client: Database = db) =>
  keepResearchTargets(client, { orgId: firm.id, companyIds, pipelines, userId, now: NOW })
const drop = (companyIds: string[]) => dropResearchTargets(db, { orgId: firm.id, companyIds, userId, now: NOW })
const company = async (id: string) => {
  const { data } = await firm.admin.from('companies').select('research, lifecycle, status').eq('id', id).single()
  return data
}
const leads = async () => (await firm.admin.from('leads').select('*')).data ?? []

test('a kept business becomes a research lead, and the batch says what is left', async () => {
  const [acme, left, done] = [await suggest('Acme'), await suggest('Zed'), await suggest('Old', { status: 'dropped' })]
  const stranger = await suggest('Theirs', {}, { organisation_id: firm.other.id })
  const result = await keep([acme.id, done.id, stranger.id])
  const [lead] = await leads()
  expect(result).toEqual({
    done: [{ company_id: acme.id, name: 'Acme', lead_id: lead?.id }],
    skipped: 2,
    remainingInBatch: { b1: 1 },
  })
  expect(lead).toMatchObject({
    title: 'Acme',
    company_id: acme.id,
    pipeline_stage_id: stageId,
    pipeline_id: pipelines[0]?.id,
    stage: 'enquiry',
    source: 'cold_outreach',
    assigned_to: userId,
  })
  const { research } = (await company(acme.id)) ?? {}
  expect(research).toMatchObject({ status: 'kept', decided_at: at, decided_by: userId })
  expect(research).not.toHaveProperty('extra')
  expect(await suggestedInBatch(db, firm.id, 'b1')).toEqual([left.id])
})

test('two people who keep one business at the same moment add one lead', async () => {
  const acme = await suggest('Acme')
  const results = await Promise.all([keep([acme.id]), keep([acme.id]), keep([acme.id])])
  expect(await leads()).toHaveLength(1)
  expect(results.map(({ done }) => done.length).sort()).toEqual([0, 0, 1])
})

test('a business whose lead can’t be added is suggested again', async () => {
  const acme = await suggest('Acme')
  await expect(keep([acme.id], await failingClient(firm, 'POST leads'))).rejects.toThrow(
    'Could not add Acme to the pipeline: It is broken',
  )
  expect((await company(acme.id))?.research).toEqual(acme.research)
  expect((await keep([acme.id])).done).toHaveLength(1)
})

test.each([
  ['the answer to the mark is lost', 1, true],
  ['the mark itself is lost', 1, false],
  ['the answer to the lead is lost', 2, true],
  ['the lead itself is lost', 2, false],
])('is kept with one lead although %s', async (_case, cut, arrives) => {
  const acme = await suggest('Acme')
  const [first] = (await keep([acme.id])).done
  const old = { id: first?.lead_id ?? '', created_at: '2026-01-01T00:00:00Z' }
  await firm.admin.from('leads').update(old).eq('id', old.id)
  await firm.admin.from('companies').update({ research: acme.research }).eq('id', acme.id) // found again
  const { done } = await keep([acme.id], clientOnBadLine(firm, 'manager', { cut, arrives, writes: 0 }))
  expect((await leads()).map(({ id }) => id).sort()).toEqual([old.id, done[0]?.lead_id].sort())
  expect((await company(acme.id))?.research).toMatchObject({ status: 'kept' })
})

test('without a live pipeline it is kept all the same', async () => {
  const acme = await suggest('Acme')
  pipelines = pipelines.map((pipeline) => ({ ...pipeline, archived_at: at }))
  expect((await keep([acme.id])).done).toEqual([{ company_id: acme.id, name: 'Acme', lead_id: null }])
})

test('a dropped business becomes inactive, unless the firm deals with it', async () => {
  const target = await suggest('Acme', {}, { lifecycle: 'target' })
  const customer = await suggest('Zed', { batch: '' }, { lifecycle: 'customer' })
  expect(await drop([target.id, customer.id])).toMatchObject({ skipped: 0, remainingInBatch: { b1: 0 } })
  const dropped = { status: 'dropped', decided_at: at, decided_by: userId }
  expect(await company(target.id)).toMatchObject({ research: dropped, lifecycle: null, status: 'inactive' })
  expect(await company(customer.id)).toMatchObject({ research: dropped, lifecycle: 'customer', status: 'active' })
  expect(await drop([target.id])).toEqual({ done: [], skipped: 1, remainingInBatch: {} })
})

test('the open items of a batch are settled, and no others', async () => {
  const item = (anchor_id: string, status: string) =>
    firm.add('agent_items', { anchor_type: 'research_batch', anchor_id, status })
  for (const status of ['open', 'held', 'snoozed', 'failed']) await item('b1', status)
  await item('b2', 'open')
  await settleResearchBatchItems(db, { orgId: firm.id, batch: 'b1', doneText: 'x'.repeat(90), userId, now: NOW })
  const { data } = await firm.admin.from('agent_items').select('anchor_id, status, done_text, resolved_by')
  expect(data?.filter(({ status }) => status === 'resolved')).toEqual(
    Array(3).fill({ anchor_id: 'b1', status: 'resolved', done_text: 'x'.repeat(80), resolved_by: userId }),
  )
})

test.each([
  [3, 2, 'Kept 3 targets, dropped 2'],
  [1, 0, 'Kept 1 target'],
  [0, 1, 'Dropped 1 target'],
  [0, 0, 'Nothing left to decide'],
])('%i kept, %i dropped', (kept, dropped, text) => {
  expect(researchDecisionText(kept, dropped)).toBe(text)
})

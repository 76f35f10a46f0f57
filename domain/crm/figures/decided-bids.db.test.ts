import { expect, test } from 'vitest'
import { leadHitRate, loadDecidedBids } from '@/domain/crm/figures/decided-bids'
import { loadPipelineSetup } from '@/domain/crm/pipelines/pipeline-setup'
import { failingClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

const lead = (stage: string, values: object = {}) => firm.add('leads', { title: 'Deck', stage, ...values })

test('closed leads become bids, with what their client has won besides', async () => {
  const [once, often] = [await firm.add('companies', { name: 'Once' }), await firm.add('companies', { name: 'Often' })]
  await lead('won', { company_id: once.id, contract_value_estimate: 900, contract_value_actual: 1000, source: 'a' })
  await lead('lost', { company_id: once.id, contract_value_estimate: 500, source: 'b', project_type: 'kitchen' })
  await lead('won', { company_id: often.id, contract_value_estimate: 700, source: 'c' })
  await lead('won', { company_id: often.id, contract_value_actual: 0, source: 'd' })
  await lead('lost', { lost_reason: 'declined', source: 'e' })
  await lead('lost', { lost_reason: 'builder_not_awarded' })
  await lead('estimating')
  await lead('won', { organisation_id: firm.other.id })

  const bids = await loadDecidedBids(firm.admin, null, firm.id)
  expect(bids.sort((one, other) => (one.source ?? '').localeCompare(other.source ?? ''))).toEqual([
    { outcome: 'won', value: 1000, jobType: null, source: 'a', lostReason: null, repeatClient: false },
    { outcome: 'lost', value: 500, jobType: 'kitchen', source: 'b', lostReason: null, repeatClient: true },
    { outcome: 'won', value: 700, jobType: null, source: 'c', lostReason: null, repeatClient: true },
    { outcome: 'won', value: null, jobType: null, source: 'd', lostReason: null, repeatClient: true },
    { outcome: 'declined', value: null, jobType: null, source: 'e', lostReason: 'declined', repeatClient: false },
  ])
})

test('a stage of the firm’s own can be left out', async () => {
  const pipeline = await firm.add('crm_pipelines', { name: 'Sales', is_default: true })
  const stage = (name: string, counts_in_hit_rate: boolean | null) =>
    firm.add('crm_pipeline_stages', {
      pipeline_id: pipeline.id,
      name,
      position: 0,
      behaves_like: 'lost',
      colour: 'red',
      counts_in_hit_rate,
    })
  const [lost, parked] = [await stage('Lost', null), await stage('Never asked', false)]
  await lead('lost', { pipeline_id: pipeline.id, pipeline_stage_id: lost.id })
  await lead('lost', { pipeline_id: pipeline.id, pipeline_stage_id: parked.id })
  await lead('won') // on no pipeline, so on the default one

  const bids = await loadDecidedBids(firm.admin, await loadPipelineSetup(firm.admin, firm.id), firm.id)
  expect(bids.map(({ outcome, pipelineId }) => [outcome, pipelineId]).sort()).toEqual([
    ['lost', pipeline.id],
    ['won', pipeline.id],
  ])
})

test('more than one page is read, and nothing when reading fails', async () => {
  const rows = Array.from({ length: 1001 }, () => ({ organisation_id: firm.id, title: 'Deck', stage: 'won' }))
  await firm.admin.from('leads').insert(rows)
  expect(await loadDecidedBids(firm.admin, null, firm.id)).toHaveLength(1001)
  expect(await loadDecidedBids(await failingClient(firm, 'GET leads'), null, firm.id)).toEqual([])
})

test('a lead has the chance of the bids that are like it', () => {
  const like = { value: 200_000, jobType: 'kitchen', source: 'phone', lostReason: null, repeatClient: true }
  const bids = Array.from({ length: 5 }, () => ({ outcome: 'won' as const, ...like }))
  const asked = { contract_value_estimate: 100_000, project_type: 'kitchen', source: 'phone', company_id: 'c1' }
  expect(leadHitRate(bids, asked, { repeatCompanies: new Set(['c1']) })).toMatchObject({
    basis: 'segment',
    label: 'Kitchen, repeat clients, from phone, $100k–$500k',
  })
  expect(leadHitRate(bids, asked, { repeatCompanies: new Set() }).label).toBe('Kitchen')
  expect(leadHitRate(bids, asked).label).toBe('Kitchen, from phone, $100k–$500k')
})

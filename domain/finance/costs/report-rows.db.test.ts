import { createClient } from '@supabase/supabase-js'
import { describe, expect, test } from 'vitest'
import { countableCostEntry } from '@/domain/finance/costs/cost-rules'
import { loadFinanceReportRows, ProjectNotInOrgError } from '@/domain/finance/costs/report-rows'
import { projectProfitAndLoss } from '@/domain/finance/reports/project-pnl'
import type { Schema } from '@/domain/shared/tables'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const load = (projectId?: string | null) => loadFinanceReportRows(firm.as('owner').db, firm.id, projectId)

describe('the whole firm', () => {
  test('practice and archived jobs are left out, the firm’s own jobs never', async () => {
    const job = await firm.add('projects', { name: 'Bay St', status: 'active' })
    const demo = await firm.add('projects', { name: 'Demo', is_sandbox: true, status: 'archived' })
    const nameless = await firm.add('projects', { name: null, is_sandbox: true })
    await firm.add('projects', { name: 'Old', status: 'archived' })
    const overheads = await firm.add('projects', { name: 'Overheads', status: 'archived', source: 'overhead' })
    await firm.add('projects', { organisation_id: firm.other.id, name: 'Theirs' })
    for (const project_id of [job.id, demo.id, overheads.id]) await firm.add('cost_entries', { project_id, amount: 5 })

    const rows = await load()
    expect(rows.projects.map(({ name }) => name)).toEqual(['Bay St', 'Overheads'])
    expect(rows.cost_entries).toHaveLength(2)
    expect(rows).toMatchObject({ org_country: 'AU' })
    expect(rows.notes).toEqual([
      `2 sandbox projects left out (Demo, ${nameless.id}): sandbox rows never count toward the organisation's money.`,
      "1 archived job left out: an archived job's money is not counted. Unarchive a job to bring it back.",
    ])
  })

  test('what came from Xero counts as the settings say', async () => {
    const reporting = { include_bills: false, include_holding: false }
    await firm.admin
      .from('organisations')
      .update({ settings: { finance: { xero: { reporting } } } })
      .eq('id', firm.id)
    const job = await firm.add('projects', { name: 'Bay St' })
    const holding = await firm.add('projects', { name: 'Waiting', source: 'xero_holding' })
    const code = await firm.add('cost_codes', { code: 'A1', name: 'Slab', cost_type: 'material' })
    await firm.add('cost_entries', { project_id: job.id, source: 'xero' })
    await firm.add('cost_entries', { project_id: job.id, source: 'manual', cost_code_id: code.id })
    await firm.add('cost_entries', { project_id: holding.id, source: 'manual' })
    await firm.add('progress_claims', { project_id: job.id, source: 'xero', claim_date: '2026-03-02' })
    await firm.add('progress_claims', { project_id: job.id, claim_date: '2026-03-01' })
    for (const status of ['approved', 'draft', 'on_hold', 'rejected']) {
      await firm.add('variations', { project_id: job.id, status })
    }

    const rows = await load('')
    expect(rows.cost_entries).toMatchObject([
      { source: 'manual', cost_codes: { code: 'A1', name: 'Slab', cost_type: 'material', overhead_category: null } },
    ])
    expect(rows.claims.map(({ claim_date }) => claim_date)).toEqual(['2026-03-01', '2026-03-02'])
    expect(rows.approved_variations).toHaveLength(1)
    expect(rows.open_variations.map(({ status }) => status).sort()).toEqual(['draft', 'on_hold'])
    expect(rows.notes).toHaveLength(2)
  })

  test('every cost is there, held copies with their mark', async () => {
    const job = await firm.add('projects', { name: 'Bay St' })
    const bill = await firm.add('cost_entries', { project_id: job.id, amount: 5 })
    const copy = { organisation_id: firm.id, project_id: job.id, amount: 5, duplicate_of: bill.id }
    expect((await firm.admin.from('cost_entries').insert(Array(1000).fill(copy))).error).toBeNull()
    const { cost_entries } = await load()
    expect(cost_entries).toHaveLength(1001)
    expect(cost_entries.filter(countableCostEntry).map(({ id }) => id)).toEqual([bill.id])
  })

  test('a firm without jobs has its settings and no rows', async () => {
    expect(await load()).toMatchObject({ projects: [], cost_entries: [], org_country: 'AU', notes: [] })
  })
})

describe('one job', () => {
  test('a practice job shows its rows, with a note', async () => {
    const job = await firm.add('projects', { is_sandbox: true, status: 'archived' })
    await firm.add('projects', { name: 'Another' })
    await firm.add('cost_entries', { project_id: job.id })
    const rows = await load(job.id)
    expect(rows.projects).toHaveLength(1)
    expect(rows.cost_entries).toHaveLength(1)
    expect(rows.notes).toEqual([expect.stringMatching(/^This is a SANDBOX project/)])
  })

  test('a credit that a person has given up stays given up in its reports', async () => {
    const { id: project_id } = await firm.add('projects', {})
    await firm.add('budget_lines', { project_id, estimated_cost: 5000, forecast_cost: 5000 })
    await firm.add('budget_lines', { project_id, estimated_cost: -1000, forecast_cost: 0, forecast_basis: 'manual' })
    const { claims, cost_entries, budget_lines } = await load(project_id)
    expect(projectProfitAndLoss({ claims, cost_entries, budget_lines }).costs.expected_final).toBe(5000)
  })

  test("another firm's job is not found", async () => {
    const theirs = await firm.add('projects', { organisation_id: firm.other.id })
    const failure = await load(theirs.id).catch((error: unknown) => error)
    expect(failure).toBeInstanceOf(ProjectNotInOrgError)
    expect(failure).toMatchObject({
      code: 'project_not_found',
      message: `Project ${theirs.id} not found in this organisation`,
    })
  })
})

/** The same database without some tables and columns ("cost_entries.hold_reason"), or with one read that fails. */
function olderDatabase({ lacks = [], fails }: { lacks?: string[]; fails?: RegExp }) {
  const answer = (code: string, message: string) => Response.json({ code, message }, { status: 400 })
  return createClient<Schema>('http://local.test', firm.publicKey, {
    accessToken: async () => firm.token('owner'),
    realtime: { transport: class {} as never },
    global: {
      fetch: async (input, init) => {
        const url = new URL(String(input))
        const table = url.pathname.split('/').at(-1) ?? ''
        if (fails?.test(decodeURIComponent(url.href))) return answer('57014', 'canceling statement')
        if (lacks.includes(table)) return answer('PGRST205', `Could not find the table '${table}'`)
        const columns = (url.searchParams.get('select') ?? '').split(/[,()]/)
        const missing = lacks.find((name) => columns.some((column) => name === `${table}.${column}`))
        return missing ? answer('42703', `column ${missing} does not exist`) : firm.fetch(url.href, init)
      },
    },
  })
}

describe('an older database', () => {
  test('gives what it has', async () => {
    const project_id = (await firm.add('projects', { status: 'archived', source: 'overhead' })).id
    const { id } = await firm.add('projects', { name: 'Bay St' })
    await firm.add('cost_entries', { project_id: id, amount: 5, hold_reason: 'Possible duplicate', withheld_amount: 1 })
    await firm.add('subcontractor_claims', { project_id: id, kind: 'final', withheld_amount: 47 })
    const read = (...lacks: string[]) => loadFinanceReportRows(olderDatabase({ lacks }), firm.id)

    const first = await read('cost_entries.duplicate_of', 'subcontractor_claims.withheld_amount', 'credit_notes')
    expect(first.cost_entries).toMatchObject([{ hold_reason: 'Possible duplicate' }])
    expect(first.subcontractor_claims).toMatchObject([{ kind: 'final' }])
    expect(first.notes).toEqual([
      'Credit notes are not available on this tenant yet, so none reduce the GST collected.',
    ])

    const second = await read(
      'cost_entries.paid_at',
      'subcontractor_claims.kind',
      'organisations.country',
      'projects.source',
      'business_overheads.gst_treatment',
      'budget_lines.pct_complete',
    )
    expect(second.cost_entries).toMatchObject([{ amount: 5, cost_codes: null }])
    expect(second.subcontractor_claims).toMatchObject([{ withheld_amount: 47 }])
    expect(second.org_country).toBeNull()
    // No job is internal there, so the archived one is left out.
    expect(second.projects.map((project) => project.id)).not.toContain(project_id)
  })

  test.each([
    [{ lacks: ['subcontractor_claims.net_payable'] }, 'subcontractor_claims read failed: column'],
    [{ lacks: ['cost_entries'] }, 'cost_entries read failed: Could not find'],
    [{ fails: /organisations\?/ }, 'organisations read failed: canceling statement'],
    [{ fails: /variations\?.*on_hold/ }, 'variations read failed: canceling statement'],
    [{ fails: /budget_lines\?/ }, 'budget_lines read failed: canceling statement'],
  ])('never gives half a record: %o', async (faults, message) => {
    await firm.add('projects', {})
    await expect(loadFinanceReportRows(olderDatabase(faults), firm.id)).rejects.toThrow(message)
  })
})

import { describe, expect, test } from 'vitest'
import {
  orderCompanyByTask,
  releaseAwardedTrade,
  resolveTaskOwner,
  stampAwardedTrade,
  stampTaskOwners,
} from '@/domain/programme/task-owners'
import type { Row } from '@/domain/shared/tables'
import { clientOnBadLine } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const manager = firm.as('manager')

async function job() {
  const { id: projectId } = await firm.add('projects', { name: 'House' })
  const company = async (name: string, trade: string | null = null) => (await firm.add('companies', { name, trade })).id
  const task = async (name: string, values: Partial<Row<'programme_tasks'>> = {}) =>
    (await firm.add('programme_tasks', { project_id: projectId, name, trade: 'Electrical', ...values })).id
  const owned = async () => {
    const { data } = await firm.admin
      .from('programme_tasks')
      .select('name, responsible_company_id, responsible, updated_source, updated_source_label')
      .eq('project_id', projectId)
      .not('responsible_company_id', 'is', null)
      .order('name')
    return data ?? []
  }
  return { projectId, company, task, owned }
}

test('an award gives a company the open tasks of its trade, and a decline takes back what it still has', async () => {
  const { projectId, company, task, owned } = await job()
  const [sparks, rival] = [await company('Sparks'), await company('Rival')]
  const roughIn = await task('Rough-in')
  await task('Fit-off', { trade: 'Sparky' })
  await task('Taken', { responsible_company_id: rival })
  await task('Finished', { status: 'Done' })
  await task('Power on', { is_milestone: true })
  await task('By our crew', { responsible: 'org_direct' })
  await task('Clean up', { trade: 'General labour' })

  const award = { projectId, trade: 'Electrical', companyId: sparks, companyName: 'S'.repeat(150) }
  expect(await stampAwardedTrade(manager.db, manager.orgId, award)).toBe(2)
  const label = `Awarded to ${'S'.repeat(109)}`
  const stamp = { responsible_company_id: sparks, responsible: 'subcontractor', updated_source: 'work_order' }
  expect(await owned()).toMatchObject([
    { name: 'Fit-off', ...stamp, updated_source_label: label },
    { name: 'Rough-in', ...stamp },
    { name: 'Taken', responsible_company_id: rival },
  ])
  expect(await stampAwardedTrade(manager.db, manager.orgId, { ...award, trade: 'General labour' })).toBe(0)

  await firm.admin.from('programme_tasks').update({ responsible_company_id: rival }).eq('id', roughIn)
  expect(await releaseAwardedTrade(manager.db, manager.orgId, award)).toBe(1)
  expect((await owned()).map(({ name }) => name)).toEqual(['Rough-in', 'Taken'])
})

test.each([true, false])('tasks change hands also when the answer gets lost (written: %s)', async (arrives) => {
  const { projectId, company, task, owned } = await job()
  await task('Rough-in')
  const client = clientOnBadLine(firm, 'manager', { cut: 'every_other', arrives, writes: 0 })
  const award = { projectId, trade: 'Electrical', companyId: await company('Sparks') }
  expect(await stampAwardedTrade(client, manager.orgId, award)).toBe(1)
  expect(await releaseAwardedTrade(client, manager.orgId, award)).toBe(1)
  expect(await owned()).toEqual([])
})

test('a programme longer than a page and a batch is stamped to the end', async () => {
  const { projectId, company, owned } = await job()
  const sparks = await company('Sparks')
  await firm.admin.from('programme_tasks').insert(
    Array.from({ length: 1_100 }, (_, at) => ({
      organisation_id: manager.orgId,
      project_id: projectId,
      name: `Circuit ${at}`,
      trade: 'Electrical',
    })),
  )
  expect(await stampAwardedTrade(manager.db, manager.orgId, { projectId, trade: 'Sparky', companyId: sparks })).toBe(
    1_100,
  )
  expect((await owned())[0]?.updated_source_label).toBe('Awarded to a subcontractor')
})

test('engaged companies get the trade that they have alone', async () => {
  const { projectId, company, task, owned } = await job()
  const engage = async (companyId: string, trade: string | null, status = 'engaged') =>
    firm.add('subcontractor_engagements', { project_id: projectId, company_id: companyId, trade, status })
  const plumber = await company('Pipes', 'Plumbing')
  const [sparks, rival] = [await company('Sparks'), await company('Rival')]
  await engage(plumber, null)
  await engage(plumber, 'Plumber')
  await engage(sparks, 'Electrical')
  await engage(rival, 'Sparky')
  await engage(rival, 'Plumbing', 'declined')
  await task('Rough-in')
  await task('Fit-off')
  await task('Drains', { trade: 'Plumbing' })

  expect(await stampTaskOwners(manager.db, manager.orgId, projectId)).toEqual({ stamped: 1, ambiguous: ['electrical'] })
  expect(await owned()).toMatchObject([{ name: 'Drains', responsible_company_id: plumber }])
})

test('the other firm stamps nothing here', async () => {
  const { projectId, task } = await job()
  await task('Rough-in')
  const { db, orgId } = firm.as('outsider')
  expect(await stampAwardedTrade(db, orgId, { projectId, trade: 'Electrical', companyId: firm.other.id })).toBe(0)
})

describe('the owner of a task', () => {
  const byCompany = { company_id: 'co', crew: false, state: null, confidence: 'planned' }
  const crew = { company_id: null, crew: true, via: 'crew', state: null, confidence: 'planned' }
  test.each([
    ['a declined booking', { responsible_company_id: 'co' }, { booking: { state: 'declined' } }, null],
    [
      'a tentative booking',
      { responsible_company_id: 'other' },
      { booking: { state: 'tentative', company_id: 'co' } },
      { ...byCompany, via: 'booking', state: 'tentative', confidence: 'tentative' },
    ],
    ['a company of its own', { responsible_company_id: 'co' }, { orderCompanyId: 'x' }, { ...byCompany, via: 'task' }],
    ['an order', { responsible: 'subcontractor' }, { orderCompanyId: 'co' }, { ...byCompany, via: 'order' }],
    ['the council', { responsible: 'council', responsible_company_id: 'co' }, {}, null],
    ['nothing said', {}, {}, crew],
    ['our own crew', { responsible: 'org_direct' }, {}, crew],
    ['a subcontractor not yet found', { responsible: 'subcontractor' }, {}, null],
  ] as const)('%s', (_, task, options, owner) => expect(resolveTaskOwner(task, options)).toEqual(owner))

  test('comes from its first live order', () => {
    const order = (assignee: string | null, status = 'issued', type = 'company') => ({
      programme_task_id: 'a',
      assignee_id: assignee,
      assignee_type: type,
      status,
    })
    const orders = [
      order('drafted', 'draft'),
      order('yard', 'issued', 'supplier'),
      order(null),
      order('co'),
      order('x'),
    ]
    expect(orderCompanyByTask(orders)).toEqual(new Map([['a', 'co']]))
  })
})

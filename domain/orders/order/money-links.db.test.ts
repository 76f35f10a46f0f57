import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { billLinksOrRefuse, orderLinksOrRefuse, variationLinksOrRefuse } from '@/domain/orders/order/money-link-checks'
import { MoneyLinkError } from '@/domain/orders/order/money-links'
import type { Row } from '@/domain/shared/tables'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db, orgId } = firm.as('manager')

let job: Row<'projects'>
let electrical: Row<'cost_codes'>
let tiling: Row<'cost_codes'>
let power: Row<'budget_lines'>

beforeEach(async () => {
  job = await firm.add('projects', { name: 'House' })
  electrical = await firm.add('cost_codes', { code: '310', name: 'Electrical' })
  tiling = await firm.add('cost_codes', { code: '410', name: 'Tiling' })
  power = await firm.add('budget_lines', { project_id: job.id, trade: 'Electrical' })
})
afterEach(() => vi.unstubAllEnvs())

const refusalOf = (check: Promise<unknown>) =>
  check.then(
    () => null,
    (failure) => failure,
  )

test('an order gets the links that its section and its estimate lines tell', async () => {
  const walls = await firm.add('budget_lines', { project_id: job.id, trade: 'Walls', sort_order: 2 })
  await firm.add('estimate_items', { project_id: job.id, section: 'Walls', cost_code_id: tiling.id })
  const pending = { approval_status: 'pending', cost_code_id: electrical.id }
  await firm.add('estimate_items', { project_id: job.id, section: 'Walls', ...pending })
  expect(await orderLinksOrRefuse(db, orgId, job.id, { section: '2. Walls' })).toEqual({
    budget_line_id: walls.id,
    cost_code_id: tiling.id,
  })
})

test('an order that names nothing is refused, one from the accounts is not', async () => {
  const refused = await refusalOf(orderLinksOrRefuse(db, orgId, job.id, { section: 'Roof', scope: 'New sheets' }))
  expect(refused).toBeInstanceOf(MoneyLinkError)
  expect(refused).toMatchObject({
    name: 'MoneyLinkError',
    status: 422,
    code: 'money_links_required',
    message: expect.stringContaining('matches "Roof"'),
    result: { missing: ['trade', 'cost_code'], trade_choices: [{ id: power.id, trade: 'Electrical' }] },
  })
  expect(await orderLinksOrRefuse(db, orgId, job.id, { section: 'Roof', source: 'xero' })).toEqual({})
  vi.stubEnv('REQUIRE_MONEY_LINKS', 'Off')
  expect(await orderLinksOrRefuse(db, orgId, job.id, { section: 'Roof' })).toEqual({})
})

test('a bill takes the links of its order, when that is one of the same job', async () => {
  const links = { budget_line_id: power.id, cost_code_id: electrical.id }
  const order = await firm.add('work_orders', { project_id: job.id, ...links })
  const bill = { project_id: job.id, work_order_id: order.id, supplier_name: 'Acme' }
  expect(await billLinksOrRefuse(db, orgId, bill)).toEqual(links)
  expect(await billLinksOrRefuse(db, orgId, { ...bill, ...links })).toEqual({})

  const otherJob = await firm.add('projects', { name: 'Shed' })
  const elsewhere = await firm.add('work_orders', { project_id: otherJob.id, ...links })
  expect(await refusalOf(billLinksOrRefuse(db, orgId, { ...bill, work_order_id: elsewhere.id }))).toBeInstanceOf(
    MoneyLinkError,
  )
})

test('the lines of a variation get their codes, and it gets the one that they share', async () => {
  const lines = [
    { kind: 'item', description: 'Power points', section: 'Electrical' },
    { kind: 'item', description: 'Board', cost_code_id: electrical.id },
  ]
  const variation = { project_id: job.id, estimate_lines: lines }
  const code = { cost_code_id: electrical.id, cost_code: '310 Electrical' }
  expect(await variationLinksOrRefuse(db, orgId, variation)).toEqual({
    cost_code_id: electrical.id,
    estimate_lines: [{ ...lines[0], ...code }, lines[1]],
  })
  const mixed = [...lines, { kind: 'item', description: 'Tiling of the bath' }]
  expect(await variationLinksOrRefuse(db, orgId, { ...variation, estimate_lines: mixed })).toEqual({
    estimate_lines: [
      { ...lines[0], ...code },
      lines[1],
      { ...mixed[2], cost_code_id: tiling.id, cost_code: '410 Tiling' },
    ],
  })
  expect(await variationLinksOrRefuse(db, orgId, { ...variation, cost_code_id: tiling.id })).toEqual({})
})

test('a variation without item lines is coded as a whole', async () => {
  const variation = { project_id: job.id, title: 'More lights', description: 'Electrical work in the shed' }
  expect(await variationLinksOrRefuse(db, orgId, variation)).toEqual({ cost_code_id: electrical.id })
  const refused = await refusalOf(variationLinksOrRefuse(db, orgId, { project_id: job.id, title: 'Roof' }))
  expect(refused.message).toBe(
    'This variation needs a cost code before it goes to the client or is approved: none could be worked out for ' +
      '"Roof" — name its trade (the Linked Scope Section, e.g. the budget\'s trade name) or pick a cost code ' +
      '(closest: 310 Electrical, 410 Tiling).',
  )
})

test('of many lines without a code, four are named', async () => {
  const estimate_lines = [1, 2, 3, 4, 5, 6].map((number) => ({ kind: 'item', description: `Work ${number}` }))
  const refused = await refusalOf(variationLinksOrRefuse(db, orgId, { project_id: job.id, estimate_lines }))
  expect(refused.message).toContain('for "Work 1", "Work 2", "Work 3", "Work 4", and 2 more — name its trade')
  await firm.admin.from('cost_codes').delete().eq('organisation_id', orgId)
  expect(await variationLinksOrRefuse(db, orgId, { project_id: job.id, estimate_lines })).toEqual({})
})

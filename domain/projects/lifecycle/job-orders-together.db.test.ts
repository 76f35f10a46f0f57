import { beforeEach, describe, expect, test, vi } from 'vitest'
import { countableCostEntry } from '@/domain/finance/cost-rules'
import {
  afterCostChange,
  afterWorkOrderStatusChange,
  appendWorkOrderLine,
  approveDayworkWeek,
  approveWorkOrderVariation,
  createWorkOrder,
  deleteWorkOrder,
  issueWorkOrderOrTender,
  type NewWorkOrder,
  proposeWorkOrderVariation,
  reconcileLinesToValue,
  setWorkOrderLines,
  transitionWorkOrder,
  updateWorkOrder,
} from '@/domain/orders'
import { addOrderRateLine } from '@/domain/orders/daywork/order-rate-lines'
import { recordDelivery } from '@/domain/procurement/record-delivery'
import type { Database } from '@/domain/shared/context'
import { groupBy } from '@/domain/shared/lists'
import { numberOrZero } from '@/domain/shared/numbers'
import type { Row, Tables } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'
import { awardTender } from '@/domain/tenders/award-tender'
import { declineTender } from '@/domain/tenders/decline-tender'
import { type BadLine, clientOnBadLine } from '@/tests/failing-client'
import { type PersonName, testFirm } from '@/tests/firm'

/** Orders, tenders, receipts and bills of one job, by several people at once and over a line that loses answers. */

const firm = await testFirm()
const TRADES = ['Electrical', 'Solar', 'Plumbing']
const LINES = [
  { description: 'Board', unit_price: 700 },
  { description: 'Cable', qty: 10, unit_price: 30 },
]

let job: Row<'projects'>
let budget: Row<'budget_lines'>[]
let companies: Row<'companies'>[]
let quote: Row<'documents'>

async function setUp(): Promise<void> {
  job = await firm.add('projects', { name: 'House', project_number: '1042', status: 'in_progress' })
  budget = await Promise.all(TRADES.map((trade) => firm.add('budget_lines', { project_id: job.id, trade })))
  companies = await Promise.all(
    ['Boreal', 'Other'].map((name) => firm.add('companies', { name, email: `${name}@x.test` })),
  )
  quote = await firm.add('documents', { project_id: job.id, name: 'Quote.pdf' })
  const settings = { finance: { automation: { auto_issue_awarded_work_orders: true } } }
  await firm.admin.from('organisations').update({ settings }).eq('id', firm.id)
}
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  await setUp()
})

const contextOf = (person: PersonName, db: Database = firm.as(person).db) => ({
  ...firm.as(person),
  db,
  actorUserId: firm.people[person],
  actor: { userId: firm.people[person], name: 'Max', email: 'max@firm.test' },
  origin: 'https://pm.test',
  sendMail: async () => ({ ok: true }),
})
type Context = ReturnType<typeof contextOf>

const all = async <T extends keyof Tables>(table: T): Promise<Row<T>[]> =>
  ((
    await firm.admin
      .from(table as 'projects')
      .select('*')
      .order('id')
  ).data ?? []) as unknown as Row<T>[]
const total = <T>(rows: readonly T[], amount: (row: T) => unknown): number =>
  Math.round(rows.reduce((sum, row) => sum + numberOrZero(amount(row)), 0) * 100) / 100

const createOrder = (context: Context, more: Partial<NewWorkOrder> = {}) =>
  createWorkOrder(context, {
    project_id: job.id,
    assignee_type: 'subcontractor',
    assignee_id: companies[0]?.id ?? '',
    section: 'Electrical',
    status: 'issued',
    quote_document_ids: [quote.id],
    ...more,
  })
async function addTender(company: Row<'companies'> | undefined, section: string, price = 10_000) {
  const send = await firm.add('work_order_sends', {
    project_id: job.id,
    send_type: 'tender',
    status: 'quoted',
    assignee_type: 'subcontractor',
    assignee_id: company?.id,
    recipient_name: company?.name,
    section,
    quoted_amount: price,
    reply_token: newId(),
  })
  const submission = await firm.add('tender_submissions', { work_order_send_id: send.id, price, status: 'submitted' })
  const source = { source_type: 'tender_submission', source_id: submission.id }
  await firm.add('documents', { project_id: job.id, name: 'Quote.pdf', ...source })
  return { project_id: job.id, send_id: send.id }
}

/** What the figures that are kept say, and what the orders, tenders and bills behind them come to. */
async function figures() {
  const [orders, lines, costs, sends, engagements] = await Promise.all([
    all('work_orders'),
    all('work_order_lines'),
    all('cost_entries'),
    all('work_order_sends'),
    all('subcontractor_engagements'),
  ])
  const linesOf = groupBy(lines, (line) => line.work_order_id)
  const costsOf = groupBy(
    costs.filter((cost) => !cost.voided_at),
    (cost) => cost.work_order_id,
  )
  const live = orders.filter(({ status }) => status !== 'draft' && status !== 'cancelled')
  const parts = live.flatMap((order): Pick<Row<'work_order_lines'>, 'budget_line_id' | 'amount'>[] => {
    return linesOf.get(order.id) ?? [{ budget_line_id: order.budget_line_id, amount: order.value }]
  })
  const awards = groupBy(
    sends.filter(({ status }) => status === 'accepted'),
    (send) => send.assignee_id,
  )
  const worth = (send: Row<'work_order_sends'>) =>
    orders.find(({ id, status }) => id === send.work_order_id && status !== 'cancelled')?.value ?? send.awarded_amount
  const completionOf = ({ id }: Row<'work_orders'>) =>
    total(costsOf.get(id) ?? [], (cost) => (cost.source === 'work_order' ? cost.amount : 0))
  const unbilled = ({ id, status, value }: Row<'work_orders'>) => {
    const billed = total(costsOf.get(id) ?? [], (cost) => (cost.source === 'work_order' ? 0 : cost.amount))
    return status === 'completed' ? Math.max(0, numberOrZero(value) - billed) : 0
  }
  const awarded = engagements.filter(({ contract_amount }) => contract_amount !== null)
  const stored = {
    numbers: new Set(orders.map(({ po_number }) => po_number)).size,
    values: orders.map(({ value }) => value),
    completion: orders.map(completionOf),
    budget: (await all('budget_lines')).map((line) => [line.committed_cost ?? 0, line.actual_cost ?? 0]),
    engaged: awarded.map(({ contract_amount }) => contract_amount),
    onSite: awarded.map(({ awarded_at }) => awarded_at !== null),
  }
  const due = {
    numbers: orders.length,
    values: orders.map(({ id, value }) =>
      linesOf.has(id) ? total(linesOf.get(id) ?? [], (line) => line.amount) : value,
    ),
    completion: orders.map(unbilled),
    budget: (await all('budget_lines')).map(({ id }) => [
      total(
        parts.filter((part) => part.budget_line_id === id),
        (part) => part.amount,
      ),
      total(
        costs.filter((cost) => cost.budget_line_id === id && countableCostEntry(cost)),
        (cost) => cost.amount,
      ),
    ]),
    engaged: awarded.map(({ company_id }) => total(awards.get(company_id ?? '') ?? [], worth)),
    onSite: awarded.map(({ company_id }) => awards.has(company_id ?? '')),
  }
  return { stored, due }
}

// Several people ------------------------------------------------------------------------------------------------------

/** The same numbers each time. */
function numbersFrom(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
}

test.each([1, 2])('whatever people do at once, all figures say the same (%i)', async (seed) => {
  const pick = numbersFrom(seed * 7919)
  const one = <T>(rows: readonly T[]): T => rows[pick(rows.length)] ?? expect.fail()
  const anOrder = async () => one(await all('work_orders'))
  const aTender = async () => {
    const send = one((await all('work_order_sends')).filter(({ send_type }) => send_type === 'tender'))
    return { project_id: job.id, send_id: send.id }
  }
  const bill = async (context: Context, change: Partial<Row<'cost_entries'>>, cost: Row<'cost_entries'>) => {
    await firm.admin.from('cost_entries').update(change).eq('id', cost.id)
    await afterCostChange(context, [cost])
  }
  const actions: ((context: Context) => Promise<unknown>)[] = [
    (context) => createOrder(context, { section: one(TRADES), ...(pick(2) ? { lines: LINES } : { value: 900 }) }),
    async (context) => {
      const { id } = await anOrder()
      const status = one(['issued', 'accepted', 'in_progress', 'completed', 'completed', 'cancelled'])
      const { row, statusChanged } = await updateWorkOrder(context, id, { status })
      await afterWorkOrderStatusChange(context, row, statusChanged)
    },
    async (context) => transitionWorkOrder(context, (await anOrder()).id, 'draft', { from: ['issued', 'accepted'] }),
    async (context) => updateWorkOrder(context, (await anOrder()).id, { budget_line_id: one(budget).id }),
    async (context) =>
      setWorkOrderLines(context, (await anOrder()).id, [...LINES, { description: 'Fan', unit_price: 50 }]),
    async (context) => appendWorkOrderLine(context, (await anOrder()).id, { description: 'More', unit_price: 40 }),
    async (context) => reconcileLinesToValue(context, (await anOrder()).id, 800 + pick(5) * 100),
    async (context) => {
      const change = { title: 'Change', reason: 'other', amount: one([300, -200]) }
      const { id } = await proposeWorkOrderVariation(context, { work_order_id: (await anOrder()).id, ...change })
      await approveWorkOrderVariation(context, id)
    },
    async (context) => {
      const line = one(await all('work_order_lines'))
      const lines = [{ work_order_line_id: line.id, qty_received: 1 }]
      await recordDelivery(context, { workOrderId: line.work_order_id, receivedOn: '2026-03-09', lines })
    },
    async (context) => {
      const { id, budget_line_id } = await anOrder()
      const added = { project_id: job.id, work_order_id: id, budget_line_id, amount: one([100, 1500]) }
      await bill(context, { approved: pick(2) > 0 }, await firm.add('cost_entries', { ...added, source: 'receipt' }))
    },
    async (context) => {
      const bills = (await all('cost_entries')).filter(({ source }) => source !== 'work_order')
      await bill(context, one([{ approved: true }, { voided_at: '2026-03-10' }]), one(bills))
    },
    async (context) => pick(2) && deleteWorkOrder(context, (await anOrder()).id),
    async () => addTender(one(companies), one(TRADES), 9000 + pick(4) * 500),
    async (context) => awardTender(context, await aTender()),
    async (context) => awardTender(context, await aTender()),
    async (context) => declineTender(context, await aTender()),
  ]
  for (const section of TRADES) await addTender(one(companies), section)
  for (let round = 0; round < 12; round++) {
    const together = (['manager', 'owner', 'estimator', 'manager'] as const).map((who) => one(actions)(contextOf(who)))
    await Promise.allSettled(together)
    const { stored, due } = await figures()
    expect(stored).toEqual(due)
  }
})

// A bad line ----------------------------------------------------------------------------------------------------------

describe('a write whose answer is lost, or that never arrives, changes nothing of', () => {
  type Run = (context: Context) => Promise<unknown>

  const daywork = async (more: Partial<NewWorkOrder>): Promise<Run> => {
    const { row } = await createOrder(contextOf('manager'), more)
    await addOrderRateLine(contextOf('manager'), { workOrderId: row.id, rateKind: 'normal', unitPrice: 80 })
    const hours = { start_time: '2026-03-01T21:00:00Z', end_time: '2026-03-02T04:00:00Z', daywork: true }
    const { id } = await firm.add('shifts', {
      project_id: job.id,
      subcontractor_company_id: companies[0]?.id,
      ...hours,
    })
    const week = { projectId: job.id, workOrderId: row.id, weekStart: '2026-03-02', shiftIds: [id] }
    const approval = { ...week, timeZone: 'Australia/Brisbane', approvedBy: firm.people.manager }
    return (context) => approveDayworkWeek(context, approval)
  }
  const variation = async (more: Partial<NewWorkOrder>): Promise<Run> => {
    const { row } = await createOrder(contextOf('manager'), more)
    return async (context) => {
      const change = { work_order_id: row.id, title: 'Change', reason: 'other', amount: 300 }
      await approveWorkOrderVariation(context, (await proposeWorkOrderVariation(context, change)).id)
    }
  }
  const scenes: [string, () => Promise<Run>][] = [
    ['a new order', async () => (context) => createOrder(context, { status: 'completed', lines: LINES })],
    [
      'an order that is sent',
      async () => async (context) => {
        const order = { section: 'Electrical', scope: 'All', value: 900, quote_document_ids: [quote.id] }
        const recipients = [{ id: companies[0]?.id }]
        const { results } = await issueWorkOrderOrTender(context, { project_id: job.id, recipients, ...order })
        expect(results[0]?.error).toBeUndefined()
      },
    ],
    [
      'an order that is reopened, and deleted',
      async () => {
        const { row } = await createOrder(contextOf('manager'), { status: 'completed', value: 900 })
        return async (context) => {
          await updateWorkOrder(context, row.id, { status: 'issued' })
          await deleteWorkOrder(context, row.id)
        }
      },
    ],
    ['a variation on lines', () => variation({ lines: LINES })],
    ['a variation on a lump sum', () => variation({ value: 900, status: 'completed' })],
    ['daywork that is paid by rates', () => daywork({ pricing_basis: 'schedule_of_rates' })],
    [
      'an award, and its decline',
      async () => {
        const tender = await addTender(companies[0], 'Solar')
        return async (context) => {
          await awardTender(context, tender)
          await declineTender(context, tender)
        }
      },
    ],
  ]

  /** All that is there in the end. Ids differ each time, and so does the order of the rows. */
  async function outcome() {
    const { stored, due } = await figures()
    expect(stored).toEqual(due)
    const rows = {
      ...stored,
      statuses: (await all('work_orders')).map(({ status }) => status),
      lines: (await all('work_order_lines')).map(({ amount, received_qty }) => [amount, received_qty]),
      sends: (await all('work_order_sends')).map(({ status, awarded_amount }) => [status, awarded_amount]),
      variations: (await all('work_order_variations')).map(({ status, value_after }) => [status, value_after]),
      dockets: (await all('daywork_dockets')).map((docket) => [
        docket.status,
        !!(docket.delivery_id ?? docket.variation_id),
      ]),
      docketed: (await all('shifts')).map(({ daywork_docket_id }) => daywork_docket_id !== null),
      receipts: (await all('work_order_deliveries')).map(({ complete }) => complete),
      tasks: (await all('project_tasks')).map(({ title }) => title),
    }
    return Object.entries(rows).map(([what, list]) => `${what}: ${[list].flat().map(String).sort().join('; ')}`)
  }

  test.each(scenes)('%s', { timeout: 60_000 }, async (_, scene) => {
    const calm: BadLine = { cut: 0, arrives: true, writes: 0 }
    await (await scene())(contextOf('manager', clientOnBadLine(firm, 'manager', calm)))
    const expected = await outcome()
    for (let cut = 1; cut <= calm.writes; cut++) {
      await testFirm()
      await setUp()
      const run = await scene()
      await run(contextOf('manager', clientOnBadLine(firm, 'manager', { cut, arrives: cut % 4 > 0, writes: 0 })))
      expect(await outcome(), `write ${cut}`).toEqual(expected)
    }
  })
})

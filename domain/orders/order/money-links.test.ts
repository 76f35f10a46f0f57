import { afterEach, expect, test, vi } from 'vitest'
import { variationLinksDue } from '@/domain/orders/order/money-link-checks'
import {
  type MoneyLinkContext,
  moneyLinksRequired,
  resolveMoneyLinks,
  type WantedLinks,
} from '@/domain/orders/order/money-links'

afterEach(() => vi.unstubAllEnvs())

const job: MoneyLinkContext = {
  budgetLines: [
    { id: 'power', trade: 'Electrical', cost_code_id: 'A' },
    { id: 'pipes', trade: 'Plumbing', kind: 'trade', cost_code_id: 'B' },
    { id: 'drains', trade: 'Drainage', cost_code_id: 'B' },
    { id: 'tiles', trade: 'Tiling' },
    { id: 'risk', trade: 'Contingency', kind: 'risk', cost_code_id: 'A' },
    { id: 'own', trade: 'Pool', kind: 'variation', variation_id: 'v', cost_code_id: 'P' },
  ],
  items: [{ section: 'Tiling', cost_code_id: 'C' }],
  costCodes: [
    { id: 'A', code: '310', name: 'Electrical', trade_code: 'electrical' },
    { id: 'B', code: '320', name: 'Hydraulics', trade_code: 'plumbing' },
    { id: 'C', code: '410', name: 'Wall finishes', trade_code: null },
    { id: 'P', code: '900', name: 'Pools', trade_code: 'pool' },
  ],
}

test.each<[string, WantedLinks, string, string, object]>([
  ['its own ids', { budgetLineId: 'power', costCodeId: 'A' }, 'power', 'A', {}],
  ['its line, which has a code', { budgetLineId: 'pipes', costCodeId: 'gone' }, 'pipes', 'B', { cost_code_id: 'B' }],
  ['the line of a variation', { budgetLineId: 'own' }, 'own', 'P', { cost_code_id: 'P' }],
  [
    'its section, whose estimate lines have a code',
    { sectionText: '4. Tiling' },
    'tiles',
    'C',
    { budget_line_id: 'tiles', cost_code_id: 'C' },
  ],
  [
    'its section, not the risk money it names',
    { budgetLineId: 'risk', sectionText: 'Electrical', costCodeId: 'A' },
    'power',
    'A',
    { budget_line_id: 'power' },
  ],
  ['a code on one line only', { costCodeId: 'C' }, 'tiles', 'C', { budget_line_id: 'tiles' }],
  [
    'its description',
    { description: 'New electrical board' },
    'power',
    'A',
    { budget_line_id: 'power', cost_code_id: 'A' },
  ],
])('trade and code from %s', (_, wanted, budget_line_id, cost_code_id, filled) => {
  expect(resolveMoneyLinks(job, wanted, 'order')).toEqual({ ok: true, budget_line_id, cost_code_id, filled })
})

test('the classifier is asked last, and "general" is no answer', () => {
  const classify = vi.fn((): string => 'electrical')
  const wanted = { sectionText: 'Boards', description: 'Switch gear' }
  expect(resolveMoneyLinks({ ...job, classify }, wanted, 'order')).toMatchObject({ cost_code_id: 'A' })
  expect(classify).toHaveBeenCalledWith({ section_name: 'Boards', description: 'Switch gear' })
  const codes = job.costCodes.map((code) => ({ ...code, trade_code: 'general' }))
  const general = { ...job, costCodes: codes, classify: () => 'general' }
  expect(resolveMoneyLinks(general, wanted, 'order')).toMatchObject({ missing: ['trade', 'cost_code'] })
})

test('a code on two lines names no trade', () => {
  expect(resolveMoneyLinks(job, { costCodeId: 'B', sectionText: ' Roof ' }, 'bill')).toEqual({
    ok: false,
    missing: ['trade'],
    error:
      'This bill needs its trade and cost code before it is approved: no trade on this job\'s budget matches "Roof" — ' +
      'pick one of Drainage, Electrical, Plumbing, Tiling.',
    trade_choices: [
      { id: 'drains', trade: 'Drainage' },
      { id: 'power', trade: 'Electrical' },
      { id: 'pipes', trade: 'Plumbing' },
      { id: 'tiles', trade: 'Tiling' },
    ],
    code_choices: [
      { id: 'A', label: '310 Electrical' },
      { id: 'B', label: '320 Hydraulics' },
      { id: 'C', label: '410 Wall finishes' },
      { id: 'P', label: '900 Pools' },
    ],
  })
})

test('both reasons, eight trades of nine, and codes with a word of the section first', () => {
  const budgetLines = [...'ihgfedcba'].map((letter) => ({ id: letter, trade: `${letter}-work` }))
  const links = resolveMoneyLinks({ ...job, budgetLines }, { sectionText: 'Outer walls' }, 'order')
  expect(links).toMatchObject({
    error:
      "This order needs its trade and cost code before it commits money: no trade on this job's budget matches " +
      '"Outer walls" — pick one of a-work, b-work, c-work, d-work, e-work, f-work, g-work, h-work, …; ' +
      'no cost code could be worked out for "Outer walls" — name one (closest: 410 Wall finishes, 310 Electrical, ' +
      "320 Hydraulics, 900 Pools), or set the trade line's code on Job Costs.",
  })
})

test('a job without a budget needs no trade, a firm without codes no code', () => {
  const noBudget = resolveMoneyLinks({ ...job, budgetLines: [] }, { sectionText: 'Roof' }, 'order')
  expect(noBudget).toMatchObject({ ok: false, missing: ['cost_code'] })
  const nothing = { budgetLines: [], items: [], costCodes: [] }
  expect(resolveMoneyLinks(nothing, {}, 'order')).toEqual({
    ok: true,
    budget_line_id: null,
    cost_code_id: null,
    filled: {},
  })
})

test.each([
  ['OFF', false],
  ['false', true],
  ['', true],
])('REQUIRE_MONEY_LINKS "%s"', (setting, required) => {
  vi.stubEnv('REQUIRE_MONEY_LINKS', setting)
  expect(moneyLinksRequired()).toBe(required)
})

test.each([
  ['draft', 'approved', true],
  ['submitted_to_client', 'approved', true],
  ['approved', 'approved', false],
  ['draft', 'on_hold', false],
  ['approved', null, false],
])('a variation from %s to %s', (previous, next, due) => {
  expect(variationLinksDue(previous, next)).toBe(due)
})

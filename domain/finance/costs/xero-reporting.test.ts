import { expect, it } from 'vitest'
import {
  DEFAULT_XERO_REPORTING,
  mergeXeroReporting,
  resolveXeroReporting,
  validateXeroReportingPatch,
  xeroReportingFilter,
} from '@/domain/finance/costs/xero-reporting'

const settingsWith = (reporting: object) => ({ finance: { xero: { reporting } } })

it('stored settings that make no sense give the defaults', () => {
  for (const from_date of ['2026-03-01T00:00', '2026/03/01', '2026-13-01', '2026-02-30', 5]) {
    expect(resolveXeroReporting(settingsWith({ from_date, include_bills: 'no' }))).toEqual(DEFAULT_XERO_REPORTING)
  }
  for (const settings of [null, {}, { finance: null }, { finance: { xero: {} } }]) {
    expect(resolveXeroReporting(settings)).toEqual(DEFAULT_XERO_REPORTING)
  }
})

it('a change is checked key by key and laid over what is stored', () => {
  expect(
    validateXeroReportingPatch({ include_bills: 'no', from_date: 'soon', include_invoices: false, other: 1 }),
  ).toEqual({
    patch: { include_invoices: false },
    errors: ['include_bills must be true or false', 'from_date must be a date (YYYY-MM-DD) or empty'],
  })
  expect(validateXeroReportingPatch(undefined)).toEqual({ patch: {}, errors: [] })
  const { patch } = validateXeroReportingPatch({ from_date: '' })
  expect(mergeXeroReporting({ from_date: '2026-03-01', include_bills: false }, patch)).toEqual({
    ...DEFAULT_XERO_REPORTING,
    include_bills: false,
  })
})

it('all counts by default', () => {
  const filter = xeroReportingFilter(DEFAULT_XERO_REPORTING, ['holding'])
  expect(filter).toMatchObject({ notes: [], active: false })
  expect(filter.costEntry({ project_id: 'holding', source: 'xero', created_at: '2020-01-01' })).toBe(true)
})

it('rows from Xero count from a day on', () => {
  const { claim, costEntry, notes } = xeroReportingFilter({ ...DEFAULT_XERO_REPORTING, from_date: '2026-03-01' })
  expect(notes).toEqual(['Xero documents dated before 2026-03-01 are left out (Xero data settings).'])
  expect(claim({ source: 'xero' })).toBe(true)
  expect(claim({ source: 'xero', claim_date: '2026-03-01' })).toBe(true)
  expect(claim({ source: 'xero', claim_date: null, issue_date: '2026-02-28' })).toBe(false)
  expect(claim({ source: 'manual', claim_date: '2026-02-28' })).toBe(true)
  expect(costEntry({ source: 'xero', created_at: '2026-03-01T00:10:00+00:00' })).toBe(true)
})

it('a switch leaves out its own kind, and the holding job all that is on it', () => {
  const { claim, costEntry, workOrder, notes } = xeroReportingFilter(
    { ...DEFAULT_XERO_REPORTING, include_bills: false, include_holding: false },
    ['holding'],
  )
  expect(notes).toEqual([
    'Bills pulled from Xero are left out (Xero data settings).',
    'Documents still on the Xero holding job are left out (Xero data settings).',
  ])
  expect([claim, costEntry, workOrder].map((counts) => counts({ source: 'xero', project_id: 'a' }))).toEqual([
    true,
    false,
    true,
  ])
  expect(costEntry({ source: 'manual', project_id: 'holding' })).toBe(false)
})

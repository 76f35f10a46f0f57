import { financeBlock } from '@/domain/finance/stored-values'
import { dayOf, isCalendarDay } from '@/domain/shared/days'
import { asRecord } from '@/domain/shared/schema'

/*
 * A firm that keeps its books in Xero gets some of its claims, bills and orders from there. Its settings say which of
 * them count in the finance figures, and from which day on.
 */

export interface XeroReporting {
  include_invoices: boolean
  include_bills: boolean
  include_purchase_orders: boolean
  /** When this is off, every row on a holding job is left out: documents wait there to be moved to their own job. */
  include_holding: boolean
  /** Documents from Xero dated before this day are left out. */
  from_date: string | null
}

export const DEFAULT_XERO_REPORTING: Readonly<XeroReporting> = {
  include_invoices: true,
  include_bills: true,
  include_purchase_orders: true,
  include_holding: true,
  from_date: null,
}

const SWITCHES = ['include_invoices', 'include_bills', 'include_purchase_orders', 'include_holding'] as const

type StoredReporting = Partial<Record<keyof XeroReporting, unknown>>

function readReporting(stored: StoredReporting | null | undefined): XeroReporting {
  const reporting = { ...DEFAULT_XERO_REPORTING }
  for (const key of SWITCHES) {
    const value = stored?.[key]
    if (typeof value === 'boolean') reporting[key] = value
  }
  if (isCalendarDay(stored?.from_date)) reporting.from_date = stored.from_date
  return reporting
}

/** Reads the reporting settings from the organisation's settings document. */
export function resolveXeroReporting(settings: unknown): XeroReporting {
  return readReporting(asRecord(financeBlock(settings, 'xero')?.reporting))
}

/** Every key that the change carries is looked at, so one call names all errors. */
export function validateXeroReportingPatch(input: unknown): { patch: Partial<XeroReporting>; errors: string[] } {
  const change = (input ?? {}) as StoredReporting
  const patch: Partial<XeroReporting> = {}
  const errors: string[] = []
  for (const key of SWITCHES) {
    if (!Object.hasOwn(change, key)) continue
    const value = change[key]
    if (typeof value === 'boolean') patch[key] = value
    else errors.push(`${key} must be true or false`)
  }
  if (Object.hasOwn(change, 'from_date')) {
    const day = change.from_date
    if (day === null || day === '') patch.from_date = null
    else if (isCalendarDay(day)) patch.from_date = day
    else errors.push('from_date must be a date (YYYY-MM-DD) or empty')
  }
  return { patch, errors }
}

/** The block to store: what is stored now, with the change laid over it. */
export const mergeXeroReporting = (stored: unknown, patch: Partial<XeroReporting>): XeroReporting => ({
  ...readReporting(stored as StoredReporting | null | undefined),
  ...patch,
})

interface SourcedRow {
  project_id?: string | null
  source?: string | null
}

type Day = string | null | undefined

/** Each rule answers whether a row counts. */
export interface XeroReportingFilter {
  claim: (row: SourcedRow & { claim_date?: Day; issue_date?: Day }) => boolean
  costEntry: (row: SourcedRow & { invoice_date?: Day; created_at?: Day }) => boolean
  workOrder: (row: SourcedRow & { issued_date?: Day; created_at?: Day }) => boolean
  /** Sentences that say what is left out. */
  notes: string[]
  active: boolean
}

export function xeroReportingFilter(
  reporting: XeroReporting,
  holdingProjectIds: Iterable<string> = [],
): XeroReportingFilter {
  const holding = new Set(holdingProjectIds)
  const { from_date: firstDay } = reporting
  const leftOut = [
    !reporting.include_invoices && 'Invoices raised in Xero',
    !reporting.include_bills && 'Bills pulled from Xero',
    !reporting.include_purchase_orders && 'Purchase orders raised in Xero',
    !reporting.include_holding && 'Documents still on the Xero holding job',
    firstDay && `Xero documents dated before ${firstDay}`,
  ]
  const notes = leftOut.flatMap((what) => (what ? [`${what} are left out (Xero data settings).`] : []))

  const counts = (row: SourcedRow, isIncluded: boolean, stamp: Day): boolean => {
    if (!reporting.include_holding && row.project_id && holding.has(row.project_id)) return false
    if (row.source !== 'xero') return true
    // Day texts sort by date. An undated row counts.
    return isIncluded && !(firstDay && stamp && dayOf(stamp) < firstDay)
  }
  return {
    claim: (row) => counts(row, reporting.include_invoices, row.claim_date ?? row.issue_date),
    costEntry: (row) => counts(row, reporting.include_bills, row.invoice_date || row.created_at),
    workOrder: (row) => counts(row, reporting.include_purchase_orders, row.issued_date || row.created_at),
    notes,
    active: notes.length > 0,
  }
}

import { isOneOf } from '@/domain/shared/lists'
import { asText } from '@/domain/shared/texts'

/*
 * The finance reports that a firm can ask for, in the order of the menu, with what each tells its reader about itself.
 */

export const FINANCE_REPORT_KINDS = [
  'pnl',
  'company_pnl',
  'aged_receivables',
  'aged_payables',
  'retention',
  'claims',
  'bills',
  'cash',
  'gst',
  'tpar',
] as const
export type FinanceReportKind = (typeof FINANCE_REPORT_KINDS)[number]

/** Kinds are compared as they are written. */
export const isFinanceReportKind = (value: unknown): value is FinanceReportKind =>
  isOneOf(FINANCE_REPORT_KINDS, asText(value))

export interface FinanceReportMeta {
  readonly title: string
  readonly blurb: string
  /** The report is about one job. Without one it covers all that have a contract. */
  readonly needs_project: boolean
}

export const FINANCE_REPORT_META: Readonly<Record<FinanceReportKind, FinanceReportMeta>> = {
  pnl: {
    title: 'Project profit & loss',
    blurb: 'Revenue recognised, cash received, actual and forecast cost, gross and forecast margin for one job.',
    needs_project: true,
  },
  company_pnl: {
    title: 'Company profit & loss',
    blurb:
      "Every job's revenue and direct cost, less the overheads — net profit, breakeven and the margin you need — for the financial year to date or a period.",
    needs_project: false,
  },
  aged_receivables: {
    title: 'Aged receivables',
    blurb: 'Who owes you, bucketed by how far past due — from your claims, not from Xero.',
    needs_project: false,
  },
  aged_payables: {
    title: 'Aged payables',
    blurb: 'What you owe suppliers and subbies, on the terms you have set per cost type.',
    needs_project: false,
  },
  retention: {
    title: 'Retention schedule',
    blurb: 'Retention held per project, what has been released at PC and final, and what is still outstanding.',
    needs_project: false,
  },
  claims: {
    title: 'Claims register',
    blurb:
      'Every progress claim and retention release (sales invoices in Xero) with its work value, GST, total, and what has been paid.',
    needs_project: false,
  },
  bills: {
    title: 'Bills register',
    blurb:
      'Every bill and other cost on your jobs, whether it counts as an actual yet (approved), and whether it has been paid.',
    needs_project: false,
  },
  cash: {
    title: 'Cash position',
    blurb: 'Receivables net of payables — the working-capital picture from your own books.',
    needs_project: false,
  },
  gst: {
    title: 'GST position',
    blurb:
      'GST collected on claims against GST paid on bills for the BAS period, on your basis — cash or accrual — and what to set aside for the ATO.',
    needs_project: false,
  },
  tpar: {
    title: 'Taxable payments (TPAR)',
    blurb:
      "What you paid each contractor in a financial year, for the ATO's Taxable Payments Annual Report — with the file to lodge.",
    needs_project: false,
  },
}

/** The reports that take a period. The others are about a day, or find their own period. */
export const PERIOD_REPORT_KINDS: readonly FinanceReportKind[] = ['pnl', 'company_pnl', 'claims', 'bills']

/** How the figures of each report are made, for its reader. */
export const FINANCE_REPORT_INPUTS: Readonly<Record<FinanceReportKind, readonly string[]>> = {
  pnl: [
    'Revenue: work value (ex GST, before retention) of submitted, approved and paid progress claims. Drafts, disputed claims and retention releases are shown separately.',
    'Cash received: amount_paid on each claim (mirrored from Xero); a claim marked paid before that existed counts as paid in full.',
    'Costs: manually entered bills, purchase orders and timesheets, plus any Xero bill, receipt or AI-read invoice a person has approved. Unapproved machine-read entries are excluded and their total is shown.',
    'Forecast cost: budget lines (never below actuals); with no budget, actuals stand in.',
    'Revised contract: contract sum plus approved variations.',
  ],
  company_pnl: [
    'Org-wide, for the financial year to date unless a period is given (the job filter does not apply). Revenue: work value (ex GST, before retention) of issued progress claims on every job, less credit notes. Direct cost: bills that count as actuals on every job. The Xero holding job is shown as unallocated, in neither.',
    "Overheads per category: the bills on the Company overheads project when the period has any, otherwise the planned line's accrual (Cashflow → Overheads); non-billable and workshop labour as posted. Net profit is gross margin less overheads; breakeven is overheads over gross margin %.",
    "A management figure on Tarnel's own claims and bills — not the accountant's P&L (no depreciation, interest or tax). The recovery % comes from Settings — overhead recovery, or is assumed at 15 % of cost.",
  ],
  aged_receivables: [
    "Submitted and approved claims with money still owed, aged from the due date — the claim's own, else issue date plus your client payment terms.",
    'Amount due: invoice total (net of retention, inc GST) less amount paid. Paid, draft and voided claims are excluded; disputed claims are listed separately.',
  ],
  aged_payables: [
    'Unpaid cost entries that count as actuals: manually entered bills and purchase orders, plus machine-read bills a person has approved. Unapproved entries are excluded and their total is shown.',
    "Aged from invoice date plus your payment terms for that cost type. Outstanding and the buckets are ex GST; 'Due (inc GST)' adds each bill's own GST — from the invoice, Xero or the receipt where Tarnel has it, none on wages or GST-free bills, otherwise assumed at 10 % and counted under 'GST assumed'.",
  ],
  retention: [
    'Held to date: retention on submitted, approved and paid progress claims.',
    'Released: submitted, approved or paid retention-release claims. A draft release is listed as a draft and does not reduce what is outstanding.',
  ],
  claims: [
    'Every claim, any status. Totals cover submitted, approved, paid and disputed claims only.',
    'Work value is ex GST before retention; total is what the client pays; outstanding is total less amount paid.',
  ],
  bills: [
    "Every cost entry, any source. 'Counts' marks the ones that are actuals: manually entered, from a purchase order, or approved by a person.",
    'Outstanding is the unpaid amount of entries that count. Amounts are ex GST.',
  ],
  cash: [
    'Receivables and payables from the two ageing reports above, with the same exclusions. Both sides are inc GST — what clients will pay and what settling the bills will cost — so they net like for like.',
    'Bank balance is only shown when supplied; nothing here reads Xero.',
  ],
  gst: [
    'GST collected (1A): issued progress claims and retention releases on the value net of retention, less credit notes. GST paid (1B): bills that count as actuals and certified subcontractor claims, each counted once. The period and basis come from Settings — GST (or Xero); until confirmed they are assumed: cash, quarterly, year from 1 July.',
    "Where a bill stores no GST it is assumed at 10 % and counted under 'GST assumed'; wages and BAS-excluded costs carry none. A part payment with no payment date is listed as undated rather than guessed into a period.",
    'Set aside is the net GST owing plus your buffer. A management figure to put money away by, not a BAS — reconcile against the accounting system before lodging.',
  ],
  tpar: [
    "Counted: subcontractor claims marked paid, at what left the bank (net of retention, plus GST); and paid bills from a business with the subcontractor role, or coded to subcontract or labour. A bill that is a subcontractor claim's cost record is counted once, through the claim.",
    'Not counted: materials-only suppliers (unless you switch the business on), internal labour timesheets, voided bills, machine-read bills nobody approved, and retention still held.',
    'Gross is GST inclusive. Tarnel keeps bills ex GST, so GST is added at 10% when the payee is registered for GST — from the ABN register check when there is one, otherwise assumed from a valid ABN and flagged.',
    'Lodged amounts are whole dollars with the cents dropped, as the ATO specification requires. Tax withheld is what the payment run kept from a payee with no ABN (47 %, when withholding is switched on under Settings → Finance → Automation); a held payment withholds nothing.',
  ],
}

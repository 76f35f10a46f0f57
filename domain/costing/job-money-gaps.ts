import { formatNumber } from '@/domain/shared/locale'
import { cents } from '@/domain/shared/rounding'
import { counted } from '@/domain/shared/texts'

/*
 * What makes a job's money uncertain: each gap is a finished sentence that says what is missing and what to do about
 * it, with the figures that it touches.
 */

/** The figures of the headline that something can be missing from. */
export type JobMoneyFigure =
  'spent' | 'owed' | 'still_to_buy' | 'expected_final' | 'earned' | 'margin_to_date' | 'margin_at_completion'

export interface JobMoneyGap {
  kind:
    | 'no_contract'
    | 'no_budget'
    | 'unapproved_shifts'
    | 'crew_no_rate'
    | 'bills_no_trade'
    | 'orders_no_trade'
    | 'bills_gst_unknown'
    | 'bills_unapproved'
    | 'read_failed'
  text: string
  affects: JobMoneyFigure[]
  count?: number
  amount?: number
}

interface Counted {
  count: number
  amount: number
}

export interface JobMoneyFacts {
  hasContract: boolean
  hasBudget: boolean
  unapprovedShifts: Counted & { hours: number }
  shiftsWithoutRate: { count: number; hours: number }
  billsOnNoLine: Counted
  ordersOnNoLine: Counted
  billsWithUnknownGst: number
  unapprovedBills: Counted
  /** Texts on reads that failed. */
  notes: readonly string[]
}

/** Whole dollars without their sign. */
const dollars = (amount: number): string => `$${formatNumber(Math.abs(amount))}`
const themOf = (count: number): string => (count === 1 ? 'it' : 'them')

export function jobMoneyGaps(facts: JobMoneyFacts): JobMoneyGap[] {
  const gaps: JobMoneyGap[] = []
  const { unapprovedShifts, shiftsWithoutRate, billsOnNoLine, ordersOnNoLine, unapprovedBills } = facts

  if (!facts.hasContract) {
    gaps.push({
      kind: 'no_contract',
      text: 'No contract sum is set, so there is no margin to measure. Set it on the job (Job Costs → Contract Sum).',
      affects: ['earned', 'margin_to_date', 'margin_at_completion'],
    })
  }
  if (!facts.hasBudget) {
    gaps.push({
      kind: 'no_budget',
      text: 'No budget is set up, so nothing is measured: still to buy, earned and the margins are not known. Build the budget from the estimate.',
      affects: ['still_to_buy', 'expected_final', 'earned', 'margin_to_date', 'margin_at_completion'],
    })
  }
  if (unapprovedShifts.count > 0) {
    const { count, hours, amount } = unapprovedShifts
    gaps.push({
      kind: 'unapproved_shifts',
      count,
      amount: cents(amount),
      text: `${counted(count, 'shift')} (${hours} h, ${dollars(amount)}) worked and not approved: in Spent as not billed yet, not actual until approved. Approve the timesheets.`,
      affects: ['spent', 'expected_final', 'margin_to_date'],
    })
  }
  if (shiftsWithoutRate.count > 0) {
    const { count, hours } = shiftsWithoutRate
    gaps.push({
      kind: 'crew_no_rate',
      count,
      text: `${counted(count, 'shift')} (${hours} h) cannot be priced: the person has no cost rate. Set one on Crew → profile.`,
      affects: ['spent', 'expected_final', 'margin_to_date', 'margin_at_completion'],
    })
  }
  if (billsOnNoLine.count > 0) {
    const { count, amount } = billsOnNoLine
    gaps.push({
      kind: 'bills_no_trade',
      count,
      amount,
      text: `${counted(count, 'cost')} on no trade: counted in the job's Spent, in no trade's. Put ${themOf(count)} on a trade.`,
      affects: ['spent', 'expected_final'],
    })
  }
  if (ordersOnNoLine.count > 0 && ordersOnNoLine.amount > 0) {
    const { count, amount } = ordersOnNoLine
    gaps.push({
      kind: 'orders_no_trade',
      count,
      amount,
      text: `${counted(count, 'order')} on no trade (${dollars(amount)}): owed by the job, taken off the trades' still to buy as a whole. Put ${themOf(count)} on a trade so the right one carries it.`,
      affects: ['owed', 'still_to_buy', 'expected_final'],
    })
  }
  if (facts.billsWithUnknownGst > 0) {
    const count = facts.billsWithUnknownGst
    gaps.push({
      kind: 'bills_gst_unknown',
      count,
      text: `${counted(count, 'bill')} with GST assumed, not stated: the ex-GST figures stand, the cash figures are an assumption. Set the GST on each.`,
      affects: ['spent'],
    })
  }
  if (unapprovedBills.count > 0) {
    const { count, amount } = unapprovedBills
    gaps.push({
      kind: 'bills_unapproved',
      count,
      amount,
      text: `${counted(count, 'bill')} (${dollars(amount)}) awaiting approval: in Spent as not billed yet. Approve or reject ${themOf(count)} on Cost Entries.`,
      affects: ['spent', 'margin_to_date'],
    })
  }
  for (const text of facts.notes) {
    gaps.push({
      kind: 'read_failed',
      text,
      affects: ['spent', 'owed', 'still_to_buy', 'expected_final', 'earned', 'margin_to_date', 'margin_at_completion'],
    })
  }
  return gaps
}

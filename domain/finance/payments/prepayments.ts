import { isOneOf } from '@/domain/shared/lists'
import { formatNumber } from '@/domain/shared/locale'
import { type Amount, isAbsent, numberOrNull, numberOrZero } from '@/domain/shared/numbers'
import { cents } from '@/domain/shared/rounding'
import { asText } from '@/domain/shared/texts'

/*
 * Money that is paid ahead of the work. A supplier's prepayment is set against the bill that follows; a subcontractor's
 * deposit is won back, bit by bit, out of the claims that it makes later.
 */

export const PAYMENT_BASES = ['on_account', 'prepay_in_full', 'deposit'] as const
export type PaymentBasis = (typeof PAYMENT_BASES)[number]

export const PREPAYMENT_KINDS = ['prepayment', 'deposit'] as const
export type PrepaymentKind = (typeof PREPAYMENT_KINDS)[number]

export const PREPAYMENT_STATUSES = ['requested', 'approved', 'paid', 'applied', 'recovered', 'cancelled'] as const
export const OPEN_PREPAYMENT_STATUSES: readonly string[] = ['requested', 'approved']
export const PAID_PREPAYMENT_STATUSES: readonly string[] = ['paid', 'applied', 'recovered']

const positiveAmountOf = (value: Amount): number => cents(Math.max(0, numberOrZero(value)))
const within = (value: number, most: number): number => cents(Math.min(Math.max(value, 0), most))

export const isPaymentBasis = (value: unknown): value is PaymentBasis => isOneOf(PAYMENT_BASES, asText(value))

export const prepaymentKindFor = (payeeType: string | null | undefined): PrepaymentKind =>
  payeeType === 'supplier' ? 'prepayment' : 'deposit'

/** What an order asks to be paid ahead. */
export function prepaidTotalFor(order: {
  payment_basis?: string | null
  deposit_amount?: Amount
  order_value?: Amount
}): number {
  const deposit = positiveAmountOf(order.deposit_amount)
  const assumed = numberOrZero(order.deposit_amount) > 0 ? 'deposit' : 'on_account'
  const basis = isPaymentBasis(order.payment_basis) ? order.payment_basis : assumed
  if (basis === 'prepay_in_full') return positiveAmountOf(order.order_value)
  return basis === 'deposit' ? deposit : 0
}

/** An amount, or else a percentage; the last entry may leave both out and takes the balance. */
export interface InstalmentEntry {
  amount?: Amount
  pct?: Amount
  due_date?: string | null
}

export interface Instalment {
  instalment_number: number
  amount: number
  due_date: string | null
}

export interface InstalmentPlan {
  ok: boolean
  errors: string[]
  total: number
  instalments: Instalment[]
}

const isGiven = (value: unknown): boolean => value !== undefined && value !== null
const dollarText = (wholeCents: number): string => `$${formatNumber(wholeCents / 100, 0, 3)}`

/** One entry in whole cents, or what is wrong with it. */
function readEntry(
  entry: InstalmentEntry,
  totalCents: number,
  balance: number | null,
): { cents: number; error?: string } {
  if (!isAbsent(entry.amount)) {
    const amount = numberOrZero(entry.amount)
    return amount > 0 ? { cents: Math.round(amount * 100) } : { cents: 0, error: 'amount must be more than zero' }
  }
  if (!isAbsent(entry.pct)) {
    const percent = numberOrZero(entry.pct)
    return percent > 0 && percent <= 100
      ? { cents: Math.round((totalCents * percent) / 100) }
      : { cents: 0, error: 'percentage must be between 0 and 100' }
  }
  if (balance === null) return { cents: 0, error: 'give an amount or a percentage' }
  return balance > 0 ? { cents: balance } : { cents: balance, error: 'nothing left for the balance instalment' }
}

export function planInstalments(input: {
  total: Amount
  instalments?: readonly (InstalmentEntry | null | undefined)[] | null
  default_due_date?: string | null
}): InstalmentPlan {
  const total = cents(numberOrZero(input.total))
  if (total <= 0) {
    const error = 'nothing to pay ahead — the order has no deposit or prepayment amount'
    return { ok: false, errors: [error], total, instalments: [] }
  }
  const entries = (input.instalments ?? []).filter(
    (entry): entry is InstalmentEntry =>
      !!entry && (isGiven(entry.amount) || isGiven(entry.pct) || isGiven(entry.due_date)),
  )
  if (entries.length === 0) {
    const whole = { instalment_number: 1, amount: total, due_date: input.default_due_date || null }
    return { ok: true, errors: [], total, instalments: [whole] }
  }

  const totalCents = Math.round(total * 100)
  const errors: string[] = []
  let paid = 0
  const instalments = entries.map((entry, index): Instalment => {
    const balance = index === entries.length - 1 ? totalCents - paid : null
    const read = readEntry(entry, totalCents, balance)
    if (read.error) errors.push(`instalment ${index + 1}: ${read.error}`)
    paid += read.cents
    return { instalment_number: index + 1, amount: read.cents / 100, due_date: entry.due_date || null }
  })

  const last = instalments.at(-1)
  if (errors.length === 0 && last) {
    const difference = totalCents - paid
    if (Math.abs(difference) <= entries.length) {
      // Percentages leave a cent or two over: the last instalment takes them up.
      last.amount = cents(last.amount + difference / 100)
    } else if (difference < 0) {
      errors.push(
        `the instalments come to ${dollarText(paid)}, more than the ${dollarText(totalCents)} to be paid ahead`,
      )
    } else {
      errors.push(
        `the instalments come to ${dollarText(paid)}, ${dollarText(difference)} short of the ${dollarText(totalCents)} to be paid ahead`,
      )
    }
  }
  return { ok: errors.length === 0, errors, total, instalments }
}

export function applyPrepaymentToBill(input: { bill_amount: Amount; prepaid_available: Amount }) {
  const bill = positiveAmountOf(input.bill_amount)
  const available = positiveAmountOf(input.prepaid_available)
  const applied = Math.min(bill, available)
  return { applied, payable: cents(bill - applied), unapplied: cents(available - applied) }
}

export type DepositRecoveryRule =
  { mode: 'pro_rata' } | { mode: 'custom'; splits: { claim_number: number; amount: number }[] }

/** Reads the rule from what the order's record holds. */
export function parseDepositRecoveryRule(stored: unknown): DepositRecoveryRule | null {
  if (typeof stored !== 'object' || stored === null) return null
  const { mode, splits } = stored as Record<string, unknown>
  if (mode === 'pro_rata') return { mode }
  if (mode !== 'custom' || !Array.isArray(splits)) return null
  const read = splits.map((split: { claim_number?: unknown; amount?: unknown } | null) => ({
    claim_number: numberOrZero(split?.claim_number),
    amount: cents(numberOrNull(split?.amount) ?? Number.NaN),
  }))
  const sound = read.filter((split) => Number.isInteger(split.claim_number) && split.claim_number >= 1)
  return { mode, splits: sound.filter((split) => split.amount >= 0) }
}

export interface DepositRecovery {
  amount: number
  basis: 'none' | 'override' | 'custom' | 'pro_rata' | 'remainder'
  remaining_after: number
}

/** How much of a deposit one certified claim gives back: never more than is left of it, nor than the claim is worth. */
export function depositRecoveryForClaim(input: {
  deposit_paid: Amount
  recovered_to_date?: Amount
  certified_amount: Amount
  /** What a person has set for this claim. */
  override?: Amount
  rule?: unknown
  claim_number?: Amount
  contract_amount?: Amount
  certified_to_date?: Amount
}): DepositRecovery {
  const deposit = positiveAmountOf(input.deposit_paid)
  const certified = positiveAmountOf(input.certified_amount)
  const remaining = cents(Math.max(0, deposit - positiveAmountOf(input.recovered_to_date)))
  const most = Math.min(remaining, certified)
  const recover = (amount: number, basis: DepositRecovery['basis']): DepositRecovery => {
    const recovered = within(amount, most)
    return { amount: recovered, basis: recovered === 0 ? 'none' : basis, remaining_after: cents(remaining - recovered) }
  }
  if (most <= 0) return recover(0, 'none')

  const override = numberOrNull(input.override)
  if (override !== null) return recover(override, 'override')

  const rule = parseDepositRecoveryRule(input.rule)
  if (rule?.mode === 'custom') {
    const claimNumber = numberOrNull(input.claim_number)
    return recover(rule.splits.find((split) => split.claim_number === claimNumber)?.amount ?? 0, 'custom')
  }
  const contract = positiveAmountOf(input.contract_amount)
  if (contract <= positiveAmountOf(input.certified_to_date)) return recover(remaining, 'remainder')
  return recover(cents((deposit * certified) / contract), 'pro_rata')
}

export const prepaymentGross = (prepayment: { amount?: Amount; gst_amount?: Amount }): number =>
  cents(numberOrZero(prepayment.amount) + numberOrZero(prepayment.gst_amount))

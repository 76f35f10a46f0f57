import { financeBlock, readLooseNumber } from '@/domain/finance/stored-values'
import { cents } from '@/domain/shared/rounding'
import { asRecord } from '@/domain/shared/schema'

/* The firm's financial targets, and whether money alerts that stay open go on to e-mail and text message. */

/** The targets in the order in which a change is checked and the block is stored. The bounds hold for changes only. */
const TARGETS = {
  gross_margin_pct: { standard: 20, lowest: 0, highest: 90 },
  net_margin_pct: { standard: 10, lowest: -50, highest: 90 },
  /** A job with a margin under this is thin. */
  min_margin_pct: { standard: 8, lowest: -50, highest: 90 },
  cash_buffer_days: { standard: 14, lowest: 0, highest: 365 },
  /** How much of the GST owing to put aside: 100 is exactly what is owed. */
  gst_buffer_pct: { standard: 100, lowest: 0, highest: 300 },
  /** A fall of a margin by this many percentage points raises the alarm. */
  margin_drop_pts: { standard: 2, lowest: 0.5, highest: 50 },
} as const

type TargetKey = keyof typeof TARGETS
type TargetValues = Record<TargetKey, number>

export interface FinanceTargets extends TargetValues {
  source: 'default' | 'user'
}

const TARGET_KEYS = Object.keys(TARGETS) as TargetKey[]

const eachTarget = (read: (key: TargetKey) => number): TargetValues =>
  Object.fromEntries(TARGET_KEYS.map((key) => [key, read(key)])) as TargetValues

export const DEFAULT_FINANCE_TARGETS: Readonly<FinanceTargets> = {
  ...eachTarget((key) => TARGETS[key].standard),
  source: 'default',
}

/** Reads the targets from the organisation's settings document. */
export function resolveFinanceTargets(settings: unknown): FinanceTargets {
  const stored = financeBlock(settings, 'targets') ?? {}
  const targets = { ...DEFAULT_FINANCE_TARGETS }
  for (const key of TARGET_KEYS) {
    const value = readLooseNumber(stored[key])
    if (value === null) continue
    targets[key] = value
    targets.source = 'user'
  }
  return targets
}

/** One call names all errors. What passed stays in the patch: the caller decides whether to store anything. */
export function validateFinanceTargetsPatch(input: unknown): { patch: Partial<TargetValues>; errors: string[] } {
  const change = asRecord(input)
  const patch: Partial<TargetValues> = {}
  const errors: string[] = []
  for (const key of TARGET_KEYS) {
    if (change[key] === undefined) continue
    const { lowest, highest } = TARGETS[key]
    const value = readLooseNumber(change[key])
    if (value !== null && value >= lowest && value <= highest) patch[key] = cents(value)
    else errors.push(`${key.replaceAll('_', ' ')} must be a number between ${lowest} and ${highest}`)
  }
  const { min_margin_pct: minimum, gross_margin_pct: gross } = patch
  if (minimum !== undefined && gross !== undefined && minimum > gross) {
    errors.push('the minimum margin cannot be above the gross margin target')
  }
  return { patch, errors }
}

export const applyFinanceTargetsPatch = (current: FinanceTargets, patch: Partial<TargetValues>): FinanceTargets => ({
  ...current,
  ...patch,
  source: 'user',
})

/** The block to store. */
export const financeTargetsForSettings = (targets: FinanceTargets): TargetValues => eachTarget((key) => targets[key])

export function describeFinanceTargets(targets: FinanceTargets): string {
  const hint = targets.source === 'default' ? ' (defaults — set yours under Settings → Finance)' : ''
  return (
    `Targets: gross margin ${targets.gross_margin_pct}%, net ${targets.net_margin_pct}%, ` +
    `a job is thin under ${targets.min_margin_pct}%; ${targets.cash_buffer_days} days of cash buffer; ` +
    `set aside ${targets.gst_buffer_pct}% of GST owing; a ${targets.margin_drop_pts}-point fall raises the alarm${hint}.`
  )
}

export interface Escalation {
  email: boolean
  sms: boolean
  source: 'default' | 'user'
}

const WAYS = ['email', 'sms'] as const

export const DEFAULT_ESCALATION: Readonly<Escalation> = { email: true, sms: true, source: 'default' }

/** Reads the ways of escalation from the organisation's settings document. */
export function resolveEscalation(settings: unknown): Escalation {
  const stored = financeBlock(settings, 'escalation') ?? {}
  const escalation = { ...DEFAULT_ESCALATION }
  for (const way of WAYS) {
    const value = stored[way]
    if (typeof value !== 'boolean') continue
    escalation[way] = value
    escalation.source = 'user'
  }
  return escalation
}

export function validateEscalationPatch(input: unknown): {
  patch: Partial<Pick<Escalation, 'email' | 'sms'>>
  errors: string[]
} {
  const change = asRecord(input)
  const patch: Partial<Pick<Escalation, 'email' | 'sms'>> = {}
  const errors: string[] = []
  for (const way of WAYS) {
    const value = change[way]
    if (typeof value === 'boolean') patch[way] = value
    else if (value !== undefined) errors.push(`${way} must be true or false`)
  }
  return { patch, errors }
}

import type { XeroAccountClass } from '@/domain/finance/overheads/overhead-recovery'
import {
  isOverheadCategory,
  OVERHEAD_CATEGORY_LABELS,
  type OverheadCategory,
  type OverheadGstTreatment,
} from '@/domain/finance/overheads/overheads'
import { numberedCollator } from '@/domain/shared/locale'
import { type MaybeText, typedText } from '@/domain/shared/texts'

/*
 * Which overhead a bill is. The account that it is coded to in the firm's books says it best; after that the words on
 * the bill are read.
 */

/** Types of the accounts in Xero's chart that can hold overheads. */
export const OVERHEAD_ACCOUNT_TYPES: readonly string[] = ['EXPENSE', 'OVERHEADS']

export interface OverheadCostCodeSeed {
  category: OverheadCategory
  code: string
  name: string
  /** An account whose name reads like this category may be mapped to the code. */
  account_category: OverheadCategory
  gst_treatment: OverheadGstTreatment
}

const seed = (
  category: OverheadCategory,
  code: string,
  name: string,
  account_category: OverheadCategory = category,
): OverheadCostCodeSeed => ({
  category,
  code,
  name,
  account_category,
  gst_treatment: account_category === 'wages' ? 'bas_excluded' : 'taxable',
})

/** The overhead cost codes that a firm starts with. */
export const OVERHEAD_COST_CODE_SEED: readonly OverheadCostCodeSeed[] = [
  seed('rent', 'OH-RENT', 'Rent & premises'),
  seed('wages', 'OH-WAGES', 'Wages & salaries (office)'),
  seed('insurance', 'OH-INS', 'Insurance'),
  seed('vehicle', 'OH-VEH', 'Vehicles'),
  seed('tools_equipment', 'OH-TOOLS', 'Tools & small equipment'),
  seed('office', 'OH-OFFICE', 'Office expenses'),
  seed('utilities', 'OH-UTIL', 'Utilities, phone & internet'),
  seed('subscriptions', 'OH-SUBS', 'Subscriptions & software'),
  seed('accounting', 'OH-ACC', 'Accounting & legal'),
  seed('marketing', 'OH-MKT', 'Marketing'),
  seed('licences', 'OH-LIC', 'Licences, permits & compliance'),
  seed('labour_nonbillable', 'OH-LAB', 'Non-billable labour', 'wages'),
  seed('workshop', 'OH-WSHOP', 'Workshop', 'wages'),
  seed('other', 'OH-OTHER', 'Other overheads'),
]

/** An account of the firm's chart in Xero. */
export interface ChartAccount {
  code?: MaybeText
  name?: MaybeText
  type?: MaybeText
  status?: MaybeText
}

/** One of the firm's own overhead cost codes, mapped to an account. */
export interface OverheadCostCode {
  xero_account_code?: MaybeText
  category?: MaybeText
  /** "seed" for a code that the firm started with; anything else was set up by a person. */
  source?: MaybeText
}

export interface OverheadBill {
  xero_account_code?: MaybeText
  xero_account_id?: MaybeText
  account_name?: MaybeText
  description?: MaybeText
  supplier_name?: MaybeText
}

/** `basis` tells the person why. */
export interface OverheadSuggestion {
  category: OverheadCategory
  confidence: 'account' | 'text' | 'none'
  basis: string
}

/** The first match decides. A word is also found inside a longer one, unless its end is marked. */
const WORD_RULES: readonly (readonly [RegExp, OverheadCategory])[] = [
  [/rent|lease|property/, 'rent'],
  [/wage|salary|payroll|super|staff/, 'wages'],
  [/insurance|workers.?comp/s, 'insurance'],
  [/vehicle|fuel|car\b|rego|fleet|ute\b|toll/, 'vehicle'],
  [/tool|equipment|plant/, 'tools_equipment'],
  [/office|stationery|cleaning|printing/, 'office'],
  [/electric|power|gas|water|utilit|internet|phone|telco|telstra|optus|nbn/, 'utilities'],
  [/subscri|software|saas|licence fee|xero|adobe|microsoft|google workspace/, 'subscriptions'],
  [/account|legal|audit|book.?keep|solicitor|lawyer/s, 'accounting'],
  [/market|advertis|sponsor|website|seo/, 'marketing'],
  [/licen|permit|registr|qbcc|compliance/, 'licences'],
  [/workshop|factory/, 'workshop'],
]

export function guessOverheadCategoryFromText(text: MaybeText): OverheadCategory | null {
  const words = (text ?? '').toLowerCase()
  return WORD_RULES.find(([rule]) => rule.test(words))?.[1] ?? null
}

const codeKey = (code: MaybeText): string => typedText(code).toLowerCase()

const holdsOverheads = ({ status, type }: ChartAccount): boolean =>
  (status ?? 'ACTIVE').toUpperCase() === 'ACTIVE' && OVERHEAD_ACCOUNT_TYPES.includes((type ?? '').toUpperCase())

export function overheadChartAccount(chart: readonly ChartAccount[] | null | undefined, code: MaybeText) {
  const key = codeKey(code)
  if (!key) return null
  return chart?.find((account) => codeKey(account.code) === key && holdsOverheads(account)) ?? null
}

const seedAccountCategory = (category: MaybeText): OverheadCategory | undefined =>
  OVERHEAD_COST_CODE_SEED.find((row) => row.category === category)?.account_category

/**
 * A cost code that the firm started with is trusted only where the account's own name agrees; one that a person mapped
 * to the account always is.
 */
function suggestFromAccount(
  bill: OverheadBill,
  codes: readonly OverheadCostCode[] | null | undefined,
  chart: readonly ChartAccount[] | null | undefined,
): OverheadSuggestion | null {
  const code = typedText(bill.xero_account_code)
  const account = overheadChartAccount(chart, code)
  if (!account) return null
  const guess = guessOverheadCategoryFromText(account.name)
  const basis = `coded to account ${account.name ? `${code} ${account.name}` : code}`
  for (const { xero_account_code, category, source } of codes ?? []) {
    if (typedText(xero_account_code) !== code || !isOverheadCategory(category)) continue
    if (source === 'seed' && seedAccountCategory(category) !== guess) continue
    return { category, confidence: 'account', basis: `${basis} (your overhead code)` }
  }
  return guess && { category: guess, confidence: 'account', basis }
}

export function suggestOverheadCategory(
  bill: OverheadBill,
  codes?: readonly OverheadCostCode[] | null,
  chart?: readonly ChartAccount[] | null,
): OverheadSuggestion {
  const fromAccount = suggestFromAccount(bill, codes, chart)
  if (fromAccount) return fromAccount
  const texts = [
    ['account name', bill.account_name],
    ['description', bill.description],
    ['supplier', bill.supplier_name],
  ] as const
  for (const [field, text] of texts) {
    const category = guessOverheadCategoryFromText(text)
    if (!category) continue
    const label = OVERHEAD_CATEGORY_LABELS[category].toLowerCase()
    return { category, confidence: 'text', basis: `the ${field} reads like ${label}` }
  }
  return { category: 'other', confidence: 'none', basis: 'nothing on it says which — filed under other' }
}

/** Whether a bill from the books is an overhead, and which: null when it is none. Words alone never make it one. */
export function overheadFilingForAccount(
  bill: OverheadBill,
  codes?: readonly OverheadCostCode[] | null,
  /** What each account counts as, by account id in lower case. */
  classes?: Readonly<Record<string, XeroAccountClass>> | null,
  chart?: readonly ChartAccount[] | null,
): { category: OverheadCategory; basis: string } | null {
  const id = typedText(bill.xero_account_id).toLowerCase()
  const accountClass = id && classes && Object.hasOwn(classes, id) ? classes[id] : undefined
  if (accountClass && accountClass !== 'overhead') return null
  const { category, confidence, basis } = suggestOverheadCategory(bill, codes, chart)
  if (confidence === 'account') return { category, basis }
  if (!accountClass) return null
  return { category, basis: `account classed as overhead under Pull from Xero; ${basis}` }
}

const wordsOf = (text: MaybeText): Set<string> =>
  new Set(
    (text ?? '')
      .toLowerCase()
      .split(/[^a-z0-9]+/)
      .filter((word) => word.length >= 3),
  )

/** The code of the account that an overhead cost code should post to: the one whose name has most of its words. */
export function overheadAccountFor(
  code: Pick<OverheadCostCodeSeed, 'name' | 'account_category'>,
  chart: readonly ChartAccount[] | null | undefined,
): string | null {
  const wanted = wordsOf(`${code.name} ${OVERHEAD_CATEGORY_LABELS[code.account_category]}`)
  const [best] = (chart ?? [])
    .filter(
      (account) =>
        typedText(account.code) &&
        holdsOverheads(account) &&
        guessOverheadCategoryFromText(account.name) === code.account_category,
    )
    .map((account) => ({
      code: typedText(account.code),
      shared: [...wordsOf(account.name)].filter((word) => wanted.has(word)).length,
    }))
    .sort((one, other) => other.shared - one.shared || numberedCollator.compare(one.code, other.code))
  return best?.code ?? null
}

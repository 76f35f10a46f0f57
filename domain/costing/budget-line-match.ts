import { decodedSectionKey } from '@/domain/estimates/lines/section-names'

/*
 * Which budget line an order, an order line, a variation or a tender award belongs to, when only its estimate section
 * or the name of a section is known. The tests go from strict to loose, and the first that finds anything decides:
 * several lines that fit equally well are no match but candidates, for a person to choose from.
 */

export interface BudgetLineCandidate {
  id: string
  trade?: string | null
  estimate_section_id?: string | null
  /** A line that carries a variation is never matched by name. */
  variation_id?: string | null
}

export interface BudgetLineWanted {
  estimateSectionId?: string | null
  /** The name of a section or a trade. */
  sectionText?: string | null
  /** The loose tests are off only where this is false. */
  allowFuzzy?: boolean
}

export interface BudgetLineMatch {
  budget_line_id: string | null
  estimate_section_id: string | null
  match: 'section' | 'exact' | 'fuzzy' | 'none'
  /** The lines that tied, when there is no match. */
  candidates: { id: string; trade: string | null }[]
}

const TRADE_GROUPS = [
  ['mechanical', ['mechanical', 'hvac', 'air conditioning', 'airconditioning', 'aircon', 'ventilation']],
  ['hydraulic', ['hydraulic', 'hydraulics', 'plumbing', 'plumber', 'drainage']],
  ['electrical', ['electrical', 'electrician', 'electrics']],
  ['ceilings', ['ceiling', 'ceilings', 'plasterboard', 'partition', 'partitions']],
  ['painting', ['painting', 'painter', 'paint']],
  ['joinery', ['joinery', 'cabinetry', 'millwork']],
  ['demolition', ['demolition', 'demo', 'strip out', 'strip-out', 'stripout']],
  ['fire', ['fire services', 'fire protection', 'sprinkler', 'sprinklers']],
] as const

export type TradeGroup = (typeof TRADE_GROUPS)[number][0]

/** The one group of trades that a text names by a whole word; null when it names none, or several. */
export function tradeGroupOf(text: unknown): TradeGroup | null {
  const words = ` ${String(text ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9-]+/g, ' ')
    .trim()} `
  const named = TRADE_GROUPS.filter(([, groupWords]) => groupWords.some((word) => words.includes(` ${word} `)))
  return named.length === 1 ? (named[0]?.[0] ?? null) : null
}

export const pickBudgetLine = (lines: readonly BudgetLineCandidate[], wanted: BudgetLineWanted = {}): BudgetLineMatch =>
  budgetLinePicker(lines)(wanted)

/** Does what `pickBudgetLine` does, for many orders of one job: the names of its lines are worked out once. */
export function budgetLinePicker(lines: readonly BudgetLineCandidate[]): (wanted: BudgetLineWanted) => BudgetLineMatch {
  const named = lines
    .filter((line) => !line.variation_id)
    .map((line) => {
      const key = decodedSectionKey(line.trade)
      return { line, key, group: tradeGroupOf(key) }
    })
  const linesWhere = (test: (candidate: { key: string; group: TradeGroup | null }) => boolean) =>
    named.filter(test).map((candidate) => candidate.line)

  return (wanted) => {
    const sectionId = wanted.estimateSectionId || null
    const found = (line: BudgetLineCandidate, match: BudgetLineMatch['match']): BudgetLineMatch => ({
      budget_line_id: line.id,
      estimate_section_id: line.estimate_section_id ?? sectionId,
      match,
      candidates: [],
    })
    const none = (tied: readonly BudgetLineCandidate[] = []): BudgetLineMatch => ({
      budget_line_id: null,
      estimate_section_id: sectionId,
      match: 'none',
      candidates: tied.map((line) => ({ id: line.id, trade: line.trade ?? null })),
    })
    const onlyOneOf = (fitting: readonly BudgetLineCandidate[], match: BudgetLineMatch['match']) =>
      fitting[0] && fitting.length === 1 ? found(fitting[0], match) : none(fitting)

    const ofSection = sectionId && lines.find((line) => line.estimate_section_id === sectionId)
    if (ofSection) return found(ofSection, 'section')

    const wantedKey = decodedSectionKey(wanted.sectionText)
    if (!wantedKey) return none()
    const exact = linesWhere(({ key }) => key === wantedKey)
    if (exact.length > 0) return onlyOneOf(exact, 'exact')
    if (wanted.allowFuzzy === false) return none()

    const containing = linesWhere(({ key }) => key !== '' && (key.includes(wantedKey) || wantedKey.includes(key)))
    if (containing.length > 0) return onlyOneOf(containing, 'fuzzy')

    const wantedGroup = tradeGroupOf(wantedKey)
    return wantedGroup
      ? onlyOneOf(
          linesWhere(({ group }) => group === wantedGroup),
          'fuzzy',
        )
      : none()
  }
}

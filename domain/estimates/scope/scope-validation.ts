import {
  type EstimateView,
  type EstimateViewLine,
  includedItems,
  linesBySection,
  listOf,
  type ResponsibilityRow,
  type ScopeItem,
  type ScopeSection,
  type ScopeSnapshot,
  type ScopeTrade,
  scopeSectionKey,
  scopeSectionLabel,
  standardHeading,
  textsOf,
  uncoveredLines,
  undecidedGaps,
} from '@/domain/estimates/scope/scope-model'
import { pricingLinesInScope } from '@/domain/estimates/scope/scope-pricing'
import { textOf } from '@/domain/shared/texts'

/** A scope, or the part of one that is about to be saved. */
export interface ScopeTexts {
  trades: readonly (Partial<Omit<ScopeTrade, 'items'>> & { items?: readonly Partial<ScopeItem>[] | null })[]
  sections: readonly Partial<ScopeSection>[]
}

export interface ScopeMoneyLine {
  where: string
  line: string
}

const parties = ({ builder, client, landlord, others }: ResponsibilityRow): string[] =>
  textsOf([builder, client, landlord, others])

function* textsWithPlace({ trades, sections }: ScopeTexts): Generator<[place: string, text: unknown]> {
  for (const trade of listOf(trades)) {
    const label = scopeSectionLabel(trade.section_name)
    yield [`${label}: summary`, trade.summary]
    yield [`${label}: narrative`, trade.narrative]
    for (const text of textsOf(trade.standards)) yield [`${label}: standards`, text]
    for (const text of textsOf(trade.deliverables)) yield [`${label}: deliverables`, text]
    for (const text of textsOf(trade.hold_points)) yield [`${label}: hold points`, text]
    for (const text of textsOf(trade.interfaces)) yield [`${label}: interfaces`, text]
    for (const { kind, text, decision_note } of listOf(trade.items)) {
      yield [`${label}: ${kind}`, text]
      yield [`${label}: ${kind} detail`, decision_note]
    }
  }
  for (const section of listOf(sections)) {
    const heading = standardHeading(textOf(section.key))
    yield [heading, section.body]
    for (const bullet of textsOf(section.bullets)) yield [heading, bullet]
    for (const row of listOf(section.rows)) yield [heading, textsOf([row.item, ...parties(row)]).join(' | ')]
  }
}

/** Every line of a scope that shows a price, with the place where it stands. */
export const scopeMoneyLines = (scope: ScopeTexts): ScopeMoneyLine[] =>
  [...textsWithPlace(scope)].flatMap(([where, text]) =>
    pricingLinesInScope(textOf(text)).map((line) => ({ where, line })),
  )

export interface ScopeProblem {
  code:
    | 'section_without_trade'
    | 'trade_not_confirmed'
    | 'empty_trade'
    | 'gap_undecided'
    | 'priced_without_lines'
    | 'line_not_covered'
    | 'money_in_scope'
    | 'interface_without_owner'
  trade?: string
  estimate_item_id?: string
  detail: string
}

function problemsOfTrade(trade: ScopeTrade, lines: readonly EstimateViewLine[]): ScopeProblem[] {
  const label = scopeSectionLabel(trade.section_name)
  const problems: ScopeProblem[] = []
  const report = (code: ScopeProblem['code'], detail: string) => problems.push({ code, trade: label, detail })

  if (trade.status !== 'confirmed') report('trade_not_confirmed', `${label} has not been confirmed.`)
  if (includedItems(trade).length === 0) {
    report('empty_trade', `${label} has nothing in scope — no priced, implied or included item.`)
  }
  for (const gap of undecidedGaps(trade)) report('gap_undecided', `Undecided: ${textOf(gap.text)}`)
  for (const { kind, text, estimate_item_ids } of listOf(trade.items)) {
    if (kind === 'priced' && textsOf(estimate_item_ids).length === 0) {
      report('priced_without_lines', `"${textOf(text)}" is marked priced but names no estimate line.`)
    }
  }
  for (const { id, description } of uncoveredLines(trade, lines)) {
    const detail = `Estimate line not in the scope: ${textOf(description) || id}`
    problems.push({ code: 'line_not_covered', trade: label, estimate_item_id: id, detail })
  }
  return problems
}

/** What stands between a scope and its approval. */
export function validateScope(scope: ScopeSnapshot, estimate: EstimateView): { ok: boolean; problems: ScopeProblem[] } {
  const lines = linesBySection(estimate.lines)
  const written = new Set(listOf(scope.trades).map((trade) => scopeSectionKey(trade.section_name)))
  const unwritten = estimate.sections.filter(({ name }) => {
    const key = scopeSectionKey(name)
    return key && !written.has(key) && lines.has(key)
  })
  const responsibilities = listOf(scope.sections).find(({ key }) => key === 'interfaces')
  const unowned = listOf(responsibilities?.rows).filter((row) => parties(row).length === 0)

  const problems: ScopeProblem[] = [
    ...unwritten.map(({ name }): ScopeProblem => {
      const trade = scopeSectionLabel(name)
      return { code: 'section_without_trade', trade, detail: `${trade} is in the estimate but has no scope.` }
    }),
    ...listOf(scope.trades).flatMap((trade) =>
      problemsOfTrade(trade, lines.get(scopeSectionKey(trade.section_name)) ?? []),
    ),
    ...scopeMoneyLines(scope).map(({ where, line }): ScopeProblem => {
      return { code: 'money_in_scope', detail: `${where} carries a price: "${line}". Prices live in the estimate.` }
    }),
    ...unowned.map(({ item }): ScopeProblem => {
      return { code: 'interface_without_owner', detail: `Nobody owns "${textOf(item)}".` }
    }),
  ]
  return { ok: problems.length === 0, problems }
}

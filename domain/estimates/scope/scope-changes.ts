import { isDiscountLine } from '@/domain/estimates/lines/estimate-line-kinds'
import { lineSignature } from '@/domain/estimates/scope/scope-fingerprint'
import {
  includedItems,
  listOf,
  normalisedText,
  type ScopeEvidence,
  type ScopeSection,
  type ScopeSnapshot,
  type ScopeTrade,
  scopeSectionKey,
  scopeSectionLabel,
  standardHeading,
  textsOf,
  tradeExclusions,
} from '@/domain/estimates/scope/scope-model'
import { counted, textOf } from '@/domain/shared/texts'

type Evidence = Partial<ScopeEvidence> | null | undefined

/**
 * What has changed since a trade was drafted, in short sentences. Not every change of the fingerprint has one: a
 * document or drawing that comes or goes gives none.
 */
export function staleReasons(stored: Evidence, current: Evidence): string[] {
  const signatures = (evidence: Evidence) =>
    new Map(
      listOf(evidence?.items)
        .filter((line) => !isDiscountLine(line))
        .map((line) => [String(line.id), lineSignature(line)]),
    )
  const before = signatures(stored)
  const after = signatures(current)
  const kept = [...after].filter(([id]) => before.has(id))
  const lines: [count: number, what: string][] = [
    [after.size - kept.length, 'added'],
    [before.size - kept.length, 'removed'],
    [kept.filter(([id, signature]) => before.get(id) !== signature).length, 'changed'],
  ]

  const hashes = new Map(listOf(stored?.documents).map(({ id, sha }) => [String(id), textOf(sha)]))
  const replaced = listOf(current?.documents).filter(({ id, sha }) => isOther(hashes.get(String(id)), sha))
  const revisions = new Map(listOf(stored?.drawings).map(({ number, revision }) => [textOf(number), textOf(revision)]))
  const revised = listOf(current?.drawings).filter(({ number, revision }) =>
    isOther(revisions.get(textOf(number)), revision),
  )
  const known = new Set(textsOf(stored?.variation_ids))
  const variations = textsOf(current?.variation_ids).filter((id) => !known.has(id)).length

  return [
    ...lines.filter(([count]) => count > 0).map(([count, what]) => `${counted(count, 'estimate line')} ${what}`),
    ...replaced.map(({ name }) => `${textOf(name) || 'A document'} has been replaced`),
    ...revised.map(
      ({ number, revision }) => `Drawing ${textOf(number)} is now revision ${textOf(revision) || '(none)'}`,
    ),
    ...(variations > 0 ? [`${counted(variations, 'variation')} approved since`] : []),
  ]
}

const isOther = (before: string | undefined, now: unknown): boolean => before !== undefined && before !== textOf(now)

/** How a scope differs from the version approved before it, one line for each trade or section. */
export function scopeChangeSummary(previous: ScopeSnapshot | null | undefined, current: ScopeSnapshot): string {
  if (!previous) return 'First approved version.'
  const tradesBefore = new Map(listOf(previous.trades).map((trade) => [scopeSectionKey(trade.section_name), trade]))
  const keysNow = new Set(listOf(current.trades).map((trade) => scopeSectionKey(trade.section_name)))
  const sectionsBefore = new Map(listOf(previous.sections).map((section) => [section.key, section]))

  const changes = [
    ...listOf(current.trades).map((trade) => {
      const before = tradesBefore.get(scopeSectionKey(trade.section_name))
      return [scopeSectionLabel(trade.section_name), before ? tradeChanges(before, trade) : 'added']
    }),
    ...listOf(previous.trades)
      .filter((trade) => !keysNow.has(scopeSectionKey(trade.section_name)))
      .map((trade) => [scopeSectionLabel(trade.section_name), 'removed']),
    ...listOf(current.sections).map((section) => {
      const before = sectionsBefore.get(section.key)
      const isSame = contentOf(before) === contentOf(section)
      return [standardHeading(section.key), isSame ? '' : before ? 'changed' : 'added']
    }),
  ]
  const lines = changes.filter(([, change]) => change).map(([name, change]) => `${name}: ${change}`)
  return lines.join('\n') || 'No changes to the scope.'
}

function tradeChanges(before: ScopeTrade, now: ScopeTrade): string {
  const items = (trade: ScopeTrade) => new Set(includedItems(trade).map(({ text }) => normalisedText(text)))
  const exclusions = (trade: ScopeTrade) => new Set(tradeExclusions(trade).map((text) => text.toLowerCase()))
  const added = countMissing(items(now), items(before))
  const removed = countMissing(items(before), items(now))
  const exclusionsChanged =
    countMissing(exclusions(now), exclusions(before)) + countMissing(exclusions(before), exclusions(now)) > 0
  const reworded = textOf(before.summary) !== textOf(now.summary) || textOf(before.narrative) !== textOf(now.narrative)
  return [
    added > 0 && `${counted(added, 'item')} added`,
    removed > 0 && `${counted(removed, 'item')} removed`,
    exclusionsChanged && 'exclusions changed',
    reworded && 'description reworded',
  ]
    .filter(Boolean)
    .join(', ')
}

const countMissing = (texts: Set<string>, from: Set<string>): number =>
  [...texts].filter((text) => !from.has(text)).length

/** An absent section reads like an empty one. */
const contentOf = (section: ScopeSection | undefined): string =>
  JSON.stringify([
    textOf(section?.body),
    textsOf(section?.bullets),
    listOf(section?.rows).map(({ item, builder, client, landlord, others }) => [
      item,
      builder,
      client,
      landlord,
      others,
    ]),
  ])

import { isDiscountLine } from '@/domain/estimates/lines/estimate-line-kinds'
import { type EvidenceLine, listOf, type ScopeEvidence, textsOf } from '@/domain/estimates/scope/scope-model'
import { textOf } from '@/domain/shared/texts'

/**
 * The fingerprint is stored with each trade and compared with a fresh one to see whether what the trade was drafted
 * from has changed. The listing and the hashing may never change: every stored trade would look out of date.
 */
export function scopeFingerprint(evidence: Partial<ScopeEvidence> | null | undefined): string {
  const lines = listOf(evidence?.items).filter((line) => !isDiscountLine(line))
  return hashOfText(
    [
      ...lines.map(lineSignature).sort(),
      '#docs',
      ...listOf(evidence?.documents)
        .map(({ id, sha }) => `${id}:${textOf(sha)}`)
        .sort(),
      '#drawings',
      ...listOf(evidence?.drawings)
        .map(({ number, revision }) => `${textOf(number)}:${textOf(revision)}`)
        .sort(),
      '#variations',
      ...textsOf(evidence?.variation_ids).sort(),
    ].join('\n'),
  )
}

/** What of an estimate line matters to the scope. */
export const lineSignature = (line: EvidenceLine): string =>
  [
    line.id ?? '',
    textOf(line.description),
    textOf(line.qty),
    textOf(line.unit),
    line.is_excluded ? '1' : '0',
    textOf(line.approval_status),
    textOf(line.supply_by),
  ].join('|')

/** Two 32-bit hashes over the text's 16-bit units, as 16 hexadecimal digits. */
export function hashOfText(text: string): string {
  let first = 2166136261
  let second = 1523705862
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    first = Math.imul(first ^ unit, 16777619)
    second = Math.imul(second ^ unit, 1540483477)
  }
  return hex(first) + hex(second)
}

const hex = (hash: number): string => (hash >>> 0).toString(16).padStart(8, '0')

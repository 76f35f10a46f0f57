import { isDiscountLine } from '@/domain/estimates/lines/estimate-line-kinds'
import { type EvidenceLine, listOf, type ScopeEvidence, textsOf } from '@/domain/estimates/scope/scope-model'
import { textOf } from '@/domain/shared/texts'
import { hashOfText } from '@/domain/shared/tokens'

export { hashOfText }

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

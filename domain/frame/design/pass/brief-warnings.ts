import { groupBy } from '@/domain/shared/lists'

const DASH = ' — '

/** What several findings ask for is said once: "wall N is short; wall S is short — make them longer." */
export function withSharedAdvice(warnings: readonly string[]): string[] {
  const parts = warnings.map((warning) => {
    const [finding = '', ...advice] = warning.split(DASH)
    return { finding, advice: advice.join(DASH) }
  })
  return [...groupBy(parts, ({ finding, advice }) => advice || finding)].map(([, alike]) => {
    const findings = [...new Set(alike.map(({ finding }) => finding))].join('; ')
    return alike[0]?.advice ? findings + DASH + alike[0].advice : findings
  })
}

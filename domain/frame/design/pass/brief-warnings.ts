import { groupBy } from '@/domain/shared/lists'

const DASH = ' — '

/** What findings end with alike stands at the last one only: "wall N; wall S is short". */
function joined(findings: readonly string[]): string {
  const words = findings.map((finding) => finding.split(' '))
  const [first = []] = words
  let shared = 0
  while (words.every((own) => shared < own.length - 1 && own.at(-1 - shared) === first.at(-1 - shared))) shared++
  const starts = words.slice(0, -1).map((own) =>
    own
      .slice(0, own.length - shared)
      .join(' ')
      .replace(/:$/, ''),
  )
  return [...starts, ...findings.slice(-1)].join('; ')
}

/** What several findings ask for is said once: "wall N is short; wall S is short — make them longer." */
export function withSharedAdvice(warnings: readonly string[]): string[] {
  const parts = warnings.map((warning) => {
    const [finding = '', ...advice] = warning.split(DASH)
    return { finding, advice: advice.join(DASH) }
  })
  return [...groupBy(parts, ({ finding, advice }) => advice || finding)].map(([, alike]) => {
    const findings = joined([...new Set(alike.map(({ finding }) => finding))])
    return alike[0]?.advice ? findings + DASH + alike[0].advice : findings
  })
}

import { groupBy } from '@/domain/shared/lists'

/** Warnings as whoever pays for the house reads them: one thing once, and the gravest first. */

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

/** What keeps the house from being built, then what an engineer has to design, then what may fall. */
const GRAVEST = [/^Not for construction: /, /^Engineer design: /, /too weak|FAILS|cannot supply|would twist/]

function placeOf(warning: string): number {
  const place = GRAVEST.findIndex((words) => words.test(warning))
  return place < 0 ? GRAVEST.length : place
}

/** A warning is left out where another says the same and why it is grave: "Engineer design: …". */
export const gravestFirst = (warnings: readonly string[]): string[] =>
  warnings
    .filter((warning) => !warnings.some((other) => other.endsWith(`: ${warning}`)))
    .sort((one, other) => placeOf(one) - placeOf(other))

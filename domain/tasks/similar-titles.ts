const STOP_WORDS: ReadonlySet<string> = new Set(
  (
    'a an the to for of on about with and or re our my your their his her up in at by from ' +
    'please task remind me reminder'
  ).split(' '),
)

/** The words that carry a title's meaning, each once. Plurals count as the single thing. */
export function taskTitleWords(title: string | null | undefined): string[] {
  const words = (title ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9\s]/g, ' ')
    .split(/\s+/)
    .filter((word) => word !== '' && !STOP_WORDS.has(word))
  return [...new Set(words.map((word) => (word.length > 3 && /[^s]s$/.test(word) ? word.slice(0, -1) : word)))]
}

/**
 * Whether two titles say the same thing, so that no task is raised twice in slightly other words. Short titles must
 * match word for word; longer ones may differ by one more word in one of them.
 */
export function similarTaskTitles(one: string | null | undefined, other: string | null | undefined): boolean {
  const words = taskTitleWords(one)
  const others = taskTitleWords(other)
  const shorter = Math.min(words.length, others.length)
  const longer = Math.max(words.length, others.length)
  if (shorter === 0 || words.filter((word) => others.includes(word)).length < shorter) return false
  return longer - shorter <= (shorter <= 2 ? 0 : 1)
}

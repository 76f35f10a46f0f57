/**
 * Something that a design leaves out on the unsafe side. Issued frames rely on its members and checks as they are, so
 * these stay; but an engineer signs the design, and has to know which members it does not cover.
 */
export interface DesignGap {
  /** What is left out, and what to do about it: a sentence without its end. It has no colon. */
  matter: string
  /** The walls or members that it is about, the worst first. Without any there is no gap. */
  members: readonly string[]
  /** Whoever plans or builds the house can mend it without an engineer. */
  isForBuilder?: true
  /** What the members are, if some of them are clearly too weak: "lintels". The builder hears of it. */
  tooWeak?: string
}

const FOR_THE_BUILDER = 'Before you build: '
const FOR_THE_ENGINEER = 'For the engineer: '

export const gapSentence = ({ matter, members, isForBuilder }: DesignGap): string =>
  `${isForBuilder ? FOR_THE_BUILDER : FOR_THE_ENGINEER}${matter}: ${members.join(', ')}.`

/** A design holds its gaps among its other texts. This tells which they are, what each is about, and for whom it is. */
export function gapsAmong(texts: readonly string[]): { matter: string; sentence: string; isForBuilder: boolean }[] {
  return texts.flatMap((sentence) => {
    const start = [FOR_THE_BUILDER, FOR_THE_ENGINEER].find((words) => sentence.startsWith(words))
    if (!start) return []
    const [matter = ''] = sentence.slice(start.length).split(': ', 1)
    return [{ matter, sentence, isForBuilder: start === FOR_THE_BUILDER }]
  })
}

/** How much of a member is used, by a rough calculation: above 1 it is more than the member has. */
export interface MemberUse {
  name: string
  use: number
  /** What is said of the member in place of the percentage: "27.5 kN on 14.9 kN". */
  figures?: string
  /** What uses it that much: "in the wind". */
  why?: string
}

export const because = (why: string, uses: readonly MemberUse[]): MemberUse[] => uses.map((use) => ({ ...use, why }))

/** Where the figure is rough, or a site decides a few per cent, a member is named only when it is over by this much. */
export const CLEARLY = 1.1

const percentsOf = ({ use }: MemberUse): number => Math.round(use * 100)

export const isUsedUp = (member: MemberUse): boolean => percentsOf(member) > 100

/** The members that are used up, the worst first, each once and with its worst figure: "L1.A-2 (144% in the wind)". */
export function usedUp(uses: readonly MemberUse[]): string[] {
  const worst = new Map<string, MemberUse>()
  for (const member of uses) {
    const known = worst.get(member.name)
    if (!known || member.use > known.use) worst.set(member.name, member)
  }
  return [...worst.values()]
    .filter(isUsedUp)
    .map((member) => ({ ...member, percents: percentsOf(member) }))
    .sort((one, other) => (one.percents === other.percents ? 0 : other.percents - one.percents))
    .map(({ name, percents, figures, why }) => `${name} (${figures ?? `${percents}%`}${why ? ` ${why}` : ''})`)
}

/** Members that look too weak, for the engineer. `what` they are, in a word. */
export const lookTooWeak = (what: string, matter: string, uses: readonly MemberUse[]): DesignGap => ({
  matter,
  members: usedUp(uses),
  ...(uses.some(({ use }) => use > CLEARLY) && { tooWeak: what }),
})

import { keyValueStore } from '@/client/platform/key-value-store'
import type { ProgrammeGlance } from '@/domain/programme/glance'

/**
 * A job's programme is read after the job is shown, and its card stands in the middle of the screen. So the phone remembers
 * how high it was the last time, with text of the usual size.
 */

/** The height of the card's padding, the share that is done, and the bar. */
const TOP = 68
/** What is on now, or comes next; and the tasks that are late. */
const LINE = 48
const LATE = 29
const HIGHEST = TOP + 2 * LINE + LATE

const keyOf = (job: string) => `tarnel.programme-height.${job}`

const heightOf = ({ now, next, late }: ProgrammeGlance): number =>
  TOP + (now.length > 0 ? LINE : 0) + (next ? LINE : 0) + (late > 0 ? LATE : 0)

/** 0 for a job that had no programme. One that was never opened here gets room for everything that the card may say. */
export async function programmeHeight(job: string): Promise<number> {
  const stored = await keyValueStore.getItem(keyOf(job)).catch(() => null)
  return stored === null ? HIGHEST : Number(stored) || 0
}

export function rememberProgramme(job: string, glance: ProgrammeGlance | null): void {
  keyValueStore.setItem(keyOf(job), String(glance ? heightOf(glance) : 0)).catch(() => undefined)
}

/**
 * A camera reads a code again and again while it is in view, and each label counts once. A code is a new scan when it
 * was out of view for as long as the screen says, or for a moment while another code was read. Two labels side by side
 * are both in view all the time, so neither becomes new by the other.
 */

/** A code that is in view may be missed in some of the camera's pictures. */
const MISSED_MS = 1_000

export interface ScanMemory {
  /** Whether this read is a new scan. */
  isNew: (text: string, now: number, repeatMs: number) => boolean
  /** Leaves out the time that recording a scan took: what was in view before it still is. */
  skip: (ms: number) => void
}

export function scanMemory(): ScanMemory {
  const lastSeen = new Map<string, number>()
  let previous: string | null = null
  return {
    isNew: (text, now, repeatMs) => {
      const away = now - (lastSeen.get(text) ?? Number.NEGATIVE_INFINITY)
      const isNew = away >= (previous === text ? repeatMs : Math.min(repeatMs, MISSED_MS))
      for (const [other, at] of lastSeen) if (now - at >= repeatMs) lastSeen.delete(other)
      lastSeen.set(text, now)
      previous = text
      return isNew
    },
    skip: (ms) => {
      for (const [text, at] of lastSeen) lastSeen.set(text, at + ms)
    },
  }
}

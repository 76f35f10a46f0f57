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
  /** The code was recorded, so it lies there until it is taken away, also while nothing is scanned. */
  keep: (text: string) => void
  /** Whatever was read and not recorded is new again. */
  forgetOthers: () => void
  /** A read while nothing is scanned. */
  see: (text: string, now: number, repeatMs: number) => void
}

export function scanMemory(): ScanMemory {
  const lastSeen = new Map<string, number>()
  const recorded = new Set<string>()
  let previous: string | null = null
  return {
    isNew: (text, now, repeatMs) => {
      const away = now - (lastSeen.get(text) ?? Number.NEGATIVE_INFINITY)
      const isNew = away >= (previous === text ? repeatMs : Math.min(repeatMs, MISSED_MS))
      for (const [other, at] of lastSeen) if (now - at >= repeatMs) lastSeen.delete(other)
      if (isNew) recorded.delete(text)
      lastSeen.set(text, now)
      previous = text
      return isNew
    },
    skip: (ms) => {
      for (const [text, at] of lastSeen) lastSeen.set(text, at + ms)
    },
    keep: (text) => {
      recorded.add(text)
    },
    forgetOthers: () => {
      for (const text of lastSeen.keys()) if (!recorded.has(text)) lastSeen.delete(text)
    },
    see: (text, now, repeatMs) => {
      const at = lastSeen.get(text)
      if (at !== undefined && now - at < repeatMs && recorded.has(text)) lastSeen.set(text, now)
    },
  }
}

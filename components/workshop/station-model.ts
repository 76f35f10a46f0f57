import type { ScannedJob } from '@/client/station-clock'
import { SCAN_WORDS, type ScanAction, type ScanResult, scanSummary, wordOf } from '@/domain/workshop/label-words'
import { isPassGood, type StationWorker } from '@/domain/workshop/station-rules'
import { joined } from './label-model'

/** What a device at a workshop station counts and says. */

/** What the answer to a scan says of the thing that was scanned. */
export interface StationScan extends ScanResult {
  context?: {
    /** "crate" for the label of a crate. */
    kind?: string | null
    project?: { id: string; name?: string | null } | null
    unit?: { tag?: string | null } | null
    label?: string | null
    /** How many parts the unit has, and on how many of them each action was recorded. */
    floor?: { parts?: number | null; done?: Readonly<Record<string, number>> | null } | null
  } | null
}

export function scanToast(answer: StationScan, action: ScanAction): string {
  const { unit, label, floor } = answer.context ?? {}
  const word = wordOf(SCAN_WORDS, action)
  const head = joined([unit?.tag, label]) || 'Label'
  const count = floor?.parts ? ` · ${floor.done?.[action] ?? 0} of ${floor.parts} ${word.toLowerCase()}` : ''
  return joined([`${head} — ${word}${count}`, scanSummary(answer)], '\n')
}

// The jobs that somebody scanned parts of ----------------------------------------------------------------------------

/** By worker. The day is the one on which the jobs were scanned: a shift is shared out by no other day's scans. */
export type Tallies = ReadonlyMap<string, { day: string; jobs: readonly ScannedJob[] }>

export const jobsToday = (tallies: Tallies, workerId: string, today: string): readonly ScannedJob[] => {
  const tally = tallies.get(workerId)
  return tally?.day === today ? tally.jobs : []
}

export function withScan(
  tallies: Tallies,
  workerId: string,
  { id, name = null }: { id: string; name?: string | null },
  today: string,
): Tallies {
  const before = jobsToday(tallies, workerId, today)
  const count = (before.find((job) => job.id === id)?.count ?? 0) + 1
  const jobs =
    count > 1 ? before.map((job) => (job.id === id ? { id, name, count } : job)) : [...before, { id, name, count }]
  return new Map(tallies).set(workerId, { day: today, jobs })
}

// Who is signed on ---------------------------------------------------------------------------------------------------

const IDLE_MS = 900_000

/** With several at one device, a name that nobody has used for long is no longer chosen: the next scan may be another's. */
export const isLeftIdle = (workers: readonly StationWorker[], lastActivity: number, now: number): boolean =>
  workers.length > 1 && now - lastActivity > IDLE_MS

/** The same list while nobody's pass has run out. */
export function withGoodPasses(workers: readonly StationWorker[], now: number): readonly StationWorker[] {
  const good = workers.filter((worker) => isPassGood(worker, now))
  return good.length === workers.length ? workers : good
}

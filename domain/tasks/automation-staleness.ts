import { DAY_MS } from '@/domain/shared/days'

/*
 * Recurring automations cost AI work each time they run. Those of a job that nobody opens are first flagged with a
 * notice, then paused; opening the job before that starts the count again.
 */

/** Automations get a notice after so many days in which nobody opened the job. */
export const STALE_AFTER_DAYS = 14
/** Days from the notice to the pause. */
export const NOTICE_GRACE_DAYS = 14
/** Openings of jobs are recorded from here on: the time before says nothing. */
export const TELEMETRY_LIVE_FROM = '2026-08-18T00:00:00Z'

/** The reason that is stored with a paused automation. */
export const PAUSE_REASON = {
  stale: 'stale: no response to the automation notice',
  preLaunch: 'pre-launch project (created before 2026-07-20)',
} as const

export type PauseKind = 'stale' | 'pre_launch' | 'manual'
export type StaleAction = 'fresh' | 'notice' | 'waiting' | 'pause'

/** A text that can't be read counts as missing. */
type Instant = Date | string | null | undefined

const timeOf = (instant: Instant): number | null => {
  const time = instant instanceof Date ? instant.getTime() : Date.parse(instant ?? '')
  return Number.isNaN(time) ? null : time
}

export interface JobOpenings {
  lastOpenedAt?: Instant
  createdAt?: Instant
  telemetryLiveFrom?: Instant
  now: Date | string
}

/** Days since somebody opened the job, with their fraction. */
export function daysSinceSeen({ lastOpenedAt, createdAt, telemetryLiveFrom, now }: JobOpenings): number {
  const today = timeOf(now) ?? Date.now()
  const seen = timeOf(lastOpenedAt) ?? timeOf(createdAt) ?? today
  const countedFrom = timeOf(telemetryLiveFrom ?? TELEMETRY_LIVE_FROM) ?? 0
  return (today - Math.max(seen, countedFrom)) / DAY_MS
}

export function decideStaleAction({ noticeSentAt, ...job }: JobOpenings & { noticeSentAt?: Instant }): StaleAction {
  if (daysSinceSeen(job) < STALE_AFTER_DAYS) return 'fresh'
  const notice = timeOf(noticeSentAt)
  if (notice === null) return 'notice'
  const waited = (timeOf(job.now) ?? Date.now()) - notice
  return waited >= NOTICE_GRACE_DAYS * DAY_MS ? 'pause' : 'waiting'
}

export const pauseDueAt = (noticeSentAt: Instant): Date =>
  new Date((timeOf(noticeSentAt) ?? Date.now()) + NOTICE_GRACE_DAYS * DAY_MS)

export function classifyPauseReason(reason: string | null | undefined): PauseKind {
  const text = (reason ?? '').toLowerCase()
  if (text.startsWith('stale') || text.includes('not opened')) return 'stale'
  return text.startsWith('pre-launch') ? 'pre_launch' : 'manual'
}

const EXPLANATIONS: ReadonlyMap<unknown, string> = new Map<PauseKind, string>([
  [
    'stale',
    `Automations on this project are paused — nobody opened it for ${STALE_AFTER_DAYS} days after we flagged it, so they were spending credits on work no one was reading.`,
  ],
  [
    'pre_launch',
    'Automations on this project are paused. It predates the current release, so its recurring jobs were switched off rather than left running against old data.',
  ],
  ['manual', 'Automations on this project are paused.'],
])

export const pauseExplanation = (kind: unknown): string | null => EXPLANATIONS.get(kind) ?? null

import {
  type BoardShift,
  byKind,
  byText,
  type PersonKind,
  personKey,
  personKind,
  shownCompany,
  shownName,
} from '@/domain/costing/board-shift'
import { activityOf } from '@/domain/costing/shift-activities'
import { zonedDate } from '@/domain/costing/work-days'
import { compareCodes } from '@/domain/shared/lists'

/*
 * The shifts that are open at this moment, by job and by crew or company, and the people who probably forgot to sign
 * out.
 */

/** A shift of today that has run this long is picked out. */
export const NOW_LONG_OPEN_HOURS = 10

export interface LabourNowPerson {
  shift_id: string
  key: string
  kind: PersonKind
  name: string
  company: string | null
  crew_member_id: string | null
  since: string
  /** How long the shift has been open. */
  minutes: number
  /** True when the shift has been open since an earlier day. */
  stale: boolean
  long_open: boolean
}

export interface LabourNowGroup {
  key: string
  label: string
  kind: PersonKind
  people: LabourNowPerson[]
}

export interface LabourNowJob {
  /** Null for time away from jobs. */
  project_id: string | null
  label: string
  people: number
  groups: LabourNowGroup[]
}

export interface LabourNow {
  jobs: LabourNowJob[]
  totals: Record<'people' | PersonKind | 'jobs' | 'stale' | 'long_open', number>
}

const GROUP_LABELS: Record<PersonKind, string> = { crew: 'Our crew', subbie: 'Subcontractor', visitor: 'Visitors' }

function newJob(shift: BoardShift): LabourNowJob {
  const projectId = shift.project_id || null
  const activity = activityOf(shift.activity)
  const awayLabel = activity === 'project' ? 'No job picked' : activity
  return { project_id: projectId, label: projectId ? shift.project_name || 'Job' : awayLabel, people: 0, groups: [] }
}

function groupFor(job: LabourNowJob, kind: PersonKind, company: string | null): LabourNowGroup {
  const key = kind === 'crew' ? 'crew' : `${kind}:${(company ?? '').toLowerCase()}`
  const known = job.groups.find((group) => group.key === key)
  if (known) return known
  const group: LabourNowGroup = { key, label: company ?? GROUP_LABELS[kind], kind, people: [] }
  job.groups.push(group)
  return group
}

export interface LabourNowInput {
  shifts: readonly BoardShift[]
  now: Date | string
  timeZone?: string
}

export function buildLabourNow({ shifts, now, timeZone }: LabourNowInput): LabourNow {
  const today = zonedDate(now, timeZone)
  const byJob = new Map<string, LabourNowJob>()
  const totals = { people: 0, crew: 0, subbie: 0, visitor: 0, jobs: 0, stale: 0, long_open: 0 }

  for (const shift of shifts) {
    if (shift.end_time) continue
    const jobKey = shift.project_id || `oh:${activityOf(shift.activity)}`
    const job = byJob.get(jobKey) ?? newJob(shift)
    byJob.set(jobKey, job)

    const kind = personKind(shift)
    const company = shownCompany(shift)
    const minutes = Math.max(0, Math.round((new Date(now).getTime() - new Date(shift.start_time).getTime()) / 60_000))
    const stale = zonedDate(shift.start_time, timeZone) < today
    const longOpen = !stale && minutes >= NOW_LONG_OPEN_HOURS * 60
    groupFor(job, kind, company).people.push({
      shift_id: shift.id,
      key: personKey(shift),
      kind,
      name: shownName(shift),
      company,
      crew_member_id: shift.crew_member_id || null,
      since: shift.start_time,
      minutes,
      stale,
      long_open: longOpen,
    })
    job.people += 1
    totals.people += 1
    totals[kind] += 1
    if (stale) totals.stale += 1
    if (longOpen) totals.long_open += 1
  }

  const jobs = [...byJob.values()].sort(
    (one, other) =>
      Number(!one.project_id) - Number(!other.project_id) ||
      other.people - one.people ||
      byText(one.label, other.label),
  )
  for (const job of jobs) {
    job.groups.sort((one, other) => byKind(one, other) || byText(one.label, other.label))
    for (const group of job.groups) {
      group.people.sort((one, other) => compareCodes(one.since, other.since))
    }
  }
  totals.jobs = jobs.filter((job) => job.project_id).length
  return { jobs, totals }
}

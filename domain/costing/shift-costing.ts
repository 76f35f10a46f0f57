import { type CrewPayRate, type CrewRates, crewRateOn, effectiveCostRate, readRate } from '@/domain/costing/crew-rates'
import {
  DEFAULT_LABOUR_ONCOSTS,
  employmentTypeIn,
  type LabourOncosts,
  type OvertimeRule,
} from '@/domain/costing/labour-oncosts'
import { activityOf, LEAVE_ACTIVITIES, type ShiftActivity } from '@/domain/costing/shift-activities'
import { HOUR_MS } from '@/domain/shared/days'
import { type ByKey, compareCodes, groupBy, valueAt } from '@/domain/shared/lists'
import { numberOrZero } from '@/domain/shared/numbers'
import { cents, roundTo } from '@/domain/shared/rounding'
import type { Row } from '@/domain/shared/tables'

/*
 * What a shift costs: its payable hours at the person's rate of that day. Overtime hours are part of those hours; the
 * overtime rule adds only the premium on the pay for them, without on-costs. Leave costs the bare pay.
 */

type Shift = Row<'shifts'>

/** The time that somebody worked. An open shift has no end yet. */
export type ShiftSpan = Pick<Shift, 'start_time'> & Partial<Pick<Shift, 'end_time' | 'unpaid_break_minutes'>>
export type WorkedShift = ShiftSpan &
  Pick<Shift, 'id'> &
  Partial<Pick<Shift, 'crew_member_id' | 'project_id' | 'activity'>>

export interface ShiftCost {
  /** Payable hours, overtime included. */
  hours: number
  overtime_hours: number
  /** Dollars an hour, or null when the person has no rate. */
  rate: number | null
  /** The premium for an hour of overtime, also for people who get none. */
  overtime_extra: number
  /** Dollars, or null when the shift can't be priced. */
  cost: number | null
}

/** Hours to two decimals, less the unpaid break; 0 while the shift is open. */
export function shiftPayableHours(shift: ShiftSpan): number {
  if (!shift.end_time) return 0
  const elapsed = new Date(shift.end_time).getTime() - new Date(shift.start_time).getTime()
  if (!(elapsed > 0)) return 0
  return Math.max(0, cents(elapsed / HOUR_MS - numberOrZero(shift.unpaid_break_minutes) / 60))
}

type LocalDate = (stamp: string) => string
type WeekOf = (day: string) => string

const byStart = (one: ShiftSpan, other: ShiftSpan): number => compareCodes(one.start_time, other.start_time)

/**
 * Overtime hours of one person's shifts, by shift id. A shift counts whole to the day and the week it starts in, and
 * past both thresholds it takes the larger excess, never the sum.
 */
export function overtimeHours(
  shifts: readonly WorkedShift[],
  rule: OvertimeRule,
  localDate: LocalDate,
  weekOf: WeekOf,
): Map<string, number> {
  const overtime = new Map<string, number>()
  const byDay = new Map<string, number>()
  const byWeek = new Map<string, number>()
  const excess = (hours: number, before: number, threshold: number | null) =>
    threshold ? Math.min(hours, Math.max(0, before + hours - threshold)) : 0

  for (const shift of shifts.filter((candidate) => candidate.end_time).sort(byStart)) {
    const hours = shiftPayableHours(shift)
    const day = localDate(shift.start_time)
    const week = weekOf(day)
    const dayBefore = byDay.get(day) ?? 0
    const weekBefore = byWeek.get(week) ?? 0
    const daily = excess(hours, dayBefore, rule.daily_after_hours)
    const weekly = excess(hours, weekBefore, rule.weekly_after_hours)
    overtime.set(shift.id, cents(Math.max(daily, weekly)))
    byDay.set(day, dayBefore + hours)
    byWeek.set(week, weekBefore + hours)
  }
  return overtime
}

export interface CostingOptions {
  /** Each crew member's own rates, by their id. */
  crew: ByKey<CrewRates>
  history?: ByKey<readonly CrewPayRate[]>
  oncosts?: LabourOncosts
  /** The day of a time stamp where the organisation is. */
  localDate: LocalDate
  /** What names the week of a day: `mondayOf`. */
  weekOf: WeekOf
}

const NO_RATES: CrewRates = { cost_rate: null, pay_rate: null, employment_type: null, oncost_pct: null }

/** The cost of each crew shift, by shift id. Shifts of anyone but crew are left out. */
export function costShifts(shifts: readonly WorkedShift[], options: CostingOptions): Map<string, ShiftCost> {
  const oncosts = options.oncosts ?? DEFAULT_LABOUR_ONCOSTS
  const rule = oncosts.overtime ?? null
  const byCrew = groupBy(shifts, (shift) => shift.crew_member_id || null)
  const costs = new Map<string, ShiftCost>()
  for (const [crewId, own] of byCrew) {
    const crew = valueAt(options.crew, crewId) ?? NO_RATES
    const history = valueAt(options.history, crewId) ?? []
    const overtime = rule && overtimeHours(own, rule, options.localDate, options.weekOf)
    for (const shift of own) {
      const rates = crewRateOn(crew, history, options.localDate(shift.start_time))
      costs.set(shift.id, costShift(shift, rates, oncosts, overtime?.get(shift.id) ?? 0))
    }
  }
  return costs
}

function costShift(shift: WorkedShift, rates: CrewRates, oncosts: LabourOncosts, pastThreshold: number): ShiftCost {
  const hours = shiftPayableHours(shift)
  const loaded = effectiveCostRate(rates, oncosts).rate
  const pay = readRate(rates.pay_rate) ?? loaded

  if (LEAVE_ACTIVITIES.includes(activityOf(shift.activity))) {
    return { hours, overtime_hours: 0, rate: pay, overtime_extra: 0, cost: pay ? cents(hours * pay) : null }
  }
  const rule = oncosts.overtime
  const getsOvertime = rule ? employmentTypeIn(rule.applies_to, rates.employment_type || 'employee') : false
  const overtime = getsOvertime ? pastThreshold : 0
  const premium = rule ? cents((pay ?? 0) * (rule.multiplier - 1)) : 0
  const cost = loaded ? cents(hours * loaded + overtime * premium) : null
  return { hours, overtime_hours: overtime, rate: loaded, overtime_extra: premium, cost }
}

export interface ChargeableHours {
  total: number
  /** Hours on a job. */
  chargeable: number
  non_project: number
  /** "other" also holds job time that names no job. */
  by_activity: Partial<Record<ShiftActivity, number>>
  /** The chargeable part of all hours, to four decimals; null without hours. */
  ratio: number | null
}

export function chargeableHours(shifts: readonly WorkedShift[]): ChargeableHours {
  let total = 0
  let chargeable = 0
  const byActivity: ChargeableHours['by_activity'] = {}
  for (const shift of shifts) {
    const hours = shiftPayableHours(shift)
    if (hours <= 0) continue
    const activity = activityOf(shift.activity)
    const bucket = activity === 'project' && !shift.project_id ? 'other' : activity
    total += hours
    if (bucket === 'project') chargeable += hours
    byActivity[bucket] = cents((byActivity[bucket] ?? 0) + hours)
  }
  return {
    total: cents(total),
    chargeable: cents(chargeable),
    non_project: cents(total - chargeable),
    by_activity: byActivity,
    ratio: total > 0 ? roundTo(chargeable / total, 4) : null,
  }
}

import { addDays, isoWeekday } from '@/domain/shared/days'

const MONDAY = 1
const TUESDAY = 2

/** The first such weekday of a month is number 1; number 0 is the last one of the month before. */
function weekdayOfMonth(year: number, month: number, weekday: number, number: number): string {
  const first = `${year}-${String(month).padStart(2, '0')}-01`
  return addDays(first, ((weekday - isoWeekday(first) + 7) % 7) + 7 * (number - 1))
}

/** The anonymous Gregorian computation; its letters are the customary ones. */
function easterSunday(year: number): string {
  const whole = Math.floor
  const a = year % 19
  const b = whole(year / 100)
  const c = year % 100
  const d = whole(b / 4)
  const e = b % 4
  const f = whole((b + 8) / 25)
  const g = whole((b - f + 1) / 3)
  const h = (19 * a + b - d - g + 15) % 30
  const i = whole(c / 4)
  const k = c % 4
  const l = (32 + 2 * e + 2 * i - h - k) % 7
  const m = whole((a + 11 * h + 22 * l) / 451)
  const days = h + l - 7 * m + 114
  return addDays(`${year}-${String(whole(days / 31)).padStart(2, '0')}-01`, days % 31)
}

/** The weekday off for a holiday on a weekend. Where another holiday has taken that day, it is a later one. */
function observed(day: string, taken?: string): string {
  const weekday = isoWeekday(day)
  const monday = addDays(day, weekday > 5 ? 8 - weekday : 0)
  return monday === taken ? addDays(monday, 1) : monday
}

/** By state: the month, and which Monday of it (Melbourne Cup Day is a Tuesday). */
const STATE_HOLIDAYS: readonly { states: readonly string[]; month: number; number: number; weekday?: number }[] = [
  // The sovereign's birthday. Every other state has it in June.
  { states: ['QLD'], month: 10, number: 1 },
  { states: ['WA'], month: 10, number: 0 },
  // Labour Day
  { states: ['QLD', 'NT'], month: 5, number: 1 },
  { states: ['NSW', 'ACT', 'SA'], month: 10, number: 1 },
  { states: ['VIC', 'TAS'], month: 3, number: 2 },
  { states: ['WA'], month: 3, number: 1 },
  // Melbourne Cup Day, Canberra Day, Western Australia Day, Picnic Day
  { states: ['VIC'], month: 11, number: 1, weekday: TUESDAY },
  { states: ['ACT'], month: 3, number: 2 },
  { states: ['WA'], month: 6, number: 1 },
  { states: ['NT'], month: 8, number: 1 },
]

/** The public holidays of a year in an Australian state, in order. A state that isn't known has those of all states. */
export function auPublicHolidays(year: number, state: string): string[] {
  const newYear = observed(`${year}-01-01`)
  const christmas = observed(`${year}-12-25`)
  const easter = easterSunday(year)
  const days = [
    newYear,
    observed(`${year}-01-26`, newYear),
    addDays(easter, -2),
    addDays(easter, -1),
    addDays(easter, 1),
    `${year}-04-25`, // Anzac Day stays on its day, on a weekend too.
    christmas,
    observed(`${year}-12-26`, christmas),
    ...STATE_HOLIDAYS.filter(({ states }) => states.includes(state)).map(({ month, number, weekday = MONDAY }) =>
      weekdayOfMonth(year, month, weekday, number),
    ),
  ]
  if (state !== 'QLD' && state !== 'WA') days.push(weekdayOfMonth(year, 6, MONDAY, 2))
  return [...new Set(days)].sort()
}

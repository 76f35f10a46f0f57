/** The hours in which a person wants no alerts. They may run over midnight. */
export interface QuietHours {
  quiet_from_hour?: number | null
  quiet_until_hour?: number | null
}

const isHour = (hour: unknown): hour is number => Number.isInteger(hour) && Number(hour) >= 0 && Number(hour) <= 23

export function inQuietHours(prefs: QuietHours | null | undefined, hour: number): boolean {
  const { quiet_from_hour: from, quiet_until_hour: until } = prefs ?? {}
  if (!isHour(from) || !isHour(until) || from === until) return false
  return from < until ? hour >= from && hour < until : hour >= from || hour < until
}

/** The whole minutes until alerts come again, or null when they come now. */
export function minutesUntilQuietEnds(
  prefs: QuietHours | null | undefined,
  hour: number,
  minute: number,
): number | null {
  if (!inQuietHours(prefs, hour)) return null
  const until = prefs?.quiet_until_hour ?? 0
  return ((until - hour + 24) % 24) * 60 - Math.min(Math.max(Math.trunc(minute), 0), 59)
}

/** An hour as people say it: "9pm", "12am". */
export function hourLabel(hour: number): string {
  const ofDay = ((Math.trunc(hour) % 24) + 24) % 24
  return `${ofDay % 12 || 12}${ofDay < 12 ? 'am' : 'pm'}`
}

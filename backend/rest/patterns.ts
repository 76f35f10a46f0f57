import { RestError } from '@/backend/rest/errors'

/**
 * An embedded database has little room, and can't be stopped. A pattern for which it has too little makes it stand still
 * until it is started again, so such ones are refused before they reach it, as a server refuses those too large for it.
 */

/** The steps for which there is room: it was seen to end at some 12,000. */
const MOST_STEPS = 5000

/** What goes back to an earlier group, as `(.+)(.+)\2\1` does, can take hours for one row. */
const GOES_BACK = /\\[1-9]/

/** Each bracket stands in those around it, and takes more room than a character. */
const STEPS_OF_BRACKET = 10

/** The steps of a pattern once its repetitions are written out, or more: those of groups count as if inside each other. */
function stepsOf(pattern: string): number {
  let steps = pattern.length + pattern.split('(').length * STEPS_OF_BRACKET
  let times = 1
  // Where spaces and comments are passed over, a group may end before them.
  for (const [, before = '', least, most] of pattern.replaceAll('\\', '').matchAll(/(.?)\{(\d+),?(\d*)\}/gs)) {
    const count = Number(most || least)
    if (/[)\s]/.test(before)) times *= Math.max(count, 1)
    else steps += count
  }
  return steps * times
}

export function refuseLargePattern(pattern: string): void {
  if (GOES_BACK.test(pattern)) {
    throw new RestError(501, null, "The local backend can't look for what an earlier group found.")
  }
  if (stepsOf(pattern) <= MOST_STEPS) return
  throw new RestError(400, '2201B', 'invalid regular expression: regular expression is too complex')
}

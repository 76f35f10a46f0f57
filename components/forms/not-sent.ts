import { keptValue, keptValues } from '@/client/kept'
import { isUnsentPlace, photosText, type Unsent, unsentScreen } from '@/components/forms/unsent-work'
import { type FirstTry, sendingOf } from '@/components/forms/use-form'
import type { Here } from '@/components/ui/here'
import { isRecord } from '@/domain/shared/schema'

/** What was to be sent and hasn't got through, wherever on this phone it waits. */
export interface NotSent {
  id: string
  /** The person's own words. */
  what: string
  at: Here
}

interface Tried {
  saveId: string
  values: object
  tried: FirstTry
}

const isTried = (value: unknown): value is Tried => isRecord(value) && isRecord(value.values) && isRecord(value.tried)

const isFile = (value: unknown): boolean => isRecord(value) && typeof value.uri === 'string'

/** All that stands in a form, in its order. */
const partsOf = (value: unknown): unknown[] =>
  typeof value === 'object' && value !== null && !isFile(value) ? Object.values(value).flatMap(partsOf) : [value]

/** What was picked from a list stands in a form as one word. */
function wordsIn(values: object): string | undefined {
  const parts = partsOf(values)
  const texts = parts.flatMap((part) => (typeof part === 'string' && /\p{L}/u.test(part) ? [part.trim()] : []))
  const photos = parts.filter(isFile)
  return texts.find((text) => /\s/.test(text)) ?? (photos.length > 0 ? photosText(photos) : texts[0])
}

function waitingIn([name, value]: [string, unknown]): NotSent[] {
  if (isUnsentPlace(name)) {
    const onTheirWay = keptValue<readonly string[]>(sendingOf(name), []).read()
    return (value as readonly Unsent[])
      .filter(({ id }) => !onTheirWay.includes(id))
      .map(({ id, what, work }) => ({ id, what, at: unsentScreen(work) }))
  }
  if (!isTried(value) || keptValue(sendingOf(name), null).read() === value.saveId) return []
  const { saveId, values, tried } = value
  return [{ id: saveId, what: wordsIn(values) ?? tried.from.title, at: tried.from }]
}

export const notSent = (): NotSent[] => [...keptValues()].flatMap(waitingIn)

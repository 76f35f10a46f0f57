import { errorMessage } from '@/client/api-error'
import { defectsApi, type NewDefect } from '@/client/defects-api'
import type { PhotoFile } from '@/client/photos'
import { counted } from '@/domain/shared/texts'
import { keptValue } from './use-kept'

/**
 * What failed to reach a job. Photos taken in the app, and words whose form was left, are nowhere else, so they wait
 * with the screen of the job that they belong to until they are sent again.
 */
export interface Unsent {
  id: number
  /** "2 photos", or the words. */
  what: string
  send: () => Promise<unknown>
  sending: boolean
}

/** A screen of a job. */
export type UnsentPlace = `${'diary' | 'defects' | 'documents' | 'variations'} ${string}`

export const NOTHING_UNSENT: readonly Unsent[] = []

export const photosText = (photos: readonly unknown[]): string => counted(photos.length, 'photo')

let lastId = 0

/** Fails as `send` does. What still stands in its form needs no keeping. */
export async function sendOrKeep<Answer>(
  place: UnsentPlace,
  what: string,
  send: () => Promise<Answer>,
  isInForm: () => boolean = () => false,
): Promise<Answer> {
  const unsent = keptValue(place, NOTHING_UNSENT)
  try {
    return await send()
  } catch (failure) {
    if (!isInForm()) unsent.set((others) => [...others, { id: ++lastId, what, send, sending: false }])
    throw failure
  }
}

/** Null, or why the photos of the logged defect did not upload. */
export async function logDefect(
  projectId: string,
  defect: NewDefect,
  photos: readonly PhotoFile[],
): Promise<string | null> {
  const { id } = await defectsApi.create(projectId, defect)
  if (photos.length === 0) return null
  try {
    await sendOrKeep(`defects ${projectId}`, photosText(photos), () =>
      defectsApi.addPhotos(projectId, id, 'before', photos),
    )
    return null
  } catch (failure) {
    return errorMessage(failure)
  }
}

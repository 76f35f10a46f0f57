import { defectsApi } from '@/client/defects-api'
import { type DiaryEntry, type DiaryItem, diaryApi } from '@/client/diary-api'
import { documentsApi } from '@/client/documents-api'
import { entriesApi } from '@/client/entries-api'
import { keptNameOf, keptValue } from '@/client/kept'
import type { PhotoFile } from '@/client/photos'
import { otherPages } from '@/client/platform/other-pages'
import { errorMessage } from '@/client/requests/api-error'
import { newSaveId, saveIdAfter, stepOf, wasSavedBefore } from '@/client/requests/save-id'
import { rfisApi } from '@/client/rfis-api'
import { type Kind, photosText, placeOf, unsentAt, type Work, type WorkOf } from '@/components/forms/waiting-work'
import { captionOf, ofDay } from '@/components/projects/diary-model'
import { localDay } from '@/domain/shared/days'
import { shortDate } from '@/domain/shared/format'

/** Sends what has no form of its own to wait in: see `waiting-work.ts`. */

const FINAL_DIARY =
  "Today's diary is finalised, so nothing more can be added to it. Ask whoever finalised it, or add it on the web."

/** A phone without room keeps the words, and no photo. */
const GONE = 'The photo is not on this phone any more. Throw this away, and take another.'

/**
 * Photos that are in a diary already, though the note after them failed: each with its entry, or null if an earlier try had
 * put it into that of another day.
 */
const uploaded = new Map<string, string | null>()

/** The addresses of photos by the name that they have in one piece of work. */
const ofName = new Map<string, string[]>()

/** An iPhone's browser calls every photo "image.jpg": from the second on, such a name gets a number. */
function distinctName({ name, uri }: PhotoFile, saveId: string): string {
  const key = `${saveId} ${name}`
  const known = ofName.get(key) ?? []
  const kept = keptNameOf(uri)
  // Whoever has signed in anew finds it at another address.
  const found = known.findIndex((other) => other === uri || (kept !== null && keptNameOf(other) === kept))
  if (found < 0) ofName.set(key, [...known, uri])
  const place = found < 0 ? known.length : found
  return encodeURIComponent(name) + (place > 0 ? `.${place}` : '')
}

/** The names of photos that go to a diary in one request. */
type Together = readonly string[]

/** The requests of each work. They stay known when the app is closed. */
const NEVER_SENT: Readonly<Record<string, readonly Together[]>> = {}

/**
 * What was sent may have got through although its answer was lost, so it goes again as it went before: what has been added
 * since, or taken out, must not make another request of it.
 */
function inRequests(names: readonly string[], before: readonly Together[] = []): readonly Together[] {
  const added = names.filter((name) => !before.flat().includes(name))
  return added.length > 0 ? [...before, added] : before
}

/** The reason why something of the work waits by itself. Null when nothing does. */
type Left = string | null

/**
 * Adds what happened on a day to its entry, or to that of a later day. The next try may go to another one, which the
 * service takes for a change of what it has got: then each entry since is asked whether it has just this.
 */
export async function addOfDay(
  projectId: string,
  entry: DiaryEntry,
  day: string,
  item: DiaryItem,
  saveId: string,
): Promise<DiaryEntry> {
  const addTo = async ({ id, entry_date }: DiaryEntry) =>
    (await diaryApi.add(projectId, id, entry_date > day ? ofDay(day, item) : item, { saveId })).entry
  try {
    return await addTo(entry)
  } catch (failure) {
    if (!wasSavedBefore(failure)) throw failure
    const { entries } = await diaryApi.list(projectId)
    for (const other of entries.filter(({ entry_date }) => entry_date >= day)) {
      const found = await addTo(other).catch((refusal) => {
        if (!wasSavedBefore(refusal)) throw refusal
      })
      if (found) return found
    }
    throw failure
  }
}

/**
 * The words stand among the day's notes, where the diary shows them above the photos. They are the photos' name too, for
 * the job's documents. `today` gives the entry that it goes into, for a screen that may have opened it before.
 */
export async function addToDiary(
  { projectId, day, photos, note }: Omit<WorkOf<'diary'>, 'kind'>,
  saveId: string,
  today = async (): Promise<DiaryEntry> => (await diaryApi.openToday(projectId)).entry,
): Promise<null> {
  if (photos.length === 0 && !note) throw new Error(GONE)
  // Where the firm is, the day may be over before it is on the phone.
  const opened = localDay() > day ? null : await today()
  const isLate = !opened || opened.entry_date > day
  const own = isLate ? (await diaryApi.list(projectId)).entries.find((one) => one.entry_date === day) : undefined
  const entry = own && own.status !== 'final' ? own : (opened ?? (await today()))
  const work = `${projectId} ${saveId}`
  const sent = keptValue('diary photos sent together', NEVER_SENT)
  // An earlier try may have got through before the day was finalised: the service knows.
  if (entry.status === 'final' && !sent.read()[work]) throw new Error(FINAL_DIARY)
  const of = entry.entry_date > day ? `${shortDate(day)}: ` : ''
  /**
   * On a later day the same thing is sent to another entry, which the service takes for a change of it. It got through
   * before: gives false then.
   */
  const unlessSaved = (adding: Promise<unknown>): Promise<boolean> =>
    adding.then(
      () => true,
      (failure) => {
        if (!of || !wasSavedBefore(failure)) throw failure
        return false
      },
    )
  const keyOf = ({ uri }: PhotoFile) => `${work} ${uri}`
  const missing = photos.filter((photo) => !uploaded.has(keyOf(photo)))
  const caption = captionOf(note, missing)
  const words = caption ? of + caption : of.slice(0, -2)
  const nameOf = (photo: PhotoFile) => distinctName(photo, saveId)
  const requests = inRequests(missing.map(nameOf), sent.read()[work])
  sent.set((now) => ({ ...now, [work]: requests }))
  for (const names of requests) {
    const request = missing.filter((photo) => names.includes(nameOf(photo)))
    if (request.length === 0) continue
    const step = stepOf(saveId, names.join())
    const isHere = await unlessSaved(diaryApi.addPhotos(projectId, entry.id, request, words, { saveId: step }))
    for (const photo of request) uploaded.set(keyOf(photo), isHere ? entry.id : null)
  }
  // Photos of another day say which.
  const areOfOtherDay = of !== '' && photos.some((photo) => uploaded.get(keyOf(photo)) === entry.id)
  const text = note || (areOfOtherDay ? photosText(photos) : '')
  if (text) {
    const adding = addOfDay(projectId, entry, day, { kind: 'note', text }, `${saveId}.note`)
    // Nobody has changed words that only count the photos.
    await (note ? adding : unlessSaved(adding))
  }
  sent.set(
    ({ [work]: _, ...others }) => others,
    (left) => Object.keys(left).length > 0,
  )
  return null
}

const SEND: { [Of in Kind]: (work: WorkOf<Of>, saveId: string) => Promise<Left> } = {
  defect: async ({ projectId, projectName, defect, photos }, saveId) => {
    const { id } = await defectsApi.create(projectId, defect, { saveId })
    if (photos.length === 0) return null
    const work = { kind: 'defect photos', projectId, projectName, defectId: id, phase: 'before', photos } as const
    return sendOrKeep(work, photosText(photos), `${saveId}.photos`).catch(errorMessage)
  },

  'defect photos': async ({ projectId, defectId, phase, photos }, saveId) => {
    await defectsApi.addPhotos(projectId, defectId, phase, photos, { saveId })
    return null
  },

  diary: (work, saveId) => addToDiary(work, saveId),

  documents: async ({ projectId, files, type }, saveId) => {
    await documentsApi.upload(projectId, files, type, undefined, { saveId })
    return null
  },

  docket: async ({ projectId, photos: [photo] }, saveId) => {
    if (!photo) throw new Error(GONE)
    const { id } = await entriesApi.file('delivery_docket', projectId, photo, { saveId })
    entriesApi.keep(id).catch(() => undefined)
    return null
  },

  'rfi photos': async ({ projectId, rfiId, answerId, photos }, saveId) => {
    await rfisApi.attach(projectId, rfiId, photos, answerId ? 'response' : 'question', answerId, { saveId })
    return null
  },
}

export const sendWork = (work: Work, saveId: string): Promise<Left> =>
  (SEND[work.kind] as (work: Work, saveId: string) => Promise<Left>)(work, saveId)

/**
 * Fails as sending does, and the work then waits with its job. It is kept from the start: the phone may close the app while
 * photos upload, and they would be lost. `send` is the first try, where a screen knows more than the work tells.
 */
export async function sendOrKeep(
  work: Work,
  what: string,
  saveId = newSaveId(),
  send = (): Promise<Left> => sendWork(work, saveId),
): Promise<Left> {
  const unsent = unsentAt(placeOf(work))
  unsent.hide(saveId, true)
  unsent.add({ id: saveId, what, work })
  try {
    const left = await otherPages.sending(saveId, send())
    unsent.remove(saveId)
    return left
  } catch (failure) {
    unsent.rename(saveId, saveIdAfter(failure, saveId))
    throw failure
  } finally {
    unsent.hide(saveId, false)
  }
}

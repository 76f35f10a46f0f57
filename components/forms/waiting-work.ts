import type { NewDefect } from '@/client/defects-api'
import { keptValue } from '@/client/kept'
import type { PhotoFile } from '@/client/photos'
import type { FilePart } from '@/client/platform/file-parts'
import { wasSavedBefore } from '@/client/requests/save-id'
import type { Here } from '@/components/ui/here'
import { counted } from '@/domain/shared/texts'

/**
 * Photos, and what was captured on site, have no form of their own to wait in. What fails to get through waits on the
 * phone with the screen of the job that it belongs to, also when the app is closed meanwhile. So it is a record and not a
 * function. A new kind of work is a line in `Works` and one in `SEND` (`unsent-work.ts`).
 */
interface Works {
  defect: { defect: NewDefect; photos: readonly PhotoFile[] }
  'defect photos': { defectId: string; phase: 'before' | 'after'; photos: readonly PhotoFile[] }
  /** It belongs to the day on which it was taken, whenever it gets through. */
  diary: { day: string; photos: readonly PhotoFile[]; note: string }
  documents: { files: readonly FilePart[]; type: string }
  /** Of a delivery whose receipt was booked before its photo got through. */
  docket: { photos: readonly PhotoFile[] }
  /** The photos belong to the question, unless `answerId` names an answer. */
  'rfi photos': { rfiId: string; answerId: string | null; photos: readonly PhotoFile[] }
}

export type Kind = keyof Works
export type Work = { [Of in Kind]: { kind: Of; projectId: string; projectName?: string } & Works[Of] }[Kind]
export type WorkOf<Of extends Kind> = Extract<Work, { kind: Of }>

export interface Unsent {
  /** Stays the same however often it is sent. */
  id: string
  /** The name of the work: "2 photos", or the words. */
  what: string
  work: Work
  /** The number of photos and files that it began with: a phone without room keeps only the words. */
  files?: number
  /** Where it was sent before, in words: the person chose another job after an answer was lost. */
  sentTo?: readonly string[]
}

/** Told with a failure that says that the work was saved before. No list that the person is at may show it. */
export const savedWith = (failure: unknown, places: readonly string[] = []): string =>
  wasSavedBefore(failure) && places.length > 0 ? ` It is with ${places.join(' or ')}.` : ''

const filesOf = (work: Work): number => ('files' in work ? work.files : work.photos).length

/** What a person is told about a row that waits. */
export function waitingText({ what, work, files = 0 }: Unsent): string {
  const gone = files - filesOf(work)
  const lost =
    gone > 0 ? ` ${counted(gone, 'photo')} of it ${gone === 1 ? 'is' : 'are'} not on this phone any more.` : ''
  return `${what} didn't upload.${lost}`
}

const SCREENS = {
  defect: 'defects',
  'defect photos': 'defects',
  diary: 'diary',
  documents: 'documents',
  docket: 'documents',
  'rfi photos': 'rfis',
} as const

/** A screen of a job. */
export type UnsentPlace = `${(typeof SCREENS)[Kind]} ${string}`
export const placeOf = ({ kind, projectId }: Work): UnsentPlace => `${SCREENS[kind]} ${projectId}`

const PLACE = new RegExp(`^(?:${Object.values(SCREENS).join('|')}) \\S+$`)
export const isUnsentPlace = (name: string): name is UnsentPlace => PLACE.test(name)

/** The screen that lists it. */
export const unsentScreen = ({ kind, projectId: id, projectName: name }: Work): Here => ({
  pathname: `/project/[id]/${SCREENS[kind]}`,
  params: { id, ...(name && { name }) },
  title: name ?? '',
  eyebrow: kind === 'diary' ? 'site diary' : SCREENS[kind],
})

export const photosText = (photos: readonly unknown[]): string => counted(photos.length, 'photo')

const NOTHING: readonly Unsent[] = []
const NONE: readonly string[] = []

/** The unsent work of one screen. What is kept for a person stays theirs, also when they have signed out meanwhile. */
export function unsentAt(place: UnsentPlace) {
  const { read, set } = keptValue(place, NOTHING)
  const onTheirWay = keptValue(`${place} sending`, NONE)
  const fromElsewhere = keptValue(`${place} sending from elsewhere`, NONE)
  const change = (next: (now: readonly Unsent[]) => readonly Unsent[]) => set(next, (left) => left.length > 0)
  const marking = (marked: typeof onTheirWay) => (id: string, isMarked: boolean) =>
    marked.set((now) => [...now.filter((other) => other !== id), ...(isMarked ? [id] : [])], false)
  return {
    read,
    /** The ids of those that are being sent. */
    sending: onTheirWay.read,
    mark: marking(onTheirWay),
    /** The ids of those whose button shows by itself that they are being sent for the first time. */
    hidden: fromElsewhere.read,
    hide: marking(fromElsewhere),
    add: (added: Unsent) =>
      change((others) => [...others.filter(({ id }) => id !== added.id), { ...added, files: filesOf(added.work) }]),
    remove: (id: string) => change((others) => others.filter((other) => other.id !== id)),
    rename: (id: string, next: string) =>
      change((others) => others.map((other) => (other.id === id ? { ...other, id: next } : other))),
  }
}

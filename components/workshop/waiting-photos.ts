import { keptValue } from '@/client/kept'
import type { PhotoFile } from '@/client/photos'
import type { Here } from '@/components/ui/here'

/** A photo of a making stage, or of one line of its checklist. It waits on the phone until it has arrived. */
export interface StagePhotoToSend {
  id: string
  stageId: string
  checkId: string | null
  /** The name of what it shows, such as "Assembly". */
  of: string
  photo: PhotoFile
  /** The label's screen. An older version of the app didn't keep it. */
  from?: Here
}

const PLACE = 'stage photos of '
export const stagePhotosAt = (label: string): string => PLACE + label
export const areStagePhotos = (name: string): boolean => name.startsWith(PLACE)

const NO_PHOTOS: readonly StagePhotoToSend[] = []
/** `place`: the name under which those of a label are kept. */
export function photosWaitingAt(place: string) {
  const { set } = keptValue(place, NO_PHOTOS)
  return {
    remove: (id: string) =>
      set(
        (now) => now.filter((photo) => photo.id !== id),
        (left) => left.length > 0,
      ),
  }
}

const NONE: readonly string[] = []
/** The ids of those that are being sent. */
export const stagePhotosSending = () => keptValue('sending stage photos', NONE)

import { ensureAiConsent } from '@/client/ai-consent'
import { camera, type PhotoSource, type PickedImage, type PickOptions } from '@/client/platform/camera'
import { choose, showAlert } from '@/client/platform/dialogs'
import type { FilePart } from '@/client/platform/file-parts'
import { keyValueStore } from '@/client/platform/key-value-store'
import { signedInUserId } from '@/client/signed-in'

/**
 * How every screen gets photos. Each way gives a list, which is empty when the person declines, refuses or cancels:
 *
 *   const photos = await choosePhotos()
 *   if (photos.length > 0) await defectsApi.addPhotos(projectId, defectId, 'before', photos)
 */

/** A photo on the device, ready to be sent from its file. */
export type PhotoFile = FilePart

const WAYS = {
  camera: { most: 1, refused: 'Allow camera access to take a photo.' },
  library: { most: 6, refused: 'Allow photo access to choose a photo.' },
} satisfies Record<PhotoSource, { most: number; refused: string }>

const QUALITY = 0.7

function photoFile({ uri, type, name }: PickedImage, index: number): PhotoFile {
  const mediaType = type || 'image/jpeg'
  return {
    uri,
    type: mediaType,
    name: name || `photo-${Date.now()}-${index}.${mediaType.split('/')[1] ?? 'jpg'}`,
  }
}

/** For whom photos were last asked for: the phone may close the app meanwhile, and it has to know when it is back. */
const ASKED_BY = 'tarnel.photosAskedBy'
type Asker = 'chat' | 'capture'

const personIn = (words: string) => words.split(' ')[1]
const inWords = async (asker: Asker): Promise<string> => `${asker} ${await signedInUserId().catch(() => null)}`

export async function pickImages(asker: Asker, source: PhotoSource, options: PickOptions): Promise<PickedImage[]> {
  const me = await inWords(asker)
  const before = await keyValueStore.getItem(ASKED_BY).catch(() => null)
  // What the phone still holds of somebody else's would count as this person's from here on.
  if (before && personIn(before) !== personIn(me)) await camera.leftBehind().catch(() => [])
  await keyValueStore.setItem(ASKED_BY, me).catch(() => undefined)
  return camera.pick(source, options)
}

async function pick(source: PhotoSource): Promise<PhotoFile[]> {
  if (!(await ensureAiConsent())) return []
  const { most, refused } = WAYS[source]
  if (!(await camera.askPermission(source))) {
    showAlert('Permission needed', refused)
    return []
  }
  return (await pickImages('capture', source, { quality: QUALITY, most })).map(photoFile)
}

/** One photo, from the camera. */
export const takePhoto = (): Promise<PhotoFile[]> => pick('camera')

export const pickFromLibrary = (): Promise<PhotoFile[]> => pick('library')

/** Asks which of the two. */
export async function choosePhotos(): Promise<PhotoFile[]> {
  const way = await choose({ title: 'Add photo', choices: [{ label: 'Take photo' }, { label: 'Choose from library' }] })
  if (way === null) return []
  return way === 0 ? takePhoto() : pickFromLibrary()
}

/** The photo that was being taken when the phone closed the app, for whoever took it. What no chat asked for is Capture's. */
export async function photosLeftBehind(asker: Asker): Promise<PhotoFile[]> {
  const me = await inWords(asker)
  const askedBy = await keyValueStore.getItem(ASKED_BY).catch(() => null)
  const isMine = askedBy === null ? asker === 'capture' : askedBy === me
  return isMine ? (await camera.leftBehind().catch(() => [])).map(photoFile) : []
}

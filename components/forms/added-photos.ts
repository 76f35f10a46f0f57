import { choosePhotos, type PhotoFile } from '@/client/photos'
import { showAlert } from '@/client/platform/dialogs'
import { errorMessage } from '@/client/requests/api-error'
import { counted } from '@/domain/shared/texts'

/** Photos to add to something. A camera that can't be opened is said so, under this title, and gives none. */
export const photosToAdd = (failureTitle: string, pick = choosePhotos): Promise<PhotoFile[]> =>
  pick().catch((failure) => {
    showAlert(failureTitle, errorMessage(failure))
    return []
  })

export const photosText = (photos: readonly unknown[]): string => counted(photos.length, 'photo')

import { type PhotoFile, takePhoto } from '@/client/photos'
import { photosToAdd } from '@/components/forms/added-photos'
import { Button } from '@/components/ui'
import { counted } from '@/domain/shared/texts'

export interface PhotoButtonProps {
  /** The words on the button before there is a photo. */
  first: string
  photos: readonly PhotoFile[]
  disabled: boolean
  onAdd: (photos: readonly PhotoFile[]) => void
}

/** Takes photos that go with a form, one after the other, and counts them. */
export const PhotoButton = ({ first, photos, disabled, onAdd }: PhotoButtonProps) => (
  <Button
    compact
    variant="secondary"
    icon="camera-outline"
    label={photos.length === 0 ? first : counted(photos.length, 'photo')}
    disabled={disabled}
    onPress={async () => onAdd(await photosToAdd("Couldn't take the photo", takePhoto))}
    style={{ flexGrow: 1, minHeight: 48 }}
  />
)

import { StyleSheet, View } from 'react-native'
import type { PhotoFile } from '@/client/photos'
import { Thumbnails } from '@/components/forms/thumbnails'
import { Button } from '@/components/ui'

export interface PickedPhotosProps {
  photos: readonly PhotoFile[]
  /** What the button says before there is one. */
  first: string
  disabled: boolean
  onPhoto: () => void
}

/** The photos that go with a form, and the button for more. */
export const PickedPhotos = ({ photos, first, disabled, onPhoto }: PickedPhotosProps) => (
  <View style={styles.photos}>
    {photos.length > 0 && (
      <Thumbnails size={56} photos={photos.map(({ uri }, at) => ({ id: uri, url: uri, label: `Photo ${at + 1}` }))} />
    )}
    <Button
      compact
      variant="secondary"
      icon="camera-outline"
      label={photos.length > 0 ? 'Another photo' : first}
      disabled={disabled}
      onPress={onPhoto}
      style={styles.button}
    />
  </View>
)

const styles = StyleSheet.create({
  photos: { gap: 8 },
  // Pressed with gloves on.
  button: { minHeight: 48 },
})

import { Image, ScrollView, StyleSheet } from 'react-native'
import { colors, radius } from '@/components/ui/theme'

export interface ThumbnailsProps {
  photos: readonly { id: string; url: string; label: string }[]
  size?: number
}

/** Photos in a strip that scrolls sideways. */
export const Thumbnails = ({ photos, size = 88 }: ThumbnailsProps) => (
  <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.photos}>
    {photos.map(({ id, url, label }) => (
      <Image
        key={id}
        source={{ uri: url }}
        // A photo of 12 megapixels is made small before it is drawn, not after.
        resizeMethod="resize"
        accessible
        accessibilityLabel={label}
        style={[styles.photo, { width: size, height: size }]}
      />
    ))}
  </ScrollView>
)

const styles = StyleSheet.create({
  photos: { gap: 8 },
  photo: { borderRadius: radius.md, backgroundColor: colors.bgElevated },
})

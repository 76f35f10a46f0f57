import { StyleSheet, Text, View } from 'react-native'
import { Icon } from '@/components/ui/icon'
import { Press } from '@/components/ui/press'
import { colors, fonts, glass, radius, type } from '@/components/ui/theme'

interface DropZoneProps {
  onCamera: () => void
  onLibrary: () => void
}

/** The place for the first photo. */
export const DropZone = ({ onCamera, onLibrary }: DropZoneProps) => (
  <View>
    <Press
      role="button"
      aria-label="Take a photo"
      onPress={onCamera}
      style={({ pressed }) => [styles.zone, pressed && { backgroundColor: glass.card.pressed }]}
    >
      <Icon name="camera-outline" size={34} color={colors.accent} />
      <Text style={type.title}>Take a photo</Text>
    </Press>
    <Press role="button" onPress={onLibrary} style={styles.link}>
      <Text style={styles.linkText}>or choose from your library</Text>
    </Press>
  </View>
)

const styles = StyleSheet.create({
  zone: {
    height: 148,
    gap: 8,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderStyle: 'dashed',
    borderColor: colors.borderStrong,
    borderRadius: radius.xl,
  },
  link: { minHeight: 44, alignSelf: 'center', justifyContent: 'center', paddingHorizontal: 12, paddingVertical: 10 },
  linkText: { ...type.bodySmall, fontFamily: fonts.sansSemi, textAlign: 'center', color: colors.accent },
})

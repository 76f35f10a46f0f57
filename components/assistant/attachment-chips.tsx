import { ScrollView, StyleSheet, Text, View } from 'react-native'
import type { FilePart } from '@/client/platform/file-parts'
import { Icon } from '@/components/ui/icon'
import { Press } from '@/components/ui/press'
import { colors, radius, type } from '@/components/ui/theme'

interface AttachmentChipsProps {
  files: readonly FilePart[]
  onRemove: (file: FilePart) => void
}

export const AttachmentChips = ({ files, onRemove }: AttachmentChipsProps) => (
  <ScrollView
    horizontal
    showsHorizontalScrollIndicator={false}
    keyboardShouldPersistTaps="handled"
    style={styles.place}
    contentContainerStyle={styles.chips}
  >
    {files.map((file, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be attached twice
      <View key={index} style={styles.chip}>
        <Icon
          name={file.type.startsWith('image/') ? 'image-outline' : 'document-outline'}
          size={15}
          color={colors.accent}
        />
        <Text numberOfLines={1} style={styles.name}>
          {file.name}
        </Text>
        <Press
          role="button"
          aria-label={`Remove ${file.name}`}
          onPress={() => onRemove(file)}
          reach={{ across: 4, down: 8 }}
          style={styles.remove}
        >
          <Icon name="close" size={15} color={colors.textDim} />
        </Press>
      </View>
    ))}
  </ScrollView>
)

const styles = StyleSheet.create({
  place: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: 8, paddingVertical: 4 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    height: 34,
    maxWidth: 210,
    paddingLeft: 11,
    backgroundColor: colors.bgElevated,
    borderRadius: radius.pill,
  },
  name: { ...type.caption, flexShrink: 1, color: colors.textBody },
  remove: { width: 34, height: 34, alignItems: 'center', justifyContent: 'center' },
})

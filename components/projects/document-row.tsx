import { ActivityIndicator, Platform, StyleSheet, Text, View } from 'react-native'
import type { JobDocument } from '@/client/documents-api'
import { Icon } from '@/components/ui/icon'
import { Press } from '@/components/ui/press'
import { useTextScale } from '@/components/ui/text-scale'
import { colors, fonts, glass, radius, spacing, type } from '@/components/ui/theme'
import { documentLine, fileIcon } from './documents-model'

interface DocumentRowProps {
  document: JobDocument
  opening: boolean
  onPress: () => void
}

export const DocumentRow = ({ document, opening, onPress }: DocumentRowProps) => (
  <Press
    role="button"
    aria-busy={opening}
    onPress={onPress}
    style={({ pressed }) => [styles.row, (pressed || opening) && { backgroundColor: glass.card.pressed }]}
  >
    <View style={styles.icon}>
      {opening ? (
        <ActivityIndicator size="small" color={colors.accent} />
      ) : (
        <Icon name={fileIcon(document)} size={20} color={colors.textMuted} />
      )}
    </View>
    <View style={styles.texts}>
      <FileName>{document.name}</FileName>
      <Text numberOfLines={Math.ceil(useTextScale())} style={type.caption}>
        {documentLine(document)}
      </Text>
    </View>
    {document.status === 'final' && (
      <View accessible role="img" aria-label="Final">
        <Icon name="checkmark-circle" size={18} color={colors.accent} />
      </View>
    )}
  </Press>
)

/**
 * Names of one kind begin alike and differ at the end, where the revision stands. Phones leave out the middle of a long
 * one; browsers can only cut the end, so there it takes further lines.
 */
function FileName({ children }: { children: string | null }) {
  const textScale = useTextScale()
  return (
    <Text
      numberOfLines={Platform.OS === 'web' ? Math.ceil(2 * textScale) : 1}
      ellipsizeMode="middle"
      style={styles.name}
    >
      {children}
    </Text>
  )
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 64,
    paddingHorizontal: spacing.md,
    paddingVertical: 10,
  },
  icon: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.md,
    backgroundColor: colors.bgElevated,
  },
  texts: { flex: 1, gap: 2 },
  name: { ...type.body, fontFamily: fonts.sansSemi },
})

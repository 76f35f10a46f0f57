import { StyleSheet, Text, View } from 'react-native'
import type { DiaryEntry } from '@/client/diary-api'
import { Thumbnails } from '@/components/forms/thumbnails'
import { Badge, Eyebrow } from '@/components/ui'
import { Icon } from '@/components/ui/icon'
import { Press } from '@/components/ui/press'
import { useTextScale } from '@/components/ui/text-scale'
import { colors, glass, type } from '@/components/ui/theme'
import { shortDate } from '@/domain/shared/format'
import { daySummary, diaryRows } from './diary-model'

/** Everything that a day of the diary holds. */
export function EntryBody({ entry }: { entry: DiaryEntry }) {
  // The short labels stay in a column when they are twice as large.
  const labelWidth = Math.max(72, 50 * useTextScale())
  const photos = (entry.photos ?? [])
    .flatMap(({ document_id: id, url }) => (url ? [{ id, url }] : []))
    .map((photo, index) => ({ ...photo, label: `Photo ${index + 1}` }))
  return (
    <View style={styles.body}>
      {diaryRows(entry).map(({ label, text }) => (
        <View key={label} style={styles.line}>
          <Eyebrow style={[styles.label, { minWidth: labelWidth }]}>{label}</Eyebrow>
          <Text style={[type.bodySmall, styles.text]}>{text}</Text>
        </View>
      ))}
      {photos.length > 0 && <Thumbnails photos={photos} />}
    </View>
  )
}

interface EarlierDayProps {
  entry: DiaryEntry
  open: boolean
  onPress: () => void
}

export function EarlierDay({ entry, open, onPress }: EarlierDayProps) {
  const lines = Math.ceil(useTextScale())
  return (
    <View>
      <Press
        role="button"
        aria-expanded={open}
        onPress={onPress}
        style={({ pressed }) => [styles.day, pressed && { backgroundColor: glass.card.pressed }]}
      >
        <View style={styles.head}>
          <Text style={[type.title, styles.text]}>{shortDate(entry.entry_date)}</Text>
          <Badge label={entry.status} tone={entry.status === 'final' ? 'success' : 'neutral'} />
          <Icon name={open ? 'chevron-up' : 'chevron-down'} size={16} color={colors.textGhost} />
        </View>
        <Text numberOfLines={open ? undefined : lines} style={type.bodySmall}>
          {daySummary(entry)}
        </Text>
      </Press>
      {open && (
        <View style={styles.opened}>
          <EntryBody entry={entry} />
        </View>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  body: { gap: 10 },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: 12 },
  // Wider with larger type: a word is never broken.
  label: { flexShrink: 0 },
  // A pasted address without a space is broken, and not cut.
  text: { flex: 1, minWidth: 0 },
  day: { gap: 2, paddingHorizontal: 14, paddingVertical: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  opened: { paddingHorizontal: 14, paddingBottom: 14 },
})

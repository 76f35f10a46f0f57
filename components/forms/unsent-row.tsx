import { StyleSheet, Text, View } from 'react-native'
import { Button, IconButton } from '@/components/ui'
import { useTextScale } from '@/components/ui/text-scale'
import { radius, spacing, tones, type } from '@/components/ui/theme'

export interface UnsentRowProps {
  text: string
  sending: boolean
  /** Something else is being sent. */
  disabled?: boolean
  onSend: () => void
  onThrowAway: () => void
}

/** The number of letters that fit well beside the buttons. */
const SHORT = 60

export function UnsentRow({ text, sending, disabled = false, onSend, onThrowAway }: UnsentRowProps) {
  const textScale = useTextScale()
  return (
    <View style={styles.work}>
      <Text
        role="status"
        numberOfLines={Math.ceil(6 * textScale)}
        // Somebody's own words are read before they go out again: long ones have the buttons below them.
        style={[type.bodySmall, styles.text, { flexBasis: text.length > SHORT ? '95%' : 90 * textScale }]}
      >
        {text}
      </Text>
      <View style={styles.buttons}>
        <Button compact variant="secondary" label="Send again" loading={sending} disabled={disabled} onPress={onSend} />
        <IconButton icon="close" label="Throw it away" disabled={sending || disabled} onPress={onThrowAway} />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  // After days without a signal there may be many: the screen below stays in reach.
  place: { flexGrow: 0, flexShrink: 0, maxHeight: '40%' },
  list: { gap: 8, paddingHorizontal: spacing.md, paddingVertical: 12 },
  // With large text the buttons go below.
  work: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    alignItems: 'center',
    rowGap: 8,
    minHeight: 56,
    paddingVertical: 6,
    paddingLeft: 12,
    paddingRight: 4,
    borderRadius: radius.md,
    backgroundColor: tones.amber.bg,
  },
  buttons: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  // The name of a file may have no space to break it at.
  text: { flexGrow: 1, flexShrink: 1, minWidth: 0, paddingRight: 8, color: tones.amber.fg },
})

import { StyleSheet, Text, View } from 'react-native'
import { Button, IconButton } from '@/components/ui'
import { radius, tones, type } from '@/components/ui/theme'

export interface UnsentProps {
  /** What is only on this phone. */
  text: string
  sending?: boolean
  onSend: () => void
  onLeaveOut: () => void
}

/** Photos and files whose upload failed: they may be nowhere else, so they wait here for a better signal. */
export const Unsent = ({ text, sending = false, onSend, onLeaveOut }: UnsentProps) => (
  <View style={styles.unsent}>
    <Text role="status" style={[type.bodySmall, styles.text]}>
      {text}
    </Text>
    <Button compact variant="secondary" label="Send again" loading={sending} onPress={onSend} />
    <IconButton icon="close" label="Leave them out" disabled={sending} onPress={onLeaveOut} />
  </View>
)

const styles = StyleSheet.create({
  unsent: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 56,
    paddingLeft: 12,
    paddingRight: 4,
    borderRadius: radius.md,
    backgroundColor: tones.amber.bg,
  },
  text: { flex: 1, color: tones.amber.fg },
})

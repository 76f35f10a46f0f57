import { StyleSheet, Text, View } from 'react-native'
import { errorMessage } from '@/client/api-error'
import { showAlert } from '@/client/platform/dialogs'
import { Button, IconButton } from '@/components/ui'
import { radius, spacing, tones, type } from '@/components/ui/theme'
import { NOTHING_UNSENT, type Unsent, type UnsentPlace } from './unsent-work'
import { useKept } from './use-kept'

export interface UnsentListProps {
  place: UnsentPlace
  /** Shows it where it belongs. */
  onSent: () => void
}

/** What didn't get through, to be sent again with a better signal. */
export function UnsentList({ place, onSent }: UnsentListProps) {
  const [unsent, setUnsent] = useKept(place, NOTHING_UNSENT)
  if (unsent.length === 0) return null

  const leaveOut = ({ id }: Unsent) => setUnsent((now) => now.filter((other) => other.id !== id))
  const mark = ({ id }: Unsent, sending: boolean) =>
    setUnsent((now) => now.map((other) => (other.id === id ? { ...other, sending } : other)))
  const sendAgain = async (work: Unsent) => {
    mark(work, true)
    try {
      await work.send()
      leaveOut(work)
      onSent()
    } catch (failure) {
      mark(work, false)
      showAlert("Couldn't upload", errorMessage(failure))
    }
  }
  return (
    <View style={styles.list}>
      {unsent.map((work) => (
        <View key={work.id} style={styles.work}>
          <Text role="status" numberOfLines={3} style={[type.bodySmall, styles.text]}>
            {`${work.what} didn't upload.`}
          </Text>
          <Button
            compact
            variant="secondary"
            label="Send again"
            loading={work.sending}
            onPress={() => sendAgain(work)}
          />
          <IconButton icon="close" label="Leave it out" disabled={work.sending} onPress={() => leaveOut(work)} />
        </View>
      ))}
    </View>
  )
}

const styles = StyleSheet.create({
  list: { gap: 8, paddingHorizontal: spacing.md, paddingVertical: 12 },
  work: {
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

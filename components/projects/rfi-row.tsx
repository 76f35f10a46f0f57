import { StyleSheet, Text, View } from 'react-native'
import type { Rfi } from '@/client/rfis-api'
import { Badge, Num } from '@/components/ui'
import { Press } from '@/components/ui/press'
import { useTextScale } from '@/components/ui/text-scale'
import { colors, glass, type } from '@/components/ui/theme'
import { RFI_STATUS_TONE, rfiDueLine } from '@/domain/projects/rfi-due-line'
import { normaliseRfiStatus, RFI_STATUS_LABELS } from '@/domain/projects/rfis'
import { partyLine } from './rfis-model'

export function RfiState({ rfi, today }: { rfi: Rfi; today: string }) {
  const status = normaliseRfiStatus(rfi.status)
  const due = rfiDueLine(rfi, today)
  return (
    <View style={styles.state}>
      <Badge label={RFI_STATUS_LABELS[status]} tone={RFI_STATUS_TONE[status]} />
      {due && (
        <Num color={colors[due.color]} style={styles.due}>
          {due.text}
        </Num>
      )}
    </View>
  )
}

interface RfiRowProps {
  rfi: Rfi
  today: string
  onPress: () => void
}

export const RfiRow = ({ rfi, today, onPress }: RfiRowProps) => (
  <Press
    role="button"
    onPress={onPress}
    style={({ pressed }) => [styles.row, pressed && { backgroundColor: glass.card.pressed }]}
  >
    <Num color={colors.textFaint}>{rfi.rfi_number || 'RFI'}</Num>
    <Text numberOfLines={Math.ceil(2 * useTextScale())} style={type.title}>
      {rfi.subject}
    </Text>
    <RfiState rfi={rfi} today={today} />
    <Text style={type.caption}>{partyLine(rfi)}</Text>
  </Press>
)

const styles = StyleSheet.create({
  row: { gap: 4, minHeight: 72, paddingHorizontal: 14, paddingVertical: 12 },
  state: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 4, marginVertical: 2 },
  due: { flexShrink: 1 },
})

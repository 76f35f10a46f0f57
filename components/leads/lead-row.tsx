import { StyleSheet, Text, useWindowDimensions, View } from 'react-native'
import { followUpLine, type ListedLead, whoLine } from '@/components/leads/leads-list-model'
import { Badge, Num } from '@/components/ui'
import { Press } from '@/components/ui/press'
import { colors, glass, spacing, type } from '@/components/ui/theme'
import { money } from '@/domain/shared/format'

const URGENCY = { late: colors.dangerFg, today: colors.warningFg, later: colors.textFaint } as const

/** Of the words, at the usual size of text. With less, the marks go below them. */
const LEAST_WIDTH = 190

export function LeadRow({ listed, onPress }: { listed: ListedLead; onPress: () => void }) {
  const { lead, place } = listed
  const followUp = followUpLine(listed)
  const { fontScale } = useWindowDimensions()
  return (
    <Press
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && { backgroundColor: glass.card.pressed }]}
    >
      <View style={[styles.texts, { flexBasis: LEAST_WIDTH * fontScale }]}>
        <Text numberOfLines={2} style={type.title}>
          {lead.title}
        </Text>
        <Text numberOfLines={1} style={type.caption}>
          {whoLine(lead)}
        </Text>
        {followUp && <Text style={[type.caption, { color: URGENCY[followUp.urgency] }]}>{followUp.text}</Text>}
      </View>
      <View style={styles.marks}>
        <Badge label={place.stageName} tone={place.tone} />
        {lead.contract_value_estimate ? (
          <Num color={colors.textMuted}>{money(lead.contract_value_estimate, { compact: true })}</Num>
        ) : null}
      </View>
    </Press>
  )
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    columnGap: 12,
    rowGap: 6,
    paddingHorizontal: spacing.md,
    paddingVertical: 12,
  },
  texts: { flexGrow: 1, flexShrink: 1, gap: 3 },
  marks: { alignItems: 'flex-end', gap: 5, marginLeft: 'auto', maxWidth: '100%' },
})

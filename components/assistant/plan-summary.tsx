import { useState } from 'react'
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native'
import { Markdown } from '@/components/assistant/markdown'
import { cleanText, previewOf } from '@/components/assistant/message-model'
import { Icon } from '@/components/ui/icon'
import { Press } from '@/components/ui/press'
import { GlassFill, glassSurface } from '@/components/ui/surfaces'
import { colors, fonts, radius, type } from '@/components/ui/theme'

interface PlanSummaryProps {
  text: string
  /** The plan is being written now. */
  live: boolean
}

export function PlanSummary({ text, live }: PlanSummaryProps) {
  const [expanded, setExpanded] = useState(false)
  if (live) {
    return (
      <View style={styles.reading}>
        <ActivityIndicator size={14} color={colors.accent} />
        <Text style={type.eyebrow}>READING THE PLANS…</Text>
      </View>
    )
  }
  const clean = cleanText(text)
  if (clean === '') return null
  return (
    <View style={styles.card}>
      <GlassFill />
      <Press role="button" aria-expanded={expanded} onPress={() => setExpanded(!expanded)} style={styles.heading}>
        <Icon name="map-outline" size={16} color={colors.accent} />
        <Text numberOfLines={1} style={styles.title}>
          <Text>Plan summary</Text>
          {!expanded && <Text style={styles.preview}>{` · ${previewOf(clean)}`}</Text>}
        </Text>
        <Icon name={expanded ? 'chevron-up' : 'chevron-down'} size={16} color={colors.textGhost} />
      </Press>
      {expanded && (
        <View style={styles.text}>
          <Markdown text={clean} />
        </View>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  reading: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  card: { ...glassSurface, borderRadius: radius.lg },
  heading: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 44, paddingHorizontal: 12 },
  title: { ...type.bodySmall, flex: 1, minWidth: 0, fontFamily: fonts.sansSemi, color: colors.textPrimary },
  preview: { fontFamily: fonts.sans, color: colors.textDim },
  text: { paddingHorizontal: 12, paddingBottom: 12 },
})

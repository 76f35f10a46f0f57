import { StyleSheet, Text, View } from 'react-native'
import { tokenEstimate } from '@/components/assistant/message-model'
import { TarnelOrb } from '@/components/brand/orb'
import { Icon } from '@/components/ui/icon'
import { colors, type } from '@/components/ui/theme'

/** The times at which each stretch of thinking was seen to begin and to end. Kept while the app runs. */
const times = new Map<string, { start: number; end?: number }>()

function secondsOf(timing: string, live: boolean): number | null {
  const time = times.get(timing)
  if (live && !time) times.set(timing, { start: Date.now() })
  if (live || !time) return null
  time.end ??= Date.now()
  return Math.max(1, Math.round((time.end - time.start) / 1000))
}

interface ThinkingProps {
  text: string
  /** The thinking is being written now. */
  live: boolean
  /** Tells this stretch of thinking from all others. */
  timing: string
}

export function Thinking({ text, live, timing }: ThinkingProps) {
  const seconds = secondsOf(timing, live)
  if (live) {
    return (
      <View style={styles.line}>
        <TarnelOrb size={18} mode="thinking" />
        <Text style={styles.text}>{`THINKING  ${tokenEstimate(text)} tokens`}</Text>
      </View>
    )
  }
  const tokens = text.trim() === '' ? null : `${tokenEstimate(text).toUpperCase()} TOKENS`
  if (seconds === null && tokens === null) return null
  const thought = seconds === null ? 'THOUGHT' : `THOUGHT FOR ${seconds}S`
  return (
    <View style={styles.line}>
      <Icon name="bulb-outline" size={14} color={colors.textFaint} />
      <Text style={styles.text}>{[thought, tokens].filter(Boolean).join(' · ')}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 18 },
  text: type.eyebrow,
})

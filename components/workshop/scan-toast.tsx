import { StyleSheet, Text, View } from 'react-native'
import { useSaid } from '@/components/ui/screen-reader'
import { colors, fonts, radius, tones } from '@/components/ui/theme'

export type ScanTone = 'ok' | 'bad' | 'neutral'

interface ScanToastProps {
  text?: string | null
  tone?: ScanTone
}

const LOOKS = {
  ok: tones.success,
  bad: { fg: colors.dangerFg, bg: colors.dangerBg },
  neutral: { fg: colors.textBody, bg: colors.bgSunken },
} as const

/** What a scan led to, over the camera. */
export function ScanToast({ text, tone = 'neutral' }: ScanToastProps) {
  useSaid(text)
  if (!text) return null
  const { fg, bg } = LOOKS[tone]
  return (
    <View
      role={tone === 'bad' ? 'alert' : 'status'}
      aria-live={tone === 'bad' ? 'assertive' : 'polite'}
      style={[styles.pill, { backgroundColor: bg }]}
    >
      <Text style={[styles.text, { color: fg }]}>{text}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  pill: {
    alignSelf: 'center',
    maxWidth: '92%',
    paddingHorizontal: 18,
    paddingVertical: 11,
    borderRadius: radius.pill,
    pointerEvents: 'none',
  },
  text: { fontFamily: fonts.sansSemi, fontSize: 14, lineHeight: 20, textAlign: 'center' },
})

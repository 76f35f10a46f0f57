import { Image, StyleSheet, Text, View } from 'react-native'
import mark from '@/assets/brand/tarnel-mark.png'
import { colors, fonts } from '@/components/ui/theme'

const sizes = {
  xs: { name: 13, subtext: 6, tracking: 2.2 },
  sm: { name: 16, subtext: 7, tracking: 2.4 },
  md: { name: 22, subtext: 8, tracking: 2.9 },
  lg: { name: 30, subtext: 9.5, tracking: 3.6 },
} as const

interface TarnelWordmarkProps {
  size?: keyof typeof sizes
  subtext?: string | null
  align?: 'left' | 'center'
  /** Whether the lockup shows the mark image; the type variant never does. */
  mark?: boolean
  variant?: 'lockup' | 'type'
}

/** The product's name: beside its mark, or alone in capitals. */
export function TarnelWordmark(props: TarnelWordmarkProps) {
  const { size = 'md', subtext = 'Management', align = 'left', mark: withMark = true, variant = 'lockup' } = props
  const { name, subtext: subtextSize, tracking } = sizes[size]
  const centred = align === 'center'
  const edge = Math.round(name * 1.5)
  const nameStyle = { fontSize: name, lineHeight: name * 1.05 }
  const below = subtext ? (
    <Text
      style={[
        styles.subtext,
        { fontSize: subtextSize, letterSpacing: tracking, marginTop: Math.max(3, Math.round(name / 8)) },
        // The last letter's spacing would push centred capitals to the left.
        variant === 'type' && centred && { marginLeft: tracking },
      ]}
    >
      {subtext.toUpperCase()}
    </Text>
  ) : null

  if (variant === 'type') {
    return (
      <View
        accessible
        accessibilityRole="header"
        accessibilityLabel="Tarnel"
        style={{ alignItems: centred ? 'center' : 'flex-start' }}
      >
        <Text style={[styles.name, nameStyle, { letterSpacing: -0.01 * name }]}>TARNEL</Text>
        {below}
      </View>
    )
  }
  return (
    <View
      accessible
      accessibilityRole="header"
      accessibilityLabel="Tarnel"
      style={[styles.lockup, { alignSelf: centred ? 'center' : 'flex-start', gap: Math.round(edge * 0.27) }]}
    >
      {withMark && <Image source={mark} accessibilityIgnoresInvertColors style={{ width: edge, height: edge }} />}
      <View>
        <Text style={[styles.name, nameStyle, { letterSpacing: -0.03 * name }]}>Tarnel</Text>
        {below}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  lockup: { flexDirection: 'row', alignItems: 'center' },
  name: { fontFamily: fonts.sansHeavy, color: colors.textPrimary },
  subtext: { fontFamily: fonts.sansBold, color: colors.textFaint },
})

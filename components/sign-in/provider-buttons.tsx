import { ActivityIndicator, StyleSheet, Text, View } from 'react-native'
import { AppleButton } from '@/client/platform/apple-sign-in'
import { TermsLinks } from '@/components/shell/web-link'
import { Press } from '@/components/ui/press'
import { Path, Rect, Svg } from '@/components/ui/svg'
import { colors, fonts, glass, radius, type } from '@/components/ui/theme'

export type Provider = 'google' | 'azure' | 'apple'

const MARK = 18

/** A piece of a ring around the middle, from one angle to another, in degrees clockwise from three o'clock. */
function arc(from: number, to: number): string {
  const at = (degrees: number) => {
    const angle = (degrees * Math.PI) / 180
    return `${(12 + 8.6 * Math.cos(angle)).toFixed(2)} ${(12 + 8.6 * Math.sin(angle)).toFixed(2)}`
  }
  return `M${at(from)}A8.6 8.6 0 0 1 ${at(to)}`
}

const GOOGLE_PARTS = [
  { colour: '#EA4335', path: arc(206, 317) },
  { colour: '#FBBC05', path: arc(152, 207) },
  { colour: '#34A853', path: arc(48, 153) },
  { colour: '#4285F4', path: `${arc(0, 49)}M12.2 12H22.7` },
]

const GoogleMark = () => (
  <Svg width={MARK} height={MARK} viewBox="0 0 24 24">
    {GOOGLE_PARTS.map(({ colour, path }) => (
      <Path key={colour} d={path} stroke={colour} strokeWidth={4.6} fill="none" />
    ))}
  </Svg>
)

const MICROSOFT_SQUARES = ['#F25022', '#7FBA00', '#00A4EF', '#FFB900']

const MicrosoftMark = () => (
  <Svg width={MARK} height={MARK} viewBox="0 0 18 18">
    {MICROSOFT_SQUARES.map((colour, index) => (
      <Rect key={colour} x={(index % 2) * 10} y={Math.floor(index / 2) * 10} width={8} height={8} fill={colour} />
    ))}
  </Svg>
)

const PROVIDERS = [
  { id: 'google', label: 'Continue with Google', Mark: GoogleMark },
  { id: 'azure', label: 'Continue with Microsoft', Mark: MicrosoftMark },
] as const

interface ProviderButtonsProps {
  /** The action of the sign-in screen that runs now. */
  busy: Provider | 'email' | null
  appleOffered: boolean
  onChoose: (provider: Provider) => void
}

export const ProviderButtons = ({ busy, appleOffered, onChoose }: ProviderButtonsProps) => (
  <View style={styles.column}>
    {appleOffered && (
      <View
        style={{
          opacity: busy !== null && busy !== 'apple' ? 0.45 : 1,
          pointerEvents: busy === null ? 'auto' : 'none',
        }}
      >
        <AppleButton height={48} cornerRadius={radius.md} onPress={() => onChoose('apple')} />
      </View>
    )}
    {PROVIDERS.map(({ id, label, Mark }) => (
      <Press
        key={id}
        role="button"
        aria-label={label}
        aria-busy={busy === id}
        disabled={busy !== null}
        onPress={() => onChoose(id)}
        style={({ pressed }) => [
          styles.button,
          pressed && { backgroundColor: glass.card.pressed },
          busy !== null && busy !== id && { opacity: 0.45 },
        ]}
      >
        {busy === id ? <ActivityIndicator size={MARK} color={colors.textMuted} /> : <Mark />}
        <Text style={styles.label}>{label}</Text>
      </Press>
    ))}
    <Text style={styles.terms}>
      <Text>{`By continuing with ${appleOffered ? 'Apple, Google' : 'Google'} or Microsoft you agree to the `}</Text>
      <TermsLinks />
    </Text>
  </View>
)

const styles = StyleSheet.create({
  column: { gap: 10 },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    minHeight: 48,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.md,
    backgroundColor: glass.flat.bg,
  },
  label: { fontFamily: fonts.sansSemi, fontSize: 14, color: colors.textPrimary, flexShrink: 1 },
  terms: { ...type.caption, textAlign: 'center', marginTop: 2 },
})

import type { ReactNode } from 'react'
import { type StyleProp, StyleSheet, Switch, Text, View, type ViewStyle } from 'react-native'
import { Press } from './press'
import { colors, type } from './theme'

export interface SwitchLineProps {
  label: string
  value: boolean
  disabled?: boolean
  onChange: (value: boolean) => void
  /** Stands before the switch instead of the label alone. */
  children?: ReactNode
  style?: StyleProp<ViewStyle>
}

/** A switch is small, so its whole line can be pressed. Screen readers meet the switch alone. */
export const SwitchLine = ({ label, value, disabled = false, onChange, children, style }: SwitchLineProps) => (
  <Press accessible={false} disabled={disabled} onPress={() => onChange(!value)} style={[styles.line, style]}>
    <View style={styles.words}>{children ?? <Text style={type.body}>{label}</Text>}</View>
    <Switch
      // A phone's switch takes no `aria-label`.
      accessibilityLabel={label}
      value={value}
      disabled={disabled}
      onValueChange={onChange}
      trackColor={{ false: colors.bgActive, true: colors.accent600 }}
      thumbColor={colors.cream}
      // Else it stands at the top of its line on an iPhone.
      style={styles.switch}
    />
  </Press>
)

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 44 },
  words: { flex: 1 },
  switch: { alignSelf: 'center' },
})

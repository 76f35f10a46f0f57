import { StyleSheet } from 'react-native'
import { Icon, type IconName } from '@/components/ui/icon'
import { Press } from '@/components/ui/press'
import { colors } from '@/components/ui/theme'

interface RoundButtonProps {
  icon: IconName
  label: string
  green?: boolean
  onPress: () => void
}

export const RoundButton = ({ icon, label, green = false, onPress }: RoundButtonProps) => (
  <Press
    role="button"
    aria-label={label}
    onPress={onPress}
    reach={{ across: 4, down: 4 }}
    style={({ pressed }) => [
      styles.button,
      green && { backgroundColor: colors.tagGreenBg },
      pressed && { opacity: 0.7 },
    ]}
  >
    <Icon name={icon} size={16} color={green ? colors.accent : colors.textMuted} />
  </Press>
)

const styles = StyleSheet.create({
  button: {
    width: 36,
    height: 36,
    borderRadius: 18,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.bgElevated,
  },
})

import { Icon, type IconName } from '@/components/ui/icon'
import { Press } from '@/components/ui/press'
import { colors } from '@/components/ui/theme'

interface ComposerButtonProps {
  icon: IconName
  label: string
  onPress: () => void
  disabled?: boolean
  /** The button is the one that sends. */
  strong?: boolean
}

export const ComposerButton = ({ icon, label, onPress, disabled = false, strong = false }: ComposerButtonProps) => (
  <Press
    role="button"
    aria-label={label}
    disabled={disabled}
    onPress={onPress}
    reach={{ across: 2, down: 2 }}
    style={({ pressed }) => [
      { width: 40, height: 40, borderRadius: 20, alignItems: 'center', justifyContent: 'center' },
      { backgroundColor: strong ? colors.accent : pressed ? colors.bgActive : colors.bgElevated },
      strong && pressed && { opacity: 0.8 },
      disabled && { opacity: 0.4 },
    ]}
  >
    <Icon name={icon} size={20} color={strong ? colors.bgBase : colors.textMuted} />
  </Press>
)

import { Platform, Pressable, type PressableProps, StyleSheet, View, type ViewStyle } from 'react-native'
import { colors } from './theme'

interface Reach {
  across?: number
  down?: number
}

export interface PressProps extends Omit<PressableProps, 'hitSlop'> {
  /** How far the target goes beyond what is drawn, so that a small control still has 44 units to hit. */
  reach?: Reach
}

const onWeb = Platform.OS === 'web'

/** A Pressable whose touch area may be larger than its looks, in browsers too: they know no `hitSlop`. */
export function Press({ reach: { across = 0, down = 0 } = {}, children, style, ...rest }: PressProps) {
  const area: ViewStyle = { position: 'absolute', top: -down, bottom: -down, left: -across, right: -across }
  return (
    <Pressable
      {...rest}
      hitSlop={{ top: down, bottom: down, left: across, right: across }}
      style={(state) => [styles.focusRing, typeof style === 'function' ? style(state) : style]}
    >
      {(state) => (
        <>
          {onWeb && (across > 0 || down > 0) && <View style={area} />}
          {typeof children === 'function' ? children(state) : children}
        </>
      )}
    </Pressable>
  )
}

/** Says that a button is chosen: phones call that "selected", browsers "pressed". */
export const chosen = (selected: boolean): { 'aria-selected'?: boolean } =>
  onWeb ? ({ 'aria-pressed': selected } as object) : { 'aria-selected': selected }

const styles = StyleSheet.create({ focusRing: { outlineColor: colors.accent } })

import { useId } from 'react'
import {
  type GestureResponderEvent,
  Platform,
  Pressable,
  type PressableProps,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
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

const DOUBLE_TAP_MS = 400
const SAME_PLACE = 24

let last = { control: '', at: 0, x: 0, y: 0 }

/**
 * Whether this is the second half of a double tap on something else. What a tap brings up stands under the finger at
 * once (a row of the next screen, a button of a dialog, the next bill to approve), and that tap was never meant for it.
 */
function isStrayTap(control: string, { timeStamp: at, nativeEvent }: GestureResponderEvent): boolean {
  const { pageX: x, pageY: y } = nativeEvent
  // Keyboards and screen readers press at no place.
  const isSamePlace = Boolean(x || y) && Math.hypot(x - last.x, y - last.y) < SAME_PLACE
  if (isSamePlace && control !== last.control && at - last.at < DOUBLE_TAP_MS) return true
  last = { control, at, x, y }
  return false
}

/** A Pressable whose touch area may be larger than its looks, in browsers too: they know no `hitSlop`. */
export function Press({ reach: { across = 0, down = 0 } = {}, children, style, onPress, ...rest }: PressProps) {
  const control = useId()
  const area: ViewStyle = { position: 'absolute', top: -down, bottom: -down, left: -across, right: -across }
  return (
    <Pressable
      {...rest}
      onPress={onPress && ((event) => !isStrayTap(control, event) && onPress(event))}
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

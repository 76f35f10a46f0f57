import { useMemo } from 'react'
import { Animated, Easing, type StyleProp, type ViewStyle } from 'react-native'

/**
 * The motion of the orb on phones: one value that runs from 0 to 1 and that all dots follow. Each start hands the loop
 * to the platform, which draws it also while the app is busy. Browsers have a file of their own.
 */
interface Wave {
  start: (cycle: number) => void
  stop: () => void
  phase: Animated.Value
}

export function useWave(): Wave {
  return useMemo(() => {
    const phase = new Animated.Value(0)
    let loop: Animated.CompositeAnimation | undefined
    return {
      phase,
      start: (duration) => {
        phase.setValue(0)
        loop = Animated.loop(
          Animated.timing(phase, { toValue: 1, duration, easing: Easing.linear, useNativeDriver: true }),
        )
        loop.start()
      },
      stop: () => loop?.stop(),
    }
  }, [])
}

interface WavingDotProps {
  wave: Wave
  /** The phase, from 0 up to 1, at which this dot begins to swell. */
  offset: number
  resting: number
  peak: number
  style: StyleProp<ViewStyle>
}

export function WavingDot({ wave, offset, resting, peak, style }: WavingDotProps) {
  const scale = wave.phase.interpolate({
    inputRange: [0, offset, Math.min(1, offset + 0.25), 1],
    outputRange: [resting, resting, peak, resting],
  })
  return <Animated.View style={[style, { transform: [{ scale }] }]} />
}

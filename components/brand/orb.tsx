import { useEffect, useRef } from 'react'
import { AccessibilityInfo, AppState, StyleSheet, View } from 'react-native'
import { colors } from '@/components/ui/theme'
import { useWave, WavingDot } from './orb-wave'

/** `cycle` in milliseconds; a dot swells from its resting scale to its peak and back. */
const modes = {
  idle: { cycle: 3400, resting: 0.6, peak: 0.85 },
  listening: { cycle: 1700, resting: 0.55, peak: 1.05 },
  thinking: { cycle: 1100, resting: 0.55, peak: 1.05 },
  speaking: { cycle: 750, resting: 0.55, peak: 1.05 },
} as const

const EDGE = 5
const dots = Array.from({ length: EDGE * EDGE }, (_, index) => {
  const x = index % EDGE
  const y = Math.floor(index / EDGE)
  const fromCentre = Math.hypot(x - 2, y - 2) / Math.sqrt(8)
  return { key: `${x}-${y}`, x, y, opacity: 1 - 0.55 * fromCentre, offset: ((x + y) / 8) % 1 }
})

interface TarnelOrbProps {
  size?: number
  active?: boolean
  mode?: keyof typeof modes
}

/** Shows what the assistant is doing: a wave runs through the dots from corner to corner, the faster the busier. */
export function TarnelOrb({ size = 18, active = true, mode = active ? 'thinking' : 'idle' }: TarnelOrbProps) {
  const { cycle, resting, peak } = modes[mode]
  const wave = useWave()
  const starts = useRef(0)

  const { start, stop } = wave
  useEffect(() => {
    const restart = async () => {
      const mine = ++starts.current
      stop()
      const still = await AccessibilityInfo.isReduceMotionEnabled().catch(() => true)
      if (!still && mine === starts.current) start(cycle)
    }
    restart()
    const foreground = AppState.addEventListener('change', (state) => {
      if (state === 'active') restart()
    })
    return () => {
      foreground.remove()
      starts.current++
      stop()
    }
  }, [cycle, start, stop])

  const cell = size / EDGE
  const edge = cell * 0.62
  const inset = (cell - edge) / 2
  return (
    <View
      accessible
      accessibilityRole="image"
      accessibilityLabel="Tarnel is working"
      style={{ width: size, height: size }}
    >
      {dots.map(({ key, x, y, opacity, offset }) => (
        <WavingDot
          key={key}
          wave={wave}
          offset={offset}
          resting={resting}
          peak={peak}
          style={[
            styles.dot,
            {
              left: x * cell + inset,
              top: y * cell + inset,
              width: edge,
              height: edge,
              borderRadius: edge / 2,
              opacity,
            },
          ]}
        />
      ))}
    </View>
  )
}

const styles = StyleSheet.create({ dot: { position: 'absolute', backgroundColor: colors.accent } })

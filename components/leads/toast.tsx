import { useEffect, useRef } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { Press } from '@/components/ui/press'
import { colors, fonts, radius, spacing, type } from '@/components/ui/theme'

const SHOWN_MS = 6000

export interface ToastProps {
  text: string
  actionLabel?: string
  onAction?: () => void
  /** Called when the time of the toast is up. */
  onDone: () => void
  ms?: number
}

/** A short message at the bottom of its screen. */
export function Toast({ text, actionLabel, onAction, onDone, ms = SHOWN_MS }: ToastProps) {
  const done = useRef(onDone)
  done.current = onDone
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text is shown for its full time
  useEffect(() => {
    const timer = setTimeout(() => done.current(), ms)
    return () => clearTimeout(timer)
  }, [text, ms])
  const { bottom } = useSafeAreaInsets()
  return (
    <View style={[styles.place, { bottom: spacing.md + bottom }]}>
      <View role="status" aria-live="polite" style={styles.toast}>
        <Text style={[type.body, styles.text]}>{text}</Text>
        {actionLabel && onAction && (
          <Press role="button" onPress={onAction} style={styles.action}>
            <Text style={styles.actionLabel}>{actionLabel}</Text>
          </Press>
        )}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  place: { position: 'absolute', left: spacing.md, right: spacing.md, alignItems: 'center', pointerEvents: 'box-none' },
  toast: {
    flexDirection: 'row',
    alignItems: 'center',
    width: '100%',
    maxWidth: 560,
    minHeight: 48,
    paddingLeft: 14,
    paddingRight: 4,
    backgroundColor: colors.bgOverlay,
    borderWidth: 1,
    borderColor: colors.borderStrong,
    borderRadius: radius.lg,
  },
  text: { flex: 1, minWidth: 0, paddingVertical: 12, paddingRight: 10, color: colors.textPrimary },
  action: { minWidth: 44, minHeight: 44, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 12 },
  actionLabel: { ...type.body, fontFamily: fonts.sansBold, color: colors.accent },
})

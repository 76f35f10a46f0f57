import { type ReactNode, useEffect, useState } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { keyValueStore } from '@/client/platform/key-value-store'
import { Button, GlassPane } from '@/components/ui'
import { Icon } from '@/components/ui/icon'
import { colors, type } from '@/components/ui/theme'

export interface Hint {
  isShown: boolean
  dismiss: () => void
}

const keyOf = (id: string) => `tarnel.hint.${id}`

/** For the screen, not for what it shows once it has loaded: a hint that came after that would push it down. */
export function useHint(id: string): Hint {
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    let isHere = true
    const read = keyValueStore.getItem(keyOf(id))
    read.then((seen) => isHere && seen === null && setShown(true)).catch(() => undefined)
    return () => {
      isHere = false
    }
  }, [id])

  const dismiss = () => {
    setShown(false)
    keyValueStore.setItem(keyOf(id), new Date().toISOString()).catch(() => undefined)
  }
  return { isShown, dismiss }
}

export interface FirstUseHintProps {
  hint: Hint
  title: string
  children: ReactNode
}

/** Explains a screen until somebody has said "Got it" on this phone. */
export function FirstUseHint({ hint, title, children }: FirstUseHintProps) {
  if (!hint.isShown) return null
  return (
    <GlassPane style={styles.card}>
      <View style={styles.head}>
        <Icon name="bulb-outline" size={18} color={colors.accentAmber} />
        <Text style={[type.title, styles.title]}>{title}</Text>
      </View>
      <Text style={type.bodySmall}>{children}</Text>
      <Button compact variant="secondary" label="Got it" onPress={hint.dismiss} style={styles.button} />
    </GlassPane>
  )
}

const styles = StyleSheet.create({
  card: { gap: 8, padding: 14 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flex: 1 },
  button: { alignSelf: 'flex-start' },
})

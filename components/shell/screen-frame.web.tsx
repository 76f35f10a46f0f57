import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { Loading } from '@/components/ui'

/** In a browser the code of a screen is fetched when it is first opened. The router shows nothing meanwhile: this does. */
export function ScreenFrame({ children }: { children: ReactNode }) {
  const place = useRef<View>(null)
  const [isHere, setIsHere] = useState(false)

  useLayoutEffect(() => {
    const element = place.current as unknown as HTMLElement
    const look = () => {
      if (!element.querySelector('*')) return
      setIsHere(true)
      observer.disconnect()
    }
    const observer = new MutationObserver(look)
    observer.observe(element, { childList: true, subtree: true })
    look()
    return () => observer.disconnect()
  }, [])

  return (
    <View style={styles.fill}>
      {!isHere && (
        <View style={styles.behind}>
          <Loading />
        </View>
      )}
      <View ref={place} style={styles.fill}>
        {children}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  behind: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 },
})

import { type PropsWithChildren, useState } from 'react'
import { StyleSheet, View } from 'react-native'

/** Takes up no less room than it has had: when something in it goes, what stands below stays where a finger expects it. */
export function KeptRoom({ children }: PropsWithChildren) {
  const [room, setRoom] = useState(0)
  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => setRoom(layout.height)}
      style={[styles.parts, { minHeight: room }]}
    >
      {children}
    </View>
  )
}

const styles = StyleSheet.create({ parts: { gap: 12 } })

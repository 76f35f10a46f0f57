import { type ReactNode, useState } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'
import { Notice } from '@/components/ui'
import { colors, glass, spacing } from '@/components/ui/theme'

/** What became of the last thing that was recorded. */
export interface Result {
  text: string
  ok: boolean
}

export const ResultNotice = ({ result: { text, ok } }: { result: Result }) => (
  <Notice tone={ok ? 'success' : 'red'} icon={ok ? 'checkmark-circle-outline' : 'alert-circle-outline'}>
    {text}
  </Notice>
)

/**
 * What a long screen with many buttons has to tell, whichever of them was pressed. It lies over the end of the screen:
 * nothing moves under a finger that is on its way to the next one. `children` gets the room to leave below the last row,
 * so that all of it can be scrolled into sight.
 */
export function WithNews({ news, children }: { news: ReactNode; children: (room: number) => ReactNode }) {
  const [room, setRoom] = useState(0)
  return (
    <View style={styles.screen}>
      {children(room)}
      {news && (
        <View
          // Room that was given stays: taking it back would move whoever is at the end.
          onLayout={({ nativeEvent: { layout } }) => setRoom((now) => Math.max(now, layout.height))}
          style={styles.news}
        >
          <ScrollView contentContainerStyle={styles.column}>{news}</ScrollView>
        </View>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  news: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    // Large letters say little in a lot of room.
    maxHeight: '50%',
    borderTopWidth: 1,
    borderTopColor: glass.bar.rim,
    backgroundColor: colors.bgBase,
  },
  column: { gap: 8, paddingHorizontal: spacing.md, paddingVertical: 12 },
})

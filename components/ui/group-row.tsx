import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { Rule } from './surfaces'
import { glass, radius } from './theme'

interface GroupRowProps {
  /** The row's place among the `of` rows of its group. */
  index: number
  of: number
  children: ReactNode
}

/** A row of a group in a virtual list, which can't draw a surface around rows that come and go. */
export const GroupRow = ({ index, of, children }: GroupRowProps) => (
  <View style={[styles.row, index === 0 && styles.first, index === of - 1 && styles.last]}>
    {index > 0 && <Rule />}
    {children}
  </View>
)

const styles = StyleSheet.create({
  row: {
    overflow: 'hidden',
    backgroundColor: glass.flat.bg,
    borderColor: glass.card.rim,
    borderLeftWidth: 1,
    borderRightWidth: 1,
  },
  first: { borderTopWidth: 1, borderTopLeftRadius: radius.xl, borderTopRightRadius: radius.xl },
  last: { borderBottomWidth: 1, borderBottomLeftRadius: radius.xl, borderBottomRightRadius: radius.xl },
})

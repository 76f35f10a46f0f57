import type { ReactNode } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { type } from '@/components/ui/theme'

/** The label over an input, with something beside it. */
export const InputHeading = ({ label, children }: { label: string; children?: ReactNode }) => (
  <View style={styles.heading}>
    <Text style={[type.label, styles.label]}>{label.toLowerCase()}</Text>
    {children}
  </View>
)

const styles = StyleSheet.create({
  heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  label: { flexShrink: 1 },
})

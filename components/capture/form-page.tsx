import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { Screen } from '@/components/ui'
import { AboveKeyboard } from '@/components/ui/above-keyboard'
import { colors, glass, spacing } from '@/components/ui/theme'

interface FormPageProps {
  header: ReactNode
  /** The part of the page that scrolls. */
  children: ReactNode
  /** The main button, always within reach of the thumb, above the keyboard too; and why it failed. */
  foot: ReactNode
}

export const FormPage = ({ header, children, foot }: FormPageProps) => (
  <Screen edges={['top', 'bottom']}>
    {header}
    <AboveKeyboard style={styles.fill}>
      {children}
      <View style={styles.foot}>{foot}</View>
    </AboveKeyboard>
  </Screen>
)

const styles = StyleSheet.create({
  fill: { flex: 1 },
  foot: {
    gap: 12,
    paddingHorizontal: spacing.md,
    paddingVertical: 12,
    borderTopWidth: 1,
    borderTopColor: glass.card.divider,
    backgroundColor: colors.bgBase,
  },
})

import { Platform, StyleSheet, Text, View } from 'react-native'
import { Badge } from '@/components/ui/states'
import { type as textStyles } from '@/components/ui/theme'

export const PRACTICE_JOB_NOTE =
  'Practice job — its figures are not counted in your money totals, nothing from it is sent to Xero, and its prices never teach the rate book.'
const SPOKEN = 'Practice job — not counted in your money figures, never sent to Xero, never used to learn prices.'

interface PracticeJobProps {
  /** The project's `is_sandbox`. */
  practice?: boolean | null
}

/** Marks a practice job wherever jobs are listed, so that nobody takes its figures for real ones. */
export const PracticeJobTag = ({ practice }: PracticeJobProps) =>
  practice ? (
    <View
      accessible
      // Browsers have no role for a text that is read otherwise than it is written; a picture's name comes nearest.
      accessibilityRole={Platform.OS === 'web' ? 'image' : 'text'}
      accessibilityLabel={SPOKEN}
      style={styles.tag}
    >
      <Badge label="Practice job" tone="amber" />
    </View>
  ) : null

export const PracticeJobNote = ({ practice }: PracticeJobProps) =>
  practice ? <Text style={[textStyles.caption, styles.note]}>{PRACTICE_JOB_NOTE}</Text> : null

const styles = StyleSheet.create({ tag: { alignSelf: 'flex-start' }, note: { marginTop: 6 } })

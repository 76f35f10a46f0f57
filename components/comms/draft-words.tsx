import { StyleSheet, Text, View } from 'react-native'
import { useForm } from '@/components/forms/use-form'
import { colors, type } from '@/components/ui/theme'
import { type DraftedMessage, seenWords } from '@/domain/inbox/drafted-message'
import { seenTexts } from '@/domain/shared/seen'

interface Draft extends DraftedMessage {
  taskId: string
  body: string
}

const marksOf = (draft: DraftedMessage): string => seenTexts(seenWords(draft)).join()

/** The words of a drafted message, which somebody may change before it goes out. `of` says what they began with. */
export function useDraftWords(draft: Draft) {
  const now = marksOf(draft)
  const form = useForm(`draft ${draft.taskId}`, { subject: draft.subject ?? '', body: draft.body, of: now })
  const { subject, body, of } = form.values
  // After a lost answer the draft reads as they have changed it themselves.
  return { ...form, isOvertaken: of !== now && marksOf({ ...draft, subject, body }) !== now }
}

/** Stands above the words of somebody who changes a draft that a colleague has changed meanwhile. */
export const OvertakenBy = ({ draft: { kind, subject, body } }: { draft: Draft }) => (
  <View style={styles.overtaken}>
    <Text style={type.caption}>Somebody has changed it meanwhile. Yours takes the place of this:</Text>
    {kind === 'email' && subject ? <Text style={type.bodySmall}>{subject}</Text> : null}
    <Text style={type.bodySmall}>{body}</Text>
  </View>
)

const styles = StyleSheet.create({
  overtaken: { gap: 4, paddingLeft: 12, borderLeftWidth: 2, borderLeftColor: colors.border },
})

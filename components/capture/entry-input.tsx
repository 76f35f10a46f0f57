import { StyleSheet, Text, View } from 'react-native'
import { ChoiceInput } from '@/components/capture/choice-input'
import { type EntryInputProps, Hint, Label, Problem, ReadMark } from '@/components/capture/entry-label'
import { LinesInput } from '@/components/capture/lines-input'
import { isFigure, TypedInput } from '@/components/capture/typed-input'
import { SwitchLine } from '@/components/ui/switch-line'
import { type as textStyles } from '@/components/ui/theme'
import { PICKER_TYPES } from '@/domain/documents/entry-state'

/** The input for one field of an entry's form. */
export function EntryInput(props: EntryInputProps) {
  const { field, value, read, disabled, onChange } = props
  const { type, label } = field
  if (type === 'boolean') {
    return (
      <SwitchLine label={label} value={value === true} disabled={disabled} onChange={onChange}>
        <View style={styles.row}>
          <Text style={[textStyles.body, styles.rowLabel]}>{label}</Text>
          {read && <ReadMark />}
        </View>
      </SwitchLine>
    )
  }
  if (type === 'lines') return <LinesInput {...props} />
  if (type === 'select' || PICKER_TYPES.has(type)) return <ChoiceInput {...props} />
  return (
    <View>
      <Label {...props} />
      <TypedInput
        aria-label={label}
        type={type}
        value={value}
        disabled={disabled}
        placeholder={isFigure(type) ? '0.00' : undefined}
        onChange={onChange}
      />
      <Problem {...props} />
      <Hint {...props} />
    </View>
  )
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  rowLabel: { flex: 1, minWidth: 0 },
})

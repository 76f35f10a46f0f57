import { StyleSheet, Text, type TextInputProps, View } from 'react-native'
import { FigureField } from '@/components/forms/figure-field'
import { Badge, Field, FilterPills } from '@/components/ui'
import { SwitchLine } from '@/components/ui/switch-line'
import { type } from '@/components/ui/theme'
import { dmy } from '@/domain/crm/leads/typed-values'
import { type MoneyEntry, moneyEntryLabel } from '@/domain/crm/pipelines/crm-options'
import { formatFieldValue } from '@/domain/crm/pipelines/custom-field-values'
import type { CustomField, CustomFieldType } from '@/domain/crm/pipelines/custom-fields'
import { isIsoDate } from '@/domain/shared/days'
import { asText } from '@/domain/shared/texts'
import { InputHeading } from './input-heading'
import { withTapped } from './lead-model'
import { OtherMoney } from './money-field'
import { fieldFigure } from './typed-lead'

/** What a lead has in one of the firm's own fields, for reading. */
export const fieldLine = (field: CustomField, value: unknown): string => formatFieldValue(field, value)

interface CustomFieldInputProps {
  def: CustomField
  value: unknown
  onChange: (value: unknown) => void
  /** The firm asks for it, and it is blank. */
  missing?: boolean
  moneyEntry?: MoneyEntry
}

export function CustomFieldInput(props: CustomFieldInputProps) {
  const { def, value, onChange, missing = false } = props
  const help = def.help_text
  if (def.field_type === 'checkbox') {
    return (
      <View>
        <SwitchLine label={def.label} value={value === true} onChange={onChange} />
        <Help text={help} />
      </View>
    )
  }
  const isSeveral = def.field_type === 'multi_select'
  return (
    <View style={styles.field}>
      <InputHeading label={def.label}>{missing && <Badge label="Needed" tone="amber" />}</InputHeading>
      {isSeveral || def.field_type === 'select' ? <Choices {...props} /> : <TypedValue {...props} />}
      <Help text={help || (isSeveral ? 'Tap every one that applies.' : null)} />
    </View>
  )
}

const Help = ({ text }: { text: string | null }) => (text ? <Text style={type.caption}>{text}</Text> : null)

function Choices({ def, value, onChange }: CustomFieldInputProps) {
  const isSeveral = def.field_type === 'multi_select'
  const toggle = (option: string) =>
    onChange(isSeveral ? withTapped(def.options, value, option) : option === value ? null : option)
  return (
    <View role="group" aria-label={def.label}>
      <FilterPills
        options={def.options.map((option) => ({ id: option.value, label: option.label }))}
        value={isSeveral ? (Array.isArray(value) ? value : []) : asText(value)}
        onChange={toggle}
      />
    </View>
  )
}

const KEYBOARDS: Partial<Record<CustomFieldType, TextInputProps['keyboardType']>> = {
  phone: 'phone-pad',
  email: 'email-address',
  url: 'url',
}

function TypedValue({ def, value, onChange, moneyEntry = 'ex' }: CustomFieldInputProps) {
  const kind = def.field_type as CustomFieldType
  const placeholders: Partial<Record<CustomFieldType, string>> = {
    money: `e.g. 450000 or 450k, ${moneyEntryLabel(moneyEntry)}`,
    date: 'dd/mm/yyyy, or "today"',
  }
  const figure = fieldFigure(def)
  if (figure) {
    return (
      <>
        <FigureField
          aria-label={def.label}
          placeholder={placeholders[kind]}
          options={figure}
          value={asText(value)}
          onChangeText={onChange}
        />
        {kind === 'money' && typeof value === 'string' && (
          <OtherMoney text={value} entry={moneyEntry} options={figure} />
        )}
      </>
    )
  }
  return (
    <Field
      aria-label={def.label}
      placeholder={placeholders[kind]}
      keyboardType={KEYBOARDS[kind] ?? 'default'}
      autoCapitalize={kind === 'email' || kind === 'url' ? 'none' : 'sentences'}
      multiline={kind === 'long_text'}
      value={kind === 'date' && isIsoDate(value) ? dmy(value) : asText(value)}
      onChangeText={onChange}
    />
  )
}

const styles = StyleSheet.create({ field: { gap: 8 } })

import { useEffect, useState } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { crmApi, type TeamMember } from '@/client/crm-api'
import { FigureField } from '@/components/forms/figure-field'
import { FixFirst } from '@/components/forms/fix-first'
import { useSaveFault } from '@/components/forms/use-save-fault'
import { Field, FilterPills, Rule } from '@/components/ui'
import { Sheet, SheetButton } from '@/components/ui/sheet'
import { type } from '@/components/ui/theme'
import { type DetailsForm, detailsPayload, pipelineEditView } from '@/domain/crm/leads/lead-payloads'
import type { LeadView } from '@/domain/crm/leads/lead-view'
import { dmy, moneyForTyping } from '@/domain/crm/leads/typed-values'
import type { MoneyEntry } from '@/domain/crm/pipelines/crm-options'
import type { FieldValues } from '@/domain/crm/pipelines/custom-field-values'
import type { CustomField } from '@/domain/crm/pipelines/custom-fields'
import type { Pipeline } from '@/domain/crm/pipelines/pipeline-stages'
import { asText } from '@/domain/shared/texts'
import { savingMessage } from './connection-message'
import { CustomFieldInput } from './custom-field-input'
import { MoneyField } from './money-field'
import { CREDIT, DETAIL_FIGURES, retyped, typedDetails } from './typed-lead'

export interface EditLeadSheetProps {
  visible: boolean
  lead: LeadView
  fields: readonly CustomField[]
  /** The keys of the fields that the firm asks for and the lead lacks. */
  missing: ReadonlySet<string>
  pipeline: Pipeline | null
  onClose: () => void
  onSaved: () => void
}

export const EditLeadSheet = ({ visible, ...edit }: EditLeadSheetProps) =>
  visible ? <OpenEditSheet {...edit} /> : null

type Inputs = Required<Omit<DetailsForm, 'money_entry' | 'fields'>>

const inputsOf = (lead: LeadView, entry: MoneyEntry): Inputs => ({
  value: moneyForTyping(lead.contract_value_estimate, entry),
  probability: asText(lead.probability_pct),
  follow_up: dmy(lead.follow_up_date),
  quote_due: dmy(lead.quote_due_at),
  expected_start: dmy(lead.expected_start_on),
  duration: asText(lead.expected_duration_weeks),
  estimator_id: lead.estimator_id ?? '',
  job_type: lead.project_type ?? '',
})

/**
 * Holds only what was typed, and shows the rest as the lead has it: when the lead is loaded again meanwhile, nothing
 * that was typed is lost. What is being saved can't be changed: the sheet closes once it has arrived.
 */
function useDetails(lead: LeadView, fields: readonly CustomField[], usualEntry: MoneyEntry, isSaving: boolean) {
  const [typed, setTyped] = useState<Partial<Inputs>>({})
  const [typedFields, setTypedFields] = useState<FieldValues>({})
  const [chosenEntry, setEntry] = useState<MoneyEntry | null>(null)
  const entry = chosenEntry ?? usualEntry
  const isMoney = (key: string) => fields.some((field) => field.key === key && field.field_type === 'money')

  const switchEntry = (next: MoneyEntry) => {
    if (next === entry || isSaving) return
    setTyped(({ value, ...rest }) => (value === undefined ? rest : { ...rest, value: retyped(value, entry, next) }))
    setTypedFields((values) =>
      Object.fromEntries(
        Object.entries(values).map(([key, value]) => [
          key,
          isMoney(key) && typeof value === 'string' ? retyped(value, entry, next, CREDIT) : value,
        ]),
      ),
    )
    setEntry(next)
  }
  const fieldValue = ({ key, field_type }: CustomField): unknown => {
    if (Object.hasOwn(typedFields, key)) return typedFields[key]
    const stored = Object.hasOwn(lead.custom_fields, key) ? lead.custom_fields[key] : null
    return field_type === 'money' ? moneyForTyping(stored, entry) : stored
  }
  return {
    inputs: { ...inputsOf(lead, entry), ...typed },
    entry,
    switchEntry,
    fieldValue,
    change: (change: Partial<Inputs>) => {
      if (!isSaving) setTyped((values) => ({ ...values, ...change }))
    },
    changeField: (key: string, value: unknown) => {
      if (!isSaving) setTypedFields((values) => ({ ...values, [key]: value }))
    },
    /** Null while something in it is no figure. */
    form: typedDetails(fields, { ...typed, money_entry: entry, fields: typedFields }),
  }
}

function useTeam(): TeamMember[] {
  const [team, setTeam] = useState<TeamMember[]>([])
  useEffect(() => {
    let isOpen = true
    crmApi.team().then((members) => isOpen && setTeam(members))
    return () => {
      isOpen = false
    }
  }, [])
  return team
}

function OpenEditSheet(props: Omit<EditLeadSheetProps, 'visible'>) {
  const { lead, fields, missing, pipeline, onClose, onSaved } = props
  const { moneyEntry, jobTypes, quoteDueLabel } = pipelineEditView(pipeline)
  const [isSaving, setSaving] = useState(false)
  const details = useDetails(lead, fields, moneyEntry, isSaving)
  const { inputs, entry, change } = details
  const team = useTeam()
  const [fault, setFault] = useState<string | null>(null)
  const tellFault = useSaveFault(setFault)

  const save = async () => {
    if (!details.form) return
    const { errors: refusals, body } = detailsPayload(lead, fields, details.form)
    if (refusals.length > 0) return setFault(refusals.join(' '))
    if (!body) return onClose()
    setFault(null)
    setSaving(true)
    try {
      await crmApi.updateFields(lead.id, body)
      onSaved()
    } catch (failure) {
      tellFault("Couldn't save the details", savingMessage(failure))
    } finally {
      setSaving(false)
    }
  }

  const { job_type: jobType, estimator_id: estimator } = inputs
  const isOffered = !jobType || jobTypes.some(({ id }) => id === jobType)
  const offered = isOffered ? jobTypes : [...jobTypes, { id: jobType, label: jobType.replaceAll('_', ' ') }]
  return (
    <Sheet
      visible
      title="Edit details"
      subtitle="Only what you change is saved."
      onClose={onClose}
      fault={fault}
      footer={
        <>
          <FixFirst when={!details.form} />
          <SheetButton variant="accent" label="Save" loading={isSaving} disabled={!details.form} onPress={save} />
        </>
      }
    >
      <MoneyField
        label="Estimated value"
        placeholder="e.g. 450000 or 450k"
        value={inputs.value}
        onChange={(value) => change({ value })}
        entry={entry}
        onEntry={details.switchEntry}
      />
      <View style={styles.group}>
        <FigureField
          label="Likelihood %"
          placeholder="0–100"
          options={DETAIL_FIGURES.probability}
          keyboardType="number-pad"
          value={inputs.probability}
          onChangeText={(probability) => change({ probability })}
        />
        <Text style={type.caption}>
          Your own guess at winning it. Blank lets the forecast use your hit rate instead.
        </Text>
      </View>
      <View style={styles.group}>
        <Field
          label="Follow up"
          placeholder='dd/mm/yyyy, "today" or "tomorrow"'
          value={inputs.follow_up}
          onChangeText={(follow_up) => change({ follow_up })}
        />
        <Text style={type.caption}>Moves the lead's follow-up task to this day.</Text>
      </View>
      <View style={styles.group}>
        <Field
          label={quoteDueLabel}
          placeholder='dd/mm/yyyy, or "tomorrow"'
          value={inputs.quote_due}
          onChangeText={(quote_due) => change({ quote_due })}
        />
        <Text style={type.caption}>When they need your price. The board sorts by it.</Text>
      </View>
      <View role="group" aria-label="Job type" style={styles.group}>
        <Text style={type.label}>job type</Text>
        <FilterPills
          options={offered}
          value={jobType}
          onChange={(id) => change({ job_type: id === jobType ? '' : id })}
        />
      </View>
      <View style={styles.pair}>
        <View style={styles.start}>
          <Field
            label="Expected start"
            placeholder="dd/mm/yyyy"
            value={inputs.expected_start}
            onChangeText={(expected_start) => change({ expected_start })}
          />
        </View>
        <View style={styles.weeks}>
          <FigureField
            label="Weeks"
            placeholder="e.g. 12"
            options={DETAIL_FIGURES.duration}
            value={inputs.duration}
            onChangeText={(duration) => change({ duration })}
          />
        </View>
      </View>
      {team.length > 0 && (
        <View role="group" aria-label="Estimator" style={styles.group}>
          <Text style={type.label}>estimator</Text>
          <FilterPills
            options={[{ id: '', label: 'Nobody yet' }, ...team.map(({ id, name }) => ({ id, label: name }))]}
            value={estimator}
            onChange={(id) => change({ estimator_id: id === estimator ? '' : id })}
          />
        </View>
      )}
      {fields.length > 0 && <Rule />}
      {fields.map((field) => (
        <CustomFieldInput
          key={field.key}
          def={field}
          value={details.fieldValue(field)}
          onChange={(value) => details.changeField(field.key, value)}
          missing={missing.has(field.key)}
          moneyEntry={entry}
        />
      ))}
    </Sheet>
  )
}

const styles = StyleSheet.create({
  group: { gap: 8 },
  pair: { flexDirection: 'row', gap: 10 },
  start: { flex: 3 },
  weeks: { flex: 2 },
})

import { parseEntryDate } from '@/domain/documents/entry-check'
import type {
  EntryField,
  EntryFieldType,
  EntryForm,
  EntryRow,
  EntryValue,
  EntryValues,
} from '@/domain/documents/entry-form'
import { type EntryState, inputText } from '@/domain/documents/entry-state'
import { type FigureOptions, readFigure } from '@/domain/shared/typed-figures'

/** What stands in an entry's form as the check of entries reads it, and what can't be saved as it stands. */

/** A truck takes pallets back; no bill that is recorded here comes to less than nothing. */
export const FIGURES: Partial<Record<EntryFieldType, FigureOptions>> = {
  money: { money: true },
  number: { mayBeLess: true },
}

/** These have happened. A bill may well have next Monday's date. */
const PAST_DAYS = new Set(['receipt invoice_date', 'delivery_docket delivered_on', 'incident_report occurred_on'])

export const dayRefusal = (
  { kind }: Pick<EntryForm, 'kind'>,
  { key }: Pick<EntryField, 'key'>,
  value: EntryValue | undefined,
  today: string,
): string | null =>
  PAST_DAYS.has(`${kind} ${key}`) && (parseEntryDate(value) ?? '') > today ? "Can't be after today." : null

export interface TypedEntry {
  values: EntryValues
  /** The keys of the fields with what is no figure, or with a day that is still to come. */
  refused: ReadonlySet<string>
}

export function typedEntry(form: EntryForm, { values }: Pick<EntryState, 'values'>, today: string): TypedEntry {
  const refused = new Set<string>()
  const plainValue = (key: string, { type, columns = [] }: EntryField, value: EntryValue): EntryValue => {
    const plainCells = (row: EntryRow): EntryRow => ({
      ...row,
      ...Object.fromEntries(columns.map((column) => [column.key, plainValue(key, column, row[column.key] ?? null)])),
    })
    if (Array.isArray(value)) return value.map(plainCells)
    const options = FIGURES[type]
    if (!options || value === null) return value
    const { plain, refusal } = readFigure(inputText(value), options)
    if (refusal !== null) refused.add(key)
    return plain
  }
  const plain = form.fields.map((field): [string, EntryValue] => {
    const { key } = field
    const value = values[key] ?? null
    if (dayRefusal(form, field, value, today) !== null) refused.add(key)
    return [key, plainValue(key, field, value)]
  })
  return { values: { ...values, ...Object.fromEntries(plain) }, refused }
}

import type { DetailsForm } from '@/domain/crm/leads/lead-payloads'
import { retypedMoney } from '@/domain/crm/leads/typed-values'
import type { MoneyEntry } from '@/domain/crm/pipelines/crm-options'
import type { FieldValues } from '@/domain/crm/pipelines/custom-field-values'
import type { CustomField } from '@/domain/crm/pipelines/custom-fields'
import { type FigureOptions, readFigure } from '@/domain/shared/typed-figures'

/** The figures in the forms of a lead. Its rules take commas for thousands wherever they stand, so they get plain digits. */

export const MONEY: FigureOptions = { money: true }

export const DETAIL_FIGURES = {
  value: MONEY,
  probability: { units: ['%'] },
  duration: { units: ['w', 'wk', 'wks', 'week', 'weeks'] },
} satisfies Partial<Record<keyof DetailsForm, FigureOptions>>

const FIELD_FIGURES = new Map<string, FigureOptions>([
  ['money', MONEY],
  ['number', { mayBeLess: true }],
])

export const fieldFigure = ({ field_type }: Pick<CustomField, 'field_type'>): FigureOptions | undefined =>
  FIELD_FIGURES.get(field_type)

/** Null while one of them is no figure. */
function withPlainFigures<Values extends object>(
  values: Values,
  figures: ReadonlyMap<string, FigureOptions | undefined>,
): Values | null {
  const plain = { ...values } as Record<string, unknown>
  for (const [key, value] of Object.entries(values)) {
    const options = figures.get(key)
    if (!options || typeof value !== 'string') continue
    const read = readFigure(value, options)
    if (read.refusal !== null) return null
    plain[key] = read.plain
  }
  return plain as Values
}

/** The values of a firm's own fields as they go on; null while one of them is no figure. */
export const typedFields = (fields: readonly CustomField[], values: FieldValues): FieldValues | null =>
  withPlainFigures(values, new Map(fields.map((field) => [field.key, fieldFigure(field)])))

/** The details of a lead as they go on; null while something in them is no figure. */
export function typedDetails(own: readonly CustomField[], form: DetailsForm): DetailsForm | null {
  const details = withPlainFigures(form, new Map(Object.entries(DETAIL_FIGURES)))
  const fields = typedFields(own, form.fields ?? {})
  return details && fields && { ...details, fields }
}

/** The typed amount as somebody types it the other way. What is no amount stays. */
export function retyped(text: string, from: MoneyEntry, to: MoneyEntry): string {
  const { plain, refusal } = readFigure(text, MONEY)
  return refusal === null ? retypedMoney(plain, from, to) : text
}

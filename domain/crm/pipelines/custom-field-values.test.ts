import { describe, expect, test } from 'vitest'
import {
  applyCustomFieldValues,
  coerceFieldValue,
  formatFieldValue,
  missingRequiredLeadFields,
  readableFieldValues,
} from '@/domain/crm/pipelines/custom-field-values'
import { type CustomField, type CustomFieldType, normaliseOptions } from '@/domain/crm/pipelines/custom-fields'

const field = (label: string, field_type: CustomFieldType, more: Partial<CustomField> = {}): CustomField => ({
  id: label,
  key: label.toLowerCase().replace(' ', '_'),
  label,
  field_type,
  options: normaliseOptions(field_type.endsWith('select') ? ['Kitchen', 'Laundry', 'Two-pack'] : []),
  required: false,
  show_on_card: false,
  help_text: null,
  pipeline_id: null,
  position: 0,
  archived_at: null,
  ...more,
})

test.each<[CustomFieldType, unknown, unknown]>([
  ['text', '  ', null],
  ['text', ' Lot 4 ', 'Lot 4'],
  ['number', '1,250.125', 1250.125],
  ['number', '1e3', 1000],
  ['number', 0, 0],
  ['money', 0.125, 0.13],
  ['money', '-5', -5],
  ['money', '$ ,', 0],
  ['date', '2026-03-05T23:00:00Z', '2026-03-05'],
  ['checkbox', 'Ticked', true],
  ['checkbox', 'OFF', false],
  ['checkbox', 1, true],
  ['checkbox', false, false],
  ['select', 'two-PACK', 'two_pack'],
  ['select', ['laundry', 'Kitchen'], 'laundry'],
  ['multi_select', 'Kitchen, laundry,, Kitchen', ['kitchen', 'laundry']],
  ['multi_select', ' , ', null],
  ['phone', ' 12 34 56 ', '12 34 56'],
  ['email', 'Ann@Site.Example ', 'ann@site.example'],
  ['url', 'site.example/a', 'https://site.example/a'],
  ['url', 'HTTP://Site.example', 'HTTP://Site.example'],
  ['checkbox', [], null],
])('a %s field stores %j as %j', (type, typed, stored) => {
  expect(coerceFieldValue(field('Field', type), typed)).toEqual({ ok: true, value: stored })
})

const CHOICES = 'Kitchen, Laundry, Two-pack'

test.each<[CustomFieldType, unknown, string]>([
  ['text', 'x'.repeat(201), '"Field" is longer than 200 characters.'],
  ['long_text', 'x'.repeat(4001), '"Field" is longer than 4000 characters.'],
  ['money', '12k', '"Field" must be a number.'],
  ['number', '0x10', '"Field" must be a number.'],
  ['number', Number.NaN, '"Field" must be a number.'],
  ['date', '5/3/2026', '"Field" must be a date (YYYY-MM-DD).'],
  ['date', '2026-02-30', '"Field" must be a date (YYYY-MM-DD).'],
  ['checkbox', 'maybe', '"Field" is yes or no.'],
  ['select', 'Garage', `"Field" must be one of: ${CHOICES}.`],
  ['multi_select', 'Kitchen, Garage', `"Field": "Garage" is not one of ${CHOICES}.`],
  ['phone', '1 234', '"Field" does not look like a phone number.'],
  ['email', 'ann@site', '"Field" does not look like an email address.'],
  ['url', 'two words', '"Field" does not look like a web address.'],
])('a %s field refuses %j', (type, typed, error) => {
  expect(coerceFieldValue(field('Field', type), typed)).toEqual({ ok: false, error })
})

describe('updates of a lead', () => {
  const rooms = field('Rooms', 'multi_select')
  const budget = field('Client budget', 'money')
  const gone = field('Colour', 'text', { archived_at: '2026-01-05' })
  const fields = [rooms, budget, gone]

  test('by key or label, with the sound ones applied', () => {
    const current = { client_budget: 5, colour: 'red' }
    const updates = { ' client BUDGET ': '7', rooms: 'laundry', colour: 'blue' }
    expect(applyCustomFieldValues(fields, current, updates)).toEqual({
      values: { client_budget: 7, colour: 'red', rooms: ['laundry'] },
      changed: ['client_budget', 'rooms'],
      errors: ['"colour" is not a field on this lead. Fields: Rooms, Client budget.'],
    })
    expect(current).toEqual({ client_budget: 5, colour: 'red' })
  })

  test('only another value is a change', () => {
    const current = { rooms: ['laundry'] }
    expect(applyCustomFieldValues(fields, current, { rooms: 'Laundry', client_budget: '' }).changed).toEqual([])
    expect(applyCustomFieldValues(fields, current, { rooms: null })).toEqual({
      values: {},
      changed: ['rooms'],
      errors: [],
    })
  })

  test('a firm without fields', () => {
    const { errors } = applyCustomFieldValues([gone], null, { colour: 'blue' })
    expect(errors).toEqual(['"colour" is not a field on this lead. Fields: none yet.'])
  })
})

test('required fields without a value; a tick never lacks one', () => {
  const required = { required: true }
  const fields = [
    field('Rooms', 'multi_select', required),
    field('Budget', 'money', required),
    field('Constructor', 'text', required),
    field('Heritage', 'checkbox', required),
    field('Old', 'text', { ...required, archived_at: '2026-01-05' }),
    field('Notes', 'text'),
  ]
  const missing = missingRequiredLeadFields(fields, { rooms: [], budget: 0 })
  expect(missing.map(({ label }) => label)).toEqual(['Rooms', 'Constructor'])
})

test.each<[CustomFieldType, unknown, string]>([
  ['money', 1500, '$1,500'],
  ['money', 12.5, '$12.5'],
  ['money', -50, '$-50'],
  ['money', 'about 5', 'about 5'],
  ['number', 1234.56789, '1,234.568'],
  ['checkbox', false, 'No'],
  ['select', 'two_pack', 'Two-pack'],
  ['select', 'garage', 'garage'],
  ['multi_select', ['kitchen', 'garage'], 'Kitchen, garage'],
  ['multi_select', 'kitchen', 'Kitchen'],
  ['date', '2026-03-05', '5 Mar 2026'],
  ['date', 'soon', 'soon'],
  ['text', null, ''],
])('a %s field shows %j as "%s"', (type, stored, shown) => {
  expect(formatFieldValue(field('Field', type), stored)).toBe(shown)
})

test('all values by label, without the empty ones', () => {
  const fields = [field('Rooms', 'multi_select'), field('Heritage', 'checkbox'), field('Budget', 'money')]
  expect(readableFieldValues(fields, { rooms: ['laundry'], heritage: true })).toEqual({
    Rooms: 'Laundry',
    Heritage: 'Yes',
  })
})

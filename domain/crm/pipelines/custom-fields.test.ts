import { describe, expect, test } from 'vitest'
import {
  type CustomField,
  fieldKeyFromLabel,
  fieldsForPipeline,
  normaliseOptions,
  type ProposedField,
  validateFieldDraft,
} from '@/domain/crm/pipelines/custom-fields'

const TYPES = 'Short text, Long text, Number, Money, Date, Choose one, Choose several, Yes / no, Phone, Email, Link'

test.each<[string, Partial<ProposedField>, string[]]>([
  ['sound', {}, []],
  [
    'without a name or a type',
    { label: ' ', field_type: 'rating' },
    ['A field needs a name.', `The field: choose a type (${TYPES}).`],
  ],
  ['too long a name', { label: 'x'.repeat(61) }, [`"${'x'.repeat(61)}" is longer than 60 characters.`]],
  ['two choices that read alike', { field_type: 'select', options: ['Yes', '', 'yes'] }, []],
  ['one choice', { field_type: 'multi_select', options: ['Yes', ' '] }, ['"Land": a list needs at least two choices.']],
  [
    'too many choices',
    { field_type: 'select', options: Array.from({ length: 31 }, (_, number) => `Choice ${number}`) },
    ['"Land": a list can have up to 30 choices.'],
  ],
  ['a short key', { key: 'l' }, []],
  ['a key with capitals', { key: 'Land' }, ['"Land": the key must be lower-case letters, numbers and underscores.']],
  [
    'a long key and a long hint',
    { key: 'x'.repeat(41), help_text: 'x'.repeat(201) },
    [
      '"Land": the key must be lower-case letters, numbers and underscores.',
      '"Land": the hint is longer than 200 characters.',
    ],
  ],
])('a field: %s', (_, more, messages) => {
  expect(validateFieldDraft({ label: 'Land', field_type: 'text', ...more })).toEqual(messages)
})

describe('keys', () => {
  test.each([
    ['Block size (m²)', 'block_size_m2'],
    ['Two-pack', 'two_pack'],
    ['Retention %', 'retention'],
    ['3 bedrooms', 'bedrooms'],
    ['Café  – bar', 'cafe_bar'],
    ['?!', 'field'],
    ['Client budget', 'client_budget_3'],
    ['x'.repeat(50), 'x'.repeat(36)],
  ])('%s gives %s', (label, key) => {
    expect(fieldKeyFromLabel(label, new Set(['client_budget', 'client_budget_2']))).toBe(key)
  })

  test('a thousand fields of one name', () => {
    const taken = new Set(['field', ...Array.from({ length: 1000 }, (_, number) => `field_${number}`)])
    expect(fieldKeyFromLabel('Field', taken, new Date(1_700_000_012_345))).toBe('field_12345')
  })
})

test('choices keep their labels and get values that differ', () => {
  expect(
    normaliseOptions(['Two-pack', 'Two pack', '', { label: ' Raw ', value: ' two_pack ' }, { label: '%', value: '' }]),
  ).toEqual([
    { value: 'two_pack', label: 'Two-pack' },
    { value: 'two_pack_2', label: 'Two pack' },
    { value: 'two_pack_3', label: 'Raw' },
    { value: 'option', label: '%' },
  ])
  expect(normaliseOptions(null)).toEqual([])
})

test('a lead has the fields of its pipeline and those of all', () => {
  const field = (key: string, pipeline_id: string | null, position: number, archived_at: string | null = null) =>
    ({ key, pipeline_id, position, archived_at }) as CustomField
  const fields = [
    field('b', 'homes', 2),
    field('a', null, 1),
    field('c', 'fitouts', 0),
    field('d', null, 0, '2026-01-05'),
  ]
  const keysFor = (pipelineId: string | null) => fieldsForPipeline(fields, pipelineId).map(({ key }) => key)
  expect(keysFor('homes')).toEqual(['a', 'b'])
  expect(keysFor(null)).toEqual(['a'])
})

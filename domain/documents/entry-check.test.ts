import { describe, expect, it } from 'vitest'
import {
  cleanField,
  ENTRY_KIND_LIST,
  entryHomePath,
  entryKindDef,
  entryScopesAgree,
  hasEntryForm,
  initialEntryValues,
  parseEntryDate,
  parseEntryMoney,
  parseEntryNumber,
  validateEntry,
} from '@/domain/documents/entry-check'
import type { EntryField } from '@/domain/documents/entry-form'
import { ENTRY_KINDS } from '@/domain/documents/entry-kinds'

describe('what people write', () => {
  it.each([
    ['$1,320', 1320],
    ['12.50', 12.5],
    ['1 320', 1320],
    ['($1,200.00)', -1200],
    ['-$12', -12],
    ['$-12', -12],
    [0.125, 0.13],
    [-0.125, -0.12],
    ['-0', 0],
    ['12.', null],
    ['.5', null],
    ['+5', null],
    ['1e3', null],
    ['(-5)', null],
    ['  ', null],
    [Number.NaN, null],
    ['9'.repeat(400), null],
    [true, null],
  ])('reads %j as the amount %s', (value, amount) => {
    expect(parseEntryMoney(value)).toBe(amount)
  })

  it.each([
    ['1,320', 1320],
    ['1 320.5', 1320.5],
    ['.5', 0.5],
    ['-1.5e2', -150],
    [2.345, 2.345],
    ['ten', null],
    ['0x10', null],
    [' ', null],
    [',', null],
    ['1e999', null],
  ])('reads %j as the number %s', (value, number) => {
    expect(parseEntryNumber(value)).toBe(number)
  })

  it.each([
    ['2024-03-05', '2024-03-05'],
    [' 5/3/24 ', '2024-03-05'],
    ['05.03.2024', '2024-03-05'],
    ['5-3/2024', '2024-03-05'],
    ['1/2/99', '2099-02-01'],
    ['31/2/2024', '2024-02-31'],
    ['13/13/2024', null],
    ['0/3/2024', null],
    ['32/3/2024', null],
    ['5/3', null],
    ['5/3/024', null],
    ['2024-3-5', null],
    [20240305, null],
  ])('reads %j as the day %s', (value, day) => {
    expect(parseEntryDate(value)).toBe(day)
  })
})

describe('one field', () => {
  const clean = (field: Partial<EntryField>, value: unknown) => {
    const problems: string[] = []
    const cleaned = cleanField({ key: 'field', label: 'Field', type: 'text', ...field }, value, 'Form', problems)
    return [cleaned, ...problems]
  }
  const options = [
    { value: '1', label: 'One' },
    { value: '2', label: 'Two' },
  ]

  it.each<[string, Partial<EntryField>, unknown, unknown[]]>([
    ['blanks are no text', { required: true }, '  ', [null, 'Form: Field is needed']],
    ['blanks are no amount, also where none is needed', { type: 'money' }, ' ', [null, 'Form: Field is not an amount']],
    ['text is trimmed', {}, ' a b ', ['a b']],
    ['long text is cut', {}, 'a'.repeat(600), ['a'.repeat(500)]],
    ['no emoji is cut in half', {}, `${'a'.repeat(499)}🏠`, ['a'.repeat(499)]],
    ['a long text may be longer', { type: 'longtext' }, 'a'.repeat(9000), ['a'.repeat(8000)]],
    ['a text that no text can be made of', {}, { toString: 1 }, [null]],
    ['yes as a text', { type: 'boolean' }, 'true', [true]],
    ['no is an answer', { type: 'boolean', required: true }, false, [false]],
    ['yes in words', { type: 'boolean' }, 'yes', [null, 'Form: Field must be yes or no']],
    ['a choice as a number', { type: 'select', options }, 2, ['2']],
    ['no such choice', { type: 'select', options }, '3', [null, 'Form: Field must be one of One, Two']],
    ['lines that are no list', { type: 'lines', required: true }, 'x', [[], 'Form: Field must be a list']],
    ['an empty list', { type: 'lines', required: true }, [], [[], 'Form: add at least one line to Field']],
  ])('%s', (_, field, value, expected) => {
    expect(clean(field, value)).toEqual(expected)
  })

  it('counts the rows that it skips, and keeps only the columns', () => {
    const columns: EntryField[] = [
      { key: 'item', label: 'Item', type: 'text', required: true },
      { key: 'quantity', label: 'Qty', type: 'number' },
    ]
    const rows = [null, { item: '', quantity: null, extra: 1 }, { quantity: 'ten', extra: 1 }, { item: 'Door' }]
    expect(clean({ type: 'lines', columns }, rows)).toEqual([
      [
        { item: null, quantity: null },
        { item: 'Door', quantity: null },
      ],
      'Field row 3: Item is needed',
      'Field row 3: Qty is not a number',
    ])
    expect(clean({ type: 'lines', columns, required: true }, rows.slice(0, 2))).toEqual([
      [],
      'Form: add at least one line to Field',
    ])
  })
})

describe('a whole form', () => {
  it('gives every field a clean value, and drops what is no field', () => {
    const bill = { supplier_name: ' Tidemark Plumbing ', invoice_date: '5/3/26', total_inc_gst: '$1,320', extra: 1 }
    const { values, errors } = validateEntry('supplier_invoice', bill)
    expect(errors).toEqual([])
    expect(Object.keys(values)).toEqual(ENTRY_KINDS.supplier_invoice.fields.map((field) => field.key))
    expect(values).toMatchObject({
      supplier_name: 'Tidemark Plumbing',
      invoice_date: '2026-03-05',
      total_inc_gst: 1320,
      cost_type: null,
    })
  })

  it.each<[string, Record<string, unknown> | null, string[]]>([
    ['drawing', {}, ['Drawing has no form']],
    ['memo', {}, ['memo has no form']],
    ['constructor', {}, ['constructor has no form']],
    ['timesheet', {}, ['add at least one line to Hours']],
    ['incident_report', null, ['When is needed', 'Type is needed', 'What happened is needed']],
    [
      'delivery_docket',
      { lines: [{ description: 'Plywood', quantity: 'ten' }] },
      ['Supplier is needed', 'Delivered is needed', 'Order is needed', 'Items row 1: Qty is not a number'],
    ],
    [
      'receipt',
      { supplier_name: 'A', invoice_date: '2026-03-05', total_inc_gst: 5, payment_method: 'eftpos' },
      ['Paid by must be one of Card, Cash, Trade account, Other'],
    ],
    [
      'supplier_statement',
      {
        supplier_name: 'A',
        statement_date: '2026-03-05',
        closing_balance: 0,
        lines: [
          { reference: '1', amount: 5, kind: 'invoice' },
          { reference: '2', amount: 5, kind: 'refund' },
        ],
      },
      ['Transactions row 2: Type must be one of Invoice, Credit, Payment'],
    ],
  ])('names the problems of %s with %j', (kind, values, errors) => {
    expect(validateEntry(kind, values).errors).toEqual(errors)
  })

  it('starts with the usual choices', () => {
    const receipt = initialEntryValues('receipt')
    expect(Object.values(receipt).filter((value) => value === null)).toHaveLength(9)
    expect(receipt).toMatchObject({ payment_method: 'card', cost_type: 'supplier_invoice' })
    expect(initialEntryValues('levy_notice')).toMatchObject({ gst_free: true, levy_type: 'portable_lsl' })
    expect(initialEntryValues('timesheet')).toEqual({ supplier_name: null, lines: [] })
    expect(initialEntryValues('drawing')).toEqual({})
  })
})

describe('the forms', () => {
  it('are those that the document kinds promise', () => {
    expect(ENTRY_KIND_LIST).toHaveLength(23)
    expect([ENTRY_KIND_LIST[0]?.kind, ENTRY_KIND_LIST.at(-1)?.kind]).toEqual(['supplier_invoice', 'handover_doc'])
    expect(ENTRY_KIND_LIST.map((form) => form.kind)).toEqual(Object.keys(ENTRY_KINDS))
    expect(entryScopesAgree()).toEqual([])
    expect(entryKindDef('receipt')).toBe(ENTRY_KINDS.receipt)
    for (const kind of ['', null, 'drawing', 'toString']) expect(hasEntryForm(kind)).toBe(false)
  })

  it('are told apart from the promise where they differ', () => {
    expect(
      entryScopesAgree({ receipt: 'org', drawing: 'project' }, [ENTRY_KINDS.receipt, ENTRY_KINDS.minutes]),
    ).toEqual([
      'receipt: router says org, form says project',
      'drawing: the router offers a form but there is none',
      'minutes: a form the router never offers',
    ])
  })

  it('start from a value that they accept, and tell the reader every choice', () => {
    const fieldsOf = (fields: readonly EntryField[]): EntryField[] =>
      fields.flatMap((field) => [field, ...fieldsOf(field.columns ?? [])])
    for (const form of ENTRY_KIND_LIST) {
      expect(new Set(form.fields.map((field) => field.key)).size).toBe(form.fields.length)
      for (const field of fieldsOf(form.fields)) {
        const problems: string[] = []
        cleanField({ ...field, required: false }, field.initial, form.title, problems)
        expect(problems).toEqual([])
        for (const { value } of (field.read && field.options) || [])
          expect(field.read).toMatch(RegExp(`\\b${value}\\b`))
      }
    }
  })

  it('know where their entries live', () => {
    expect(entryHomePath(ENTRY_KINDS.receipt, 'p1')).toBe('/projects/p1/costs')
    expect(entryHomePath(ENTRY_KINDS.receipt)).toBe('/projects//costs')
    expect(entryHomePath(ENTRY_KINDS.receipt, '$&/..')).toBe('/projects/%24%26%2F../costs')
    expect(entryHomePath(ENTRY_KINDS.supplier_statement, 'p1')).toBe('/money')
  })
})

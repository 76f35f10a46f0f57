import { describe, expect, test } from 'vitest'
import { ENTRY_KINDS } from '@/domain/documents/entry-kinds'
import {
  blankEntry,
  CAPTURE_ENTRY_KINDS,
  type CaptureEntryKind,
  canFileFor,
  captureKindsFor,
  choiceLayout,
  editEntry,
  entryFromRead,
  entryProblems,
  entrySaveBody,
  fieldProblem,
  fieldsToShow,
  inputText,
  isEmptyValue,
  missingRequired,
  phoneLinkFor,
  refusalProblems,
} from '@/domain/documents/entry-state'

const keys = (fields: readonly { key: string }[]) => fields.map((field) => field.key)

test('what a person is offered, and may file a photo of', () => {
  const offers = [{ kind: 'timesheet' }, { kind: 'receipt', can_file: false }, { kind: 'supplier_invoice' }]
  expect(captureKindsFor(offers)).toEqual(['receipt', 'supplier_invoice'])
  expect([captureKindsFor(undefined), captureKindsFor([])]).toEqual([[], []])
  expect([canFileFor(offers, 'receipt'), canFileFor(offers, 'supplier_invoice')]).toEqual([false, true])
  expect([canFileFor(null, 'receipt'), canFileFor([{ kind: 'receipt', can_file: 0 }], 'receipt')]).toEqual([true, true])
})

test.each<[unknown, boolean]>([
  [null, true],
  [undefined, true],
  [' \n', true],
  [0, false],
  [false, false],
  [[], true],
  [[{ item: null, quantity: ' ' }], true],
  [[{ item: null, quantity: 0 }], false],
  [['nails', 'screws'], true],
  [{}, false],
])('%j counts as empty: %s', (value, empty) => {
  expect(isEmptyValue(value)).toBe(empty)
})

describe('what was read off a photo', () => {
  const result = {
    values: { supplier_name: 'Skylark', total_inc_gst: 86.4, invoice_number: 'A1', description: ' ', secret: 1 },
    read: ['total_inc_gst', 'supplier_name', 'total_inc_gst', 'description', 'secret', 7],
    unmatched: { work_order_id: 'PO 9', budget_line_id: ' ', secret: 'x' },
    note: 'Half of it is torn off.',
  }
  const entry = entryFromRead('receipt', result)

  test('only fields that were read and hold something are taken', () => {
    expect(entry.read).toEqual(['total_inc_gst', 'supplier_name'])
    expect(entry.values).toEqual({ ...blankEntry('receipt').values, supplier_name: 'Skylark', total_inc_gst: 86.4 })
    expect([entry.unmatched, entry.note]).toEqual([{ work_order_id: 'PO 9' }, 'Half of it is torn off.'])
  })

  test('a result without values is a blank entry', () => {
    for (const empty of [null, {}, { values: [], read: ['supplier_name'], note: 'x' }]) {
      expect(entryFromRead('receipt', empty)).toEqual(blankEntry('receipt'))
    }
  })

  test('they stand among the first fields, also after they were changed', () => {
    const main = ['supplier_name', 'invoice_date', 'total_inc_gst', 'work_order_id']
    expect(keys(fieldsToShow(ENTRY_KINDS.receipt, entry).main)).toEqual(main)
    const edited = editEntry(entry, 'supplier_name', 'Skylark Timber')
    expect([edited.read, entry.read.length]).toEqual([['total_inc_gst'], 2])
  })

  test('what is saved says which values the person left as read, but only with the photo', () => {
    const state = editEntry(entry, 'supplier_name', 'Skylark Timber')
    expect(entrySaveBody({ kind: 'receipt', projectId: 'p', documentId: 'd', state })).toEqual({
      kind: 'receipt',
      project_id: 'p',
      document_id: 'd',
      values: state.values,
      read: ['total_inc_gst'],
    })
    expect(entrySaveBody({ kind: 'receipt', state })).toMatchObject({ project_id: null, document_id: null, read: [] })
  })
})

test.each<[CaptureEntryKind, number, number]>([
  ['receipt', 3, 8],
  ['supplier_invoice', 3, 8],
  ['delivery_docket', 3, 4],
  ['incident_report', 3, 4],
  ['defect_list', 1, 2],
])('a blank %s shows %i fields, and %i behind "more"', (kind, main, more) => {
  const shown = fieldsToShow(ENTRY_KINDS[kind], blankEntry(kind))
  expect([shown.main.length, shown.more.length]).toEqual([main, more])
})

test('a switch that was on from the start is no news', () => {
  const form = ENTRY_KINDS.levy_notice
  const entry = blankEntry('levy_notice')
  const isMain = (value: boolean) =>
    keys(fieldsToShow(form, { ...entry, values: { ...entry.values, gst_free: value } }).main).includes('gst_free')
  expect([isMain(true), isMain(false)]).toEqual([false, false])
})

test('few short choices are pills', () => {
  const options = (...labels: string[]) => labels.map((label) => ({ value: label, label }))
  const layouts = [[], ['a', 'b', 'c', 'sixteen letters.'], ['seventeen letters'], ['a', 'b', 'c', 'd', 'e']].map(
    (labels) => choiceLayout(options(...labels)),
  )
  expect(layouts).toEqual(['list', 'pills', 'list', 'list'])
  expect([null, true, [], 0, 'x'].map(inputText)).toEqual(['', '', '', '0', 'x'])
})

test('problems are told together, and each at its field', () => {
  const form = ENTRY_KINDS.defect_list
  const [date, , lines] = form.fields
  const values = { inspected_on: 'soon', lines: [{ location: 'Hall' }] }
  expect(entryProblems('defect_list', values)).toEqual(['Date is not a date', 'Defects row 1: Defect is needed'])
  expect(date && fieldProblem(date, 'soon')).toBe('Is not a date.')
  expect(lines && fieldProblem(lines, values.lines)).toBe('Row 1: Defect is needed.')
  expect(lines && fieldProblem(lines, [])).toBe('Add at least one line to Defects.')
  expect(date && fieldProblem(date, '9/3/2026')).toBeNull()
  expect(missingRequired(form, { lines: [{ location: ' ' }] })).toEqual(['lines'])
})

test.each([
  ['Check the form: Supplier is needed; Total is not an amount.', ['Supplier is needed', 'Total is not an amount']],
  [' Not saved. Check the form: Date is not a date. ', ['Date is not a date']],
  ['Check the form: Date is not a date', []],
  ['Check the form: \nDate is not a date.', []],
  ['Something went wrong.', []],
])('the problems in %j', (message, problems) => {
  expect(refusalProblems(message)).toEqual(problems)
})

test.each([
  ['/projects/42/defects?tab=open', { native: 'defects', projectId: '42' }],
  ['/projects/42/defects/7', { web: '/projects/42/defects/7' }],
  ['/projects/42?section=work_orders&wo=7', { native: 'orders', projectId: '42' }],
  ['/projects/42?section=work_orders_old', { web: '/projects/42?section=work_orders_old' }],
  ['/projects/42?section=variations', { web: '/projects/42?section=variations' }],
  ['https://elsewhere.example/projects/42/defects', null],
  [undefined, null],
])('%s opens %j', (path, link) => {
  expect(phoneLinkFor(path)).toEqual(link)
})

test('every kind that is offered from site belongs to a job', () => {
  expect(captureKindsFor(CAPTURE_ENTRY_KINDS.map((kind) => ({ kind })))).toEqual(CAPTURE_ENTRY_KINDS)
})

import { expect, test } from 'vitest'
import { enteredPaper, typedEntry, withRead, withTyped } from '@/components/capture/typed-entry'
import { ENTRY_KINDS } from '@/domain/documents/entry-kinds'
import { blankEntry, type CaptureEntryKind, entryFromRead } from '@/domain/documents/entry-state'

const typed = (kind: CaptureEntryKind, values: object) => {
  const entry = blankEntry(kind)
  const form = typedEntry(ENTRY_KINDS[kind], { ...entry, values: { ...entry.values, ...values } }, '2026-03-10')
  return { ...form, refused: [...form.refused] }
}

test('amounts and quantities go on as plain digits, typed or read off the paper', () => {
  const bill = typed('supplier_invoice', { total_inc_gst: '1.200,50', gst_amount: 109.14 })
  expect(bill).toMatchObject({ values: { total_inc_gst: '1200.50', gst_amount: '109.14' }, refused: [] })
  const rows = [
    { description: 'Studs 2,4', quantity: '1,200', unit: null },
    { description: 'Nails', quantity: 2.345, unit: 'kg' },
  ]
  const docket = typed('delivery_docket', { lines: rows })
  expect(docket.values.lines).toEqual([
    { ...rows[0], quantity: '1200' },
    { ...rows[1], quantity: '2.345' },
  ])
})

test.each<[CaptureEntryKind, object, string[]]>([
  ['receipt', { total_inc_gst: 'a lot', gst_amount: '-3' }, ['total_inc_gst', 'gst_amount']],
  ['receipt', { invoice_date: '10/3/2026' }, []],
  ['receipt', { invoice_date: '1/1/99' }, ['invoice_date']],
  ['supplier_invoice', { invoice_date: '2026-03-16' }, []],
  ['delivery_docket', { delivered_on: '2026-03-11', lines: [{ quantity: 'all' }] }, ['delivered_on', 'lines']],
  ['delivery_docket', { lines: [{ description: 'Pallets taken back', quantity: '-4' }] }, []],
  ['incident_report', { occurred_on: '11.3.2026' }, ['occurred_on']],
])('a %s with %j has faults in %j', (kind, values, refused) => expect(typed(kind, values).refused).toEqual(refused))

const READ = { supplier_name: 'Stringybark', total_inc_gst: 47, gst_amount: 4.27, work_order_id: 'order 1' }

test.each<[string, object, object, object]>([
  ['nothing', {}, READ, {}],
  [
    'another total, which the GST on the photo does not belong to',
    { total_inc_gst: '70' },
    { total_inc_gst: '70', gst_amount: null },
    { total_inc_gst: 47, gst_amount: 4.27 },
  ],
  ['the same total in other words', { total_inc_gst: '$47,00' }, { total_inc_gst: '$47,00', gst_amount: 4.27 }, {}],
  ['an order of another job', { 'work_order_id shed': 'order 2' }, { work_order_id: 'order 1' }, {}],
  ['no order', { 'work_order_id pier': null }, { work_order_id: null }, { work_order_id: 'order 1' }],
])('who typed %s sees that, and what else the photo says', (_, typed, values, photoSays) => {
  const read = entryFromRead('receipt', { values: READ, read: Object.keys(READ) })
  const entered = enteredPaper({ form: ENTRY_KINDS.receipt, projectId: 'pier', read }, { ...typed })
  expect(entered).toMatchObject({ entry: { values }, photoSays })
  expect(Object.keys(entered.photoSays)).toEqual(Object.keys(photoSays))
})

test('the items of a docket are no defects', () => {
  const on = (kind: 'delivery_docket' | 'defect_list') => ({ form: ENTRY_KINDS[kind], projectId: 'pier', read: null })
  const items = on('delivery_docket').form.fields.find(({ key }) => key === 'lines')
  const typed = items ? withTyped({}, items, [{ description: 'Studs', quantity: '40' }], on('delivery_docket')) : {}
  const linesOf = (kind: 'delivery_docket' | 'defect_list') => enteredPaper(on(kind), typed).entry.values.lines
  expect([linesOf('delivery_docket'), linesOf('defect_list')]).toEqual([[expect.anything()], []])
})

test('a field that is emptied again is as if nobody had typed there', () => {
  const onJob = { form: ENTRY_KINDS.receipt, projectId: 'pier', read: null }
  const [supplier] = onJob.form.fields
  if (!supplier) throw new Error('The form is empty.')
  const typed = withTyped({}, supplier, 'S', onJob)
  expect([typed, withTyped(typed, supplier, '', onJob)]).toEqual([{ supplier_name: 'S' }, {}])
})

test('what the photo says is taken as it was read, and GST as typed where it stands beside another total', () => {
  const read = entryFromRead('receipt', { values: READ, read: Object.keys(READ) })
  const onJob = { form: ENTRY_KINDS.receipt, projectId: 'pier', read }
  const take = (key: string) => {
    const field = onJob.form.fields.find((one) => one.key === key)
    return field && withRead({ total_inc_gst: '70' }, field, onJob)
  }
  expect([take('total_inc_gst'), take('gst_amount')]).toEqual([{}, { total_inc_gst: '70', gst_amount: 4.27 }])
})

import { expect, test } from 'vitest'
import { typedEntry } from '@/components/capture/typed-entry'
import { ENTRY_KINDS } from '@/domain/documents/entry-kinds'
import { blankEntry, type CaptureEntryKind } from '@/domain/documents/entry-state'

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

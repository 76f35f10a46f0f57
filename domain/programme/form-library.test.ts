import { expect, test } from 'vitest'
import {
  FORM_LIBRARY,
  findLibraryForm,
  GATE_DEFAULT_LIBRARY_KEY,
  WORKSHOP_FORM_LIBRARY_KEYS,
} from '@/domain/programme/form-library'
import { type FormField, STAMP } from '@/domain/programme/form-schema'
import { itpRelease } from '@/domain/programme/itp-release'

/** What would keep a person from filling a list of fields in. */
function faults(fields: readonly FormField[]): string[] {
  const found: string[] = []
  for (const [at, field] of fields.entries()) {
    if (fields.findIndex((other) => other.key === field.key) !== at) found.push(`${field.key} stands twice`)
    for (const condition of [field.show_if, field.require_if]) {
      if (!condition) continue
      const asked = fields.slice(0, at).find((other) => other.key === condition.field)
      const answers = 'in' in condition ? condition.in : [condition.equals]
      const options = asked?.type === 'select' ? asked.options : []
      if (!answers.every((answer) => options.includes(answer))) found.push(`${field.key} waits for no possible answer`)
    }
    if (field.type === 'group') found.push(...faults(field.fields))
  }
  return found
}

test.each(FORM_LIBRARY)('$name can be filled in', ({ schema }) => {
  expect(schema.fields[0]).toEqual(STAMP)
  expect(faults(schema.fields)).toEqual([])
})

test('forms are found by their exact key', () => {
  expect(new Set(FORM_LIBRARY.map((form) => form.key)).size).toBe(14)
  expect(findLibraryForm(GATE_DEFAULT_LIBRARY_KEY)?.name).toBe('Daily Pre-start / Fit for Work')
  expect(WORKSHOP_FORM_LIBRARY_KEYS.map((key) => findLibraryForm(key)?.name)).toEqual(['Plant Pre-start Check'])
  for (const key of ['Daily_Prestart', '', 'constructor']) expect(findLibraryForm(key)).toBeUndefined()
})

test('every permit and ITP releases work only when all its hold points are signed', () => {
  const signed = { inspector: 'Ana Reyes', date: '2026-03-10', signature: 'data:image/png;base64,AA' }
  for (const { key, schema, form_type: type } of FORM_LIBRARY) {
    const holdPoints = schema.fields.filter((field) => field.type === 'hold_point')
    expect([key, holdPoints.length > 0]).toEqual([key, type === 'permit' || type === 'itp'])
    if (holdPoints.length === 0) continue
    const answers = Object.fromEntries(holdPoints.map((field) => [field.key, signed]))
    expect(itpRelease(schema, answers).outcome).toBe('released')
    for (const { key: missing } of holdPoints)
      expect(itpRelease(schema, { ...answers, [missing]: undefined }).outcome).toBe('unsigned')
  }
})

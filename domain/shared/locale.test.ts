import { expect, test } from 'vitest'
import { collator, formatNumber, numberedCollator } from '@/domain/shared/locale'

test('texts are sorted as people expect them', () => {
  const names = ['bolt', 'Élan', 'Acme', 'PO-10', 'Zeta', 'acme', 'PO-2', 'Bolt']
  expect([...names].sort(collator.compare)).toEqual(['acme', 'Acme', 'bolt', 'Bolt', 'Élan', 'PO-10', 'PO-2', 'Zeta'])
  expect(['PO-10', 'PO-2'].sort(numberedCollator.compare)).toEqual(['PO-2', 'PO-10'])
})

test('numbers as Australians write them', () => {
  expect(formatNumber(1234567.891, 2)).toBe('1,234,567.89')
  expect(formatNumber(1234.5, 0, 2)).toBe('1,234.5')
  expect(formatNumber(1234.5)).toBe('1,235')
  const sizes = [0, 0.05, 0.996, 1.005, 3.3449999999999998, 9.995, 99.5, 999.995, 1e6, 123456789.125, 9007199254740991]
  const others = [1e-7, 1e21, Number.POSITIVE_INFINITY, Number.NaN]
  for (const value of [...sizes, ...others].flatMap((size) => [size, -size])) {
    for (const [minimumFractionDigits, maximumFractionDigits] of [
      [0, 0],
      [2, 2],
      [0, 1],
    ] as const) {
      const format = new Intl.NumberFormat('en-AU', { minimumFractionDigits, maximumFractionDigits })
      expect(formatNumber(value, minimumFractionDigits, maximumFractionDigits)).toBe(format.format(value))
    }
  }
})

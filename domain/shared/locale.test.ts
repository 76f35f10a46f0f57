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
})

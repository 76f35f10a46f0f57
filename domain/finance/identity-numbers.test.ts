import { expect, it } from 'vitest'
import {
  abnEntryWarning,
  acnFromAbn,
  formatAbn,
  formatAcn,
  isValidAbn,
  isValidAcn,
  normaliseQbccLicence,
} from '@/domain/finance/identity-numbers'

it.each([
  ['51 824 753 556', true],
  ['51-824-753.556', true],
  [51824753556, true],
  ['51 824 753 565', false],
  ['5182475355', false],
  ['518247535560', false],
  ['00000000019', true], // a first digit 0 counts as -1
  ['00000000000', false],
  [null, false],
])('ABN %s: %s', (abn, valid) => expect(isValidAbn(abn)).toBe(valid))

it.each([
  ['004 085 616', true],
  ['010 499 966', true],
  ['004 085 617', false],
  ['04085616', false],
  [undefined, false],
])('ACN %s: %s', (acn, valid) => expect(isValidAcn(acn)).toBe(valid))

it('a typed ABN is judged as soon as that is fair', () => {
  const typing = ['', '5182475355', '51824753556', '51824753565', '518247535560'].map((abn) => abnEntryWarning(abn))
  expect(typing).toEqual([
    null,
    null,
    null,
    'Those 11 digits are not a valid ABN — usually a typo, or two digits the wrong way round.',
    'That is 12 digits — an ABN has 11.',
  ])
  expect(abnEntryWarning('51 824 753 55', { settled: true })).toBe('An ABN has 11 digits — that is 10.')
})

it('numbers are shown in their groups, and left alone when they are no such number', () => {
  expect(formatAbn('51-824753556')).toBe('51 824 753 556')
  expect(formatAcn(' 004085616 ')).toBe('004 085 616')
  expect([formatAbn(' 5182 '), formatAcn(null)]).toEqual(['5182', ''])
})

it('a company has its ACN in its ABN, a sole trader has not', () => {
  expect(acnFromAbn('53 004 085 616')).toBe('004085616')
  expect(acnFromAbn('51 824 753 556')).toBeNull()
  expect(acnFromAbn('004 085 616')).toBeNull()
})

it.each([
  [' 00 12-345 ', '12345'],
  [1234567, '1234567'],
  ['000', '0'],
  ['QBCC 12345', null],
  [' - ', null],
  ['', null],
])('licence %j is %j', (typed, number) => expect(normaliseQbccLicence(typed)).toBe(number))

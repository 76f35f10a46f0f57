import { expect, test } from 'vitest'
import {
  dmy,
  moneyForTyping,
  otherMoneyLine,
  parseDay,
  parseMoney,
  parsePercent,
  retypedMoney,
  typedMoneyEx,
} from '@/domain/crm/leads/typed-values'

const NOW = new Date('2026-03-31T22:30:00+10:00')

test.each([
  ['$450,000', 450_000],
  ['450 K', 450_000],
  ['1.25m', 1_250_000],
  ['0.5k', 500],
  ['1,5', 15],
  ['0.005', 0.01],
  ['  $ ', null],
  ['-500', Number.NaN],
  ['12.5.3', Number.NaN],
  ['about 5', Number.NaN],
])('the amount "%s" is %s', (text, amount) => expect(parseMoney(text)).toBe(amount))

test.each([
  ['100%', 100],
  ['99.5', 100],
  ['12.6', 13],
  ['-0', 0],
  ['%', null],
  ['100.4', Number.NaN],
  ['half', Number.NaN],
])('the share "%s" is %s', (text, share) => expect(parsePercent(text)).toBe(share))

test.each([
  ['Today', '2026-03-31'],
  ['Tomorrow ', '2026-04-01'],
  ['2026-1-5', '2026-01-05'],
  ['14/11/26', '2026-11-14'],
  ['29/2/28', '2028-02-29'],
  ['29/02/2027', ''],
  ['31/02/2026', ''],
  ['14-11-2026', ''],
  ['14/11/206', ''],
  ['next week', ''],
  [' ', null],
])('the day "%s" is "%s"', (text, day) => expect(parseDay(text, NOW)).toBe(day))

test('a day is read against a time in milliseconds too', () => {
  expect(parseDay('tomorrow', NOW.getTime())).toBe(parseDay('tomorrow', NOW))
})

test('a day is shown the way it is typed', () => {
  expect(dmy('2026-11-14T23:00:00Z')).toBe('14/11/2026')
  expect(dmy('on 2026-11-14')).toBe('')
  expect(dmy(null)).toBe('')
})

test('an amount with GST is kept without, and comes back as it was typed', () => {
  expect(typedMoneyEx('495k', 'inc')).toBe(450_000)
  expect(typedMoneyEx('', 'inc')).toBeNull()
  expect(typedMoneyEx('x', 'inc')).toBeNaN()
  for (const typed of ['0.01', '0.07', '1234.56', '612000']) {
    expect(moneyForTyping(typedMoneyEx(typed, 'inc'), 'inc')).toBe(typed)
  }
  expect(moneyForTyping('450000', 'ex')).toBe('')
  expect(retypedMoney('450k', 'ex', 'inc')).toBe('495000')
  expect(retypedMoney('450k', 'ex', 'ex')).toBe('450000')
  expect(retypedMoney('lots', 'ex', 'inc')).toBe('lots')
})

test('below an amount stands what it is the other way', () => {
  expect(otherMoneyLine('450k', 'inc')).toBe('$409,090.91 ex GST (saved)')
  expect(otherMoneyLine('450k', 'ex')).toBe('$495,000 inc GST')
  expect(otherMoneyLine('lots', 'ex')).toBe('')
})

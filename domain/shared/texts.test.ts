import { expect, test } from 'vitest'
import { asText, counted, cutText, cutWithEllipsis, textOf, typedText } from '@/domain/shared/texts'

test('any value is a text, but only a text was typed', () => {
  const values = [' a b ', 7, null, undefined, ['x', 1], Object.create(null)]
  expect(values.map(asText)).toEqual([' a b ', '7', '', '', 'x,1', ''])
  expect(values.map(textOf)).toEqual(['a b', '7', '', '', 'x,1', ''])
  expect(values.map(typedText)).toEqual(['a b', '', '', '', '', ''])
})

test.each([
  ['house', 5, 'house', 'house'],
  ['houses', 5, 'house', 'hous…'],
  ['ab🏠', 3, 'ab', 'ab…'],
  ['ab🏠c', 4, 'ab🏠', 'ab…'],
])('%s in %i places', (text, most, cut, short) => {
  expect([cutText(text, most), cutWithEllipsis(text, most)]).toEqual([cut, short])
})

test('one is a day, none are days', () => {
  expect([0, 1, 2].map((count) => counted(count, 'day'))).toEqual(['0 days', '1 day', '2 days'])
})

import { expect, it } from 'vitest'
import { initials, prettyNumber } from '@/domain/shared/contact-words'

it.each([
  ['Skylark', 'S'],
  ['Level best Plastering', 'LP'],
  ["O'Brien", 'OB'],
  ['0412 345 678', '06'],
  ['—', '#'],
  ['', '#'],
])('%s has the initials %s', (name, letters) => expect(initials(name)).toBe(letters))

it.each([
  ['+61412345678', '0412 345 678'],
  ['+61 412 345 678', '+61 412 345 678'],
  ['+61730001234', '+61730001234'],
])('%s reads %s', (number, pretty) => expect(prettyNumber(number)).toBe(pretty))

import { expect, test } from 'vitest'
import { resolveCostCode } from '@/domain/variations/cost-code-match'

const codes = [
  { id: 'data', code: '320', name: 'Data', trade_code: null },
  { id: 'power', code: ' 310 ', name: 'Electrical', trade_code: 'electrical' },
  { id: 'both', code: '330', name: 'Alarm & Intercom', trade_code: 'security' },
  { id: 'gas', code: '340', name: 'Gas', trade_code: 'gasfitting' },
  { id: 'tile', code: '410', name: 'Tile', trade_code: null },
  { id: 'bare', code: '999', name: null, trade_code: null },
]

test.each([
  ['its id', 'power', null, 'power'],
  ['its number, whatever name follows', '310 Something else', null, 'power'],
  ['its name', 'alarm and intercom', null, 'both'],
  ['its trade word', 'Gasfitting', null, 'gas'],
  ['a code that is not there, whatever the trade', '777', 'Electrical', undefined],
  ['a longer number that begins like a code', '31045', null, undefined],
  ['only signs', '—', null, undefined],
  ['the trade by its name', null, 'Alarm & Intercom', 'both'],
  ['the longest name inside the trade', ' ', 'Electrical and data cabling', 'power'],
  ['a name of four letters inside the trade', null, 'Tile and stone', 'tile'],
  ['a shorter name only when it is the whole trade', null, 'Gas and water', undefined],
  ['a part of a word', null, 'Database', undefined],
  ['the trade, where the code is no text', 310 as never, 'Gas', 'gas'],
  ['a trade of signs', null, '...', undefined],
  ['nothing', undefined, undefined, undefined],
])('a cost code by %s', (_, askedFor, trade, id) => {
  expect(resolveCostCode(askedFor, codes, trade)?.id).toBe(id)
})

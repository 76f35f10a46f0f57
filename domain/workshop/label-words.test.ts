import { expect, it } from 'vitest'
import { copyFromScan, scanSummary, tokenFromScan } from '@/domain/workshop/label-words'

const TOKEN = 'abcdefghijABCDEFGHIJ0123456789_-'

it.each([
  [`https://web.example/q/${TOKEN}?c=2`, TOKEN, 2],
  [`${TOKEN}\n`, TOKEN, null],
  [`${TOKEN}a`, null, null],
  [TOKEN.slice(1), null, null],
  [`https://web.example/q/${TOKEN}x`, null, null],
  [`/q/${TOKEN}/?a=1&c=00012#top`, TOKEN, 12],
  [`/q/${TOKEN}?c=0`, TOKEN, null],
  [`/q/${TOKEN}?c=123456`, TOKEN, null],
  [`/q/${TOKEN}?xc=3`, TOKEN, null],
  [42, null, null],
])('%s names the label %s, copy %s', (scanned, token, copy) =>
  expect([tokenFromScan(scanned), copyFromScan(scanned)]).toEqual([token, copy]),
)

it.each([
  [{}, null],
  [{ unit_moved_to: 'qa', lines_ticked: 1 }, 'The unit is now at QA. 1 assembly line ticked.'],
  [
    { stage_done: 'veneering', step: { state: 'done' }, lines_ticked: 3 },
    'veneering is done. That finishes this station for the unit. 3 assembly lines ticked.',
  ],
  [
    { move_refused: 'a part is missing', stage_hold: 'Waiting for glue' },
    'The unit stays where it is: a part is missing Waiting for glue',
  ],
])('%j reads %s', (result, text) => expect(scanSummary(result)).toBe(text))

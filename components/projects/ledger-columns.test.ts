import { expect, test } from 'vitest'
import { columnsFor } from './ledger-columns'

const jobOf = (contract: string, estimate: string, handover = '147d') => [
  { label: 'contract', text: contract },
  { label: 'estimate', text: estimate },
  { label: 'handover', text: handover },
]

test.each([
  ['a usual job', jobOf('$988,151', '$838,023'), 358, 1, { fontSize: 22, isEven: true }],
  ['more than a million', jobOf('$1,924,970', '$1,631,147'), 358, 1, { fontSize: 22, isEven: false }],
  ['the same on a small phone', jobOf('$1,924,970', '$1,631,147'), 288, 1, { fontSize: 17, isEven: false }],
  ['text twice as large, in several rows', jobOf('$988,151', '$838,023'), 358, 2, { fontSize: 22, isEven: false }],
  ['an amount that is wider than a row', jobOf('$112,924,970', '—'), 288, 2, { fontSize: 20, isEven: false }],
])('%s', (_, figures, room, textScale, columns) => {
  expect(columnsFor(figures, room, textScale)).toEqual(columns)
})

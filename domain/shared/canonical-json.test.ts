import { expect, test } from 'vitest'
import { canonicalJson } from '@/domain/shared/canonical-json'

test.each([
  [
    { b: [1, undefined, Number.NaN, null, true], a: 'x', c: undefined, d: null },
    '{"a":"x","b":[1,null,null,null,true],"d":null}',
  ],
  [{ z: 1, é: 2, a: 3, B: 4, 10: 5, 2: 6, run: () => 1 }, '{"10":5,"2":6,"B":4,"a":3,"z":1,"é":2}'],
  [[-0, 0.1 + 0.2, 1e21, 1.5e-7, 0.000001, 3120.0], '[0,0.30000000000000004,1e+21,1.5e-7,0.000001,3120]'],
  ['"\\\n\u0001\ud800/é', '"\\"\\\\\\n\\u0001\\ud800/é"'],
  // biome-ignore lint/suspicious/noSparseArray: a hole is an absent item
  [[1, , 3], '[1,null,3]'],
  [{ made: new Date(0) }, '{"made":{}}'],
  [undefined, 'null'],
])('case %#', (value, text) => {
  expect(canonicalJson(value)).toBe(text)
})

import { expect, test } from 'vitest'
import { speakableText, takeSentences } from '@/domain/assistant/speakable-text'

test.each([
  ['<think>Hm.</think>**Two** jobs. <choice id="a', 'Two jobs. '],
  ['## Due\n- [Slab](https://x) `A1`\n2. Roof\n> said ![x](y)', 'Due\nSlab A1\nRoof\nsaid '],
  ['Look:\n```js\nlet a\n``` so ```b', 'Look:\n so '],
  [' - Slab\n  1. Roof', 'Slab\n 1. Roof'],
  ['| Job | Days |', ', Job , Days , '],
  ['A <b>bold</b> file_name', 'A bold filename'],
])('%j is spoken as %j', (reply, spoken) => {
  expect(speakableText(reply)).toBe(spoken)
})

test('sentences are taken as soon as they are whole', () => {
  expect(takeSentences('Pour at 7. Bring the', 0, false)).toEqual({ sentences: ['Pour at 7.'], next: 10 })
  expect(takeSentences('Pour at 7. Bring the pump', 10, true)).toEqual({ sentences: ['Bring the pump'], next: 25 })
  expect(takeSentences('He said "Now!" Go\n\nA\n . It is 3.5 m', 0, false)).toEqual({
    sentences: ['He said "Now!"', 'Go', 'It is 3.'],
    next: 32,
  })
  expect(takeSentences('A.', 0, true)).toEqual({ sentences: ['A.'], next: 2 })
  expect(takeSentences('...\n', 0, true)).toEqual({ sentences: ['...'], next: 4 })
})

import { expect, test } from 'vitest'
import {
  activityOf,
  keepUnchanged,
  previewOf,
  selectedAfter,
  shownBlocks,
  tokenEstimate,
} from '@/components/assistant/message-model'

test('while a reply grows, only its last block changes', () => {
  const head = 'One<choice id="a" question="Which?" options="x|y" />'
  const before = shownBlocks(`${head}Tw`, true)
  const now = keepUnchanged(before, shownBlocks(`${head}Two`, true))
  expect(now.map((block, index) => block === before[index])).toEqual([true, true, false])
  expect(now.at(-1)).toEqual({ type: 'text', text: 'Two' })
  expect(shownBlocks('<tool-call id="1" name="read" />')).toEqual([])
  expect(shownBlocks('Two<choice id="a" quest')).toEqual([{ type: 'text', text: 'Two' }])
})

test.each([
  [0, '0'],
  [1000, '250'],
  [4000, '1.0k'],
  [6000, '1.5k'],
])('%d characters are about %s tokens', (length, tokens) => expect(tokenEstimate('a'.repeat(length))).toBe(tokens))

test('a preview is short and plain', () => {
  expect(previewOf('## Next\n\n- **Roof** | `a_b`')).toBe('Next Roof a b')
  expect(previewOf('word '.repeat(40))).toHaveLength(70)
  expect(previewOf(`${'a'.repeat(69)}👷`)).toBe('a'.repeat(69))
})

test.each([
  ['single', ['a'], 'a', []],
  ['single', ['a'], 'b', ['b']],
  ['multi', ['a'], 'b', ['a', 'b']],
  ['multi', ['a', 'b'], 'a', ['b']],
] as const)('%s: with %j selected, a tap on %s', (kind, selected, option, after) =>
  expect(selectedAfter(kind, selected, option)).toEqual(after),
)

test.each([
  ['', 'Thinking'],
  ['<think>Hm', 'Thinking'],
  ['<think>Hm</think>So', 'Writing'],
  ['<think>a</think>b<think>', 'Thinking'],
])('%j', (reply, activity) => expect(activityOf(reply)).toBe(activity))

import { expect, test } from 'vitest'
import { scanMemory } from './scan-repeat'

type Read = readonly [at: number, text: string]

const held = (text: string, from: number, to: number): Read[] =>
  Array.from({ length: (to - from) / 250 }, (_, index) => [from + index * 250, text])

/** What counts as a scan, as "A@0". Recording the first one takes `recording`. */
function scansOf(reads: readonly Read[], recording = 0): string[] {
  const memory = scanMemory()
  const scans: string[] = []
  for (const [at, text] of [...reads].sort(([one], [other]) => one - other)) {
    if (!memory.isNew(text, at, 3_000)) continue
    scans.push(`${text}@${at}`)
    memory.keep(text, scans.length === 1 ? recording : 0)
  }
  return scans
}

test.each<[what: string, reads: readonly Read[], scans: readonly string[]]>([
  ['held in view it counts once, however long', held('A', 0, 9_000), ['A@0']],
  [
    'out of view for long enough, it counts again',
    [...held('A', 0, 1_000), [3_700, 'A'], [6_700, 'A']],
    ['A@0', 'A@6700'],
  ],
  [
    'another one was scanned in between',
    [
      [0, 'A'],
      [800, 'B'],
      [1_600, 'A'],
    ],
    ['A@0', 'B@800', 'A@1600'],
  ],
  ['two side by side count once each', [...held('A', 0, 5_000), ...held('B', 100, 5_100)], ['A@0', 'B@100']],
])('%s', (_, reads, scans) => {
  expect(scansOf(reads)).toEqual(scans)
})

test('a label still in view when its scan has been recorded is not scanned again', () => {
  expect(
    scansOf(
      [
        [0, 'A'],
        [4_100, 'A'],
        [7_000, 'A'],
        [10_000, 'A'],
      ],
      4_000,
    ),
  ).toEqual(['A@0', 'A@10000'])
})

test('a code that led to no record counts again as soon as another one was read', () => {
  const memory = scanMemory()
  const reads: Read[] = [
    [0, 'A'],
    [100, 'A'],
    [200, 'B'],
    [300, 'A'],
  ]
  expect(reads.map(([at, text]) => memory.isNew(text, at, 3_000))).toEqual([true, false, true, true])
})

test('what was recorded and still lies there is not new after a pause; what was refused is', () => {
  const memory = scanMemory()
  memory.isNew('recorded', 0, 3_000)
  memory.keep('recorded', 50)
  memory.isNew('refused', 100, 3_000)
  for (let at = 250; at <= 8_000; at += 250) {
    memory.see('recorded', at, 3_000)
    memory.see('refused', at, 3_000)
  }
  expect([memory.isNew('recorded', 8_250, 3_000), memory.isNew('refused', 8_300, 3_000)]).toEqual([false, true])
})

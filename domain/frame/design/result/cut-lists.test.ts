import { describe, expect, test } from 'vitest'
import { buildMemberGroups, packLengths, takeoffGroups } from '@/domain/frame/design/result/cut-lists'
import type { CutPiece } from '@/domain/frame/records/frame-records'

const pieces = (...lengths: number[]) => lengths.map((lengthMm) => ({ label: 'Stud', lengthMm }))

test.each<[string, number[], number[], [stock: number, used: number, offcut: number][]]>([
  ['the kerf just fits', [3000, 2995], [6000], [[6000, 5995, 0]]],
  ['1 mm more needs a second length, each as short as it may be', [3000, 2996], [3000, 6000], [[3000, 3000, 0], [3000, 2996, 4]]], // biome-ignore format: a row
  ['a full length takes nothing else', [6000, 10], [6000], [[6000, 6000, 0], [6000, 10, 5990]]], // biome-ignore format: a row
  ['what is too long comes last', [6500, 1000], [2400, 6000], [[2400, 1000, 1400], [6000, 6500, -500]]], // biome-ignore format: a row
  ['two pieces in a short length, from a list in any order', [1100, 1200], [6000, 2400, 3000], [[2400, 2300, 95]]],
  ['no stock given', [100], [], [[6000, 100, 5900]]],
  ['nothing to cut', [], [6000], []],
])('packing: %s', (_, lengths, stock, expected) => {
  const sticks = packLengths(pieces(...lengths), stock)
  expect(sticks.map(({ stockMm, usedMm, offcutMm }) => [stockMm, usedMm, offcutMm])).toEqual(expected)
  expect(sticks.flatMap(({ cuts }) => cuts)).toHaveLength(lengths.length)
})

describe('the cut list of a section', () => {
  const cut = (section: string, lengthMm: number, label: string): CutPiece => ({ section, lengthMm, label, source: 'wall' }) // biome-ignore format: a row

  test('rows by length, the stock to order, coil without any, and a key that nobody knows', () => {
    const groups = takeoffGroups([
      cut('lgs-c89-075', 2400, 'Stud'),
      ...['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((label) => cut('mgp10-90x45', 800, label)),
      cut('mgp10-90x45', 6500, 'Beam'),
      cut('oak', 6000, 'Rail'),
    ])
    expect(groups.map(({ section, family, pieces: count, totalM }) => [section, family, count, totalM])).toEqual([
      ['lgs-c89-075', 'steel', 1, 2.4],
      ['mgp10-90x45', 'timber', 8, 12.1],
      ['oak', 'timber', 1, 6],
    ])
    const [steel, pine, oak] = groups
    expect([steel?.sticks, steel?.order, steel?.yield]).toEqual([undefined, undefined, 1])
    expect(pine?.rows).toEqual([
      { lengthMm: 6500, qty: 1, labels: ['Beam'] },
      { lengthMm: 800, qty: 7, labels: ['a', 'b', 'c', 'd', 'e', 'f'] },
    ])
    expect([pine?.order, pine?.yield]).toEqual([[{ stockMm: 6500, qty: 1 }, { stockMm: 6000, qty: 1 }], 12100 / 12500]) // biome-ignore format: a row
    expect([oak?.label, oak?.kg, oak?.order]).toEqual(['oak', 0, [{ stockMm: 6000, qty: 1 }]])
  })

  test('members by material, whatever it was called', () => {
    const groups = buildMemberGroups([
      { material: '90x45 MGP10', label: 'b', lengthMm: 2400.4 },
      { material: 'mgp10-90x45', label: 'a', lengthMm: 2400 },
    ])
    expect(groups).toHaveLength(1)
    expect(groups[0]).toMatchObject({
      materialKey: 'mgp10-90x45',
      sectionLabel: '90 × 45',
      totalLengthMm: 4800,
      rows: [{ lengthMm: 2400, qty: 2, labels: ['a', 'b'] }],
    })
  })
})

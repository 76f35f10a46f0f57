import { expect, test } from 'vitest'
import { dimChainH, dimChainV } from '@/domain/drawing/dimension-chains'
import type { Box } from '@/domain/drawing/drawing-kit'

const placesOf = (svg: string) =>
  [...svg.matchAll(/<text x="([^"]+)" y="([^"]+)"[^>]*>([^<]*)/g)].map(([, x, y, text]) => [Number(x), Number(y), text])

test('a label stands in line when its span has room, else below with a leader', () => {
  const taken: Box[] = []
  const chain = dimChainH([10, 15, 35], 50, ['600', '2400'], taken, { data: '0,"600"' })
  expect(placesOf(chain)).toEqual([
    [12.5, 53.08, '600'],
    [25, 48.8, '2400'],
  ])
  expect(chain).toContain('<g data-el="dim-chain" data-stops="0,&quot;600&quot;"><line x1="10" y1="50" x2="35" y2="50"')
  expect(chain).toContain('<line x1="12.5" y1="50" x2="12.5" y2="50.9"')
  expect(taken).toHaveLength(2)
})

test('chains on the same list keep clear of each other, and a label without a place is left out', () => {
  const taken: Box[] = []
  const chains = Array.from({ length: 20 }, () => dimChainH([10, 15], 50, ['600'], taken, { out: -1 }))
  const places = chains.flatMap(placesOf)
  expect(new Set(places.map(String)).size).toBe(places.length)
  expect(places[1]).toEqual([19.55, 45.6, '600'])
  expect(places.length).toBeLessThan(20)
})

test('an upright chain writes to its left, from whichever end it is given', () => {
  expect(placesOf(dimChainV([90, 50, 46], 30, ['4000', '400'], []))).toEqual([
    [28.8, 70, '4000'],
    [25.6, 48, '400'],
  ])
  expect(placesOf(dimChainV([46, 50], 30, ['400'], [], { out: 1 }))).toEqual([[33.08, 48, '400']])
  expect(dimChainV([46], 30, [], [])).toBe('')
})

import { expect, test } from 'vitest'
import { DECK_SECTIONS } from '@/domain/outdoor/decks/deck-sections'
import {
  BEARER_TABLE,
  bearerTableLimit,
  JOIST_TABLE,
  joistTableLimit,
  postTableLimit,
} from '@/domain/outdoor/decks/deck-span-tables'

type Continuity = 'single' | 'continuous'

test.each<[string, number, number, Continuity, object | null]>([
  [
    'tp-mgp10-140x45',
    450,
    1.5,
    'single',
    { maxSpan: 2600, cantilever: 650, source: 'HYNE-DJ-V4', row: 'tp-mgp10-140x45 @ 450 crs single (2 kPa)' },
  ],
  ['tp-mgp10-140x45', 400, 1.5, 'single', { maxSpan: 2600 }],
  ['tp-mgp10-140x45', 451, 1.5, 'single', { maxSpan: 2600 }],
  ['tp-mgp10-140x45', 452, 1.5, 'single', null],
  ['tp-mgp10-140x45', Number.NaN, 1.5, 'single', null],
  ['tp-mgp10-140x45', 450, 1.5, 'continuous', { maxSpan: 3000, row: 'tp-mgp10-140x45 @ 450 crs continuous (2 kPa)' }],
  [
    'tp-mgp10-190x45',
    450,
    1.5,
    'continuous',
    { maxSpan: 3600, source: 'HYNE-DJ-V4', row: 'tp-mgp10-190x45 @ 450 crs single (2 kPa)' },
  ],
  ['tp-mgp10-90x45', 450, 2, 'single', { maxSpan: 1400, cantilever: 400, source: 'TDA-2007' }],
  ['bx-b150-20', 600, 1.5, 'continuous', { maxSpan: 4030, cantilever: 1940 }],
  ['bx-b100-16', 600, 1.5, 'single', { maxSpan: 2390, row: 'bx-b100-16 @ 600 crs single (1.5 kPa)' }],
  ['bx-b100-16', 600, 1.8, 'single', { maxSpan: 2410 }],
  ['tp-f7-140x45', 450, 1.5, 'single', { maxSpan: 2600, row: 'tp-f7-140x45 @ 450 crs single' }],
  ['tp-f7-140x45', 450, 1.6, 'single', null],
])('joists of %s at %d, %d kPa, %s', (section, spacing, liveKPa, continuity, expected) => {
  const limit = joistTableLimit({ section, spacing, liveKPa, continuous: continuity === 'continuous' })
  expect(limit).toEqual(expected && expect.objectContaining(expected))
})

test.each<[string, number, number, Continuity, object | null]>([
  ['tp-mgp10-2x190x45', 2000, 1.5, 'single', { maxSpan: 2800, source: 'TDA-2007' }],
  ['tp-mgp10-2x190x45', 4801, 1.5, 'single', { maxSpan: 1900 }],
  ['tp-mgp10-2x190x45', 4802, 1.5, 'single', null],
  ['hw-f14-2x150x50', 1800, 1.5, 'continuous', { maxSpan: 3100, row: 'hw-f14-2x150x50 at FLW 1800 continuous' }],
  ['hw-f14-2x150x50', 1800, 1.5, 'single', { maxSpan: 2800 }],
  ['hw-f14-2x150x50', 1800, 1.6, 'single', null],
  ['tp-f7-190x45', 3000, 1.5, 'single', null],
  ['tp-f7-190x45', 3000, 1.5, 'continuous', { maxSpan: 1350 }],
  ['bx-b150-20', 5400, 1.5, 'continuous', { maxSpan: 890, row: 'bx-b150-20 at FLW 5400 continuous (2 kPa)' }],
])('a bearer of %s under %d of floor, %d kPa, %s', (section, flw, liveKPa, continuity, expected) => {
  const limit = bearerTableLimit({ section, flw, liveKPa, continuous: continuity === 'continuous' })
  expect(limit).toEqual(expected && expect.objectContaining(expected))
})

test.each([
  ['tp-f7-90x90', 5, { maxHeight: 4100, row: 'tp-f7-90x90 supporting ≤ 5 m² of deck, no roof' }],
  ['tp-f7-90x90', 5.01, { maxHeight: 2900, row: 'tp-f7-90x90 supporting ≤ 10 m² of deck, no roof' }],
  ['tp-f7-90x90', 15, { maxHeight: 2300, row: 'tp-f7-90x90 supporting ≤ 15 m² of deck, no roof' }],
  ['tp-f7-90x90', 15.01, null],
  ['shs-75x75x3', 5, null],
])('a post of %s under %d m²', (section, areaM2, expected) => {
  expect(postTableLimit(section, areaM2)).toEqual(expected)
})

test('every row has as many spans as columns, and is of a deck section or of the F7 pine that no deck uses', () => {
  expect([JOIST_TABLE.length, BEARER_TABLE.length]).toEqual([37, 30])
  const keys = new Set(DECK_SECTIONS.map(({ key }) => key))
  const strangers = [...JOIST_TABLE, ...BEARER_TABLE].filter(({ section }) => !keys.has(section))
  expect(strangers.every(({ section }) => section.startsWith('tp-f7-'))).toBe(true)
  for (const { flw, single, continuous } of BEARER_TABLE) {
    expect([single.length, continuous.length]).toEqual([flw.length, flw.length])
  }
})

import { expect, test } from 'vitest'
import {
  DECK_SECTIONS,
  type DeckRole,
  type DeckSystem,
  deckSection,
  deckSectionsFor,
} from '@/domain/outdoor/decks/deck-sections'

test('the sections in their order, which breaks ties', () => {
  expect(DECK_SECTIONS.map(({ key }) => key).join(' ')).toBe(
    'tp-mgp10-90x45 tp-mgp10-120x45 tp-mgp10-140x45 tp-mgp10-190x45 tp-mgp10-240x45 tp-mgp10-290x45 ' +
      'tp-mgp10-2x140x45 tp-mgp10-2x190x45 tp-mgp10-2x240x45 tp-mgp10-2x290x45 ' +
      'gl-130x44 gl-170x44 gl-200x44 gl-240x44 gl-300x44 tp-f7-90x90 tp-f7-115x115 ' +
      'hw-f14-100x50 hw-f14-125x50 hw-f14-150x50 hw-f14-175x50 hw-f14-200x50 ' +
      'hw-f14-100x75 hw-f14-125x75 hw-f14-150x75 hw-f14-175x75 hw-f14-200x75 hw-f14-2x150x50 hw-f14-2x200x50 ' +
      'hw-f14-100x100 hw-f14-125x125 bx-b100-16 bx-b150-16 bx-b150-20 bx-b200-16 bx-b200-20 bx-b250-20 ' +
      'bx-2xb150-20 bx-2xb200-20 bx-2xb250-20 shs-65x65x2 shs-75x75x3 shs-89x89x3.5 shs-100x100x3 ' +
      'tp-h4-70x45 tp-h4-90x45 alu-40x50 alu-80x50',
  )
})

const BATTENS = 'alu-40x50 1.1, alu-80x50 1.6, tp-h4-70x45 1.733, tp-h4-90x45 2.228'
const STEEL_JOISTS = 'bx-b100-16 2.8, bx-b150-16 3.5, bx-b200-16 4.11, bx-b150-20 4.32, bx-b200-20 5.1, bx-b250-20 5.91'

test.each<[DeckSystem, DeckRole, string]>([
  [
    'pine',
    'joist',
    'tp-mgp10-90x45 2.228, tp-mgp10-120x45 2.97, tp-mgp10-140x45 3.465, gl-130x44 3.546, gl-170x44 4.638, tp-mgp10-190x45 4.703, gl-200x44 5.456, tp-mgp10-240x45 5.94, gl-240x44 6.547, tp-mgp10-290x45 7.178, gl-300x44 8.184',
  ],
  [
    'pine',
    'bearer',
    'tp-mgp10-140x45 3.465, tp-mgp10-190x45 4.703, tp-mgp10-240x45 5.94, tp-mgp10-2x140x45 6.93, tp-mgp10-2x190x45 9.405, tp-mgp10-2x240x45 11.88, tp-mgp10-2x290x45 14.355',
  ],
  ['pine', 'post', 'tp-f7-90x90 4.455, tp-f7-115x115 7.274'],
  ['hardwood', 'joist', 'hw-f14-100x50 5, hw-f14-125x50 6.25, hw-f14-150x50 7.5, hw-f14-175x50 8.75, hw-f14-200x50 10'],
  [
    'hardwood',
    'bearer',
    'hw-f14-100x75 7.5, hw-f14-125x75 9.375, hw-f14-150x75 11.25, hw-f14-175x75 13.125, hw-f14-200x75 15, hw-f14-2x150x50 15, hw-f14-2x200x50 20',
  ],
  ['hardwood', 'post', 'hw-f14-100x100 10, hw-f14-125x125 15.625'],
  ['steel', 'joist', STEEL_JOISTS],
  ['aluminium', 'joist', STEEL_JOISTS],
  ['steel', 'bearer', 'bx-b150-20 4.32, bx-b200-20 5.1, bx-2xb150-20 8.64, bx-2xb200-20 10.2, bx-2xb250-20 11.82'],
  ['aluminium', 'post', 'shs-65x65x2 3.88, shs-75x75x3 6.6, shs-100x100x3 8.96, shs-89x89x3.5 9.07'],
  ['aluminium', 'batten', BATTENS],
  ['hardwood', 'batten', BATTENS],
])('a %s deck tries for a %s: %s', (system, role, tried) => {
  expect(
    deckSectionsFor(system, role)
      .map(({ key, kgPerM }) => `${key} ${kgPerM}`)
      .join(', '),
  ).toBe(tried)
})

test.each([
  [' TP-MGP10-2X190X45 ', 'tp-mgp10-2x190x45'],
  ['2/190×45 mgp10 h3', 'tp-mgp10-2x190x45'],
  ['2/190x45 MGP10 H3 pine', 'tp-mgp10-2x190x45'],
  ['65x65x2 shs', 'shs-65x65x2'],
  ['90x45', undefined],
  ['', undefined],
  [undefined, undefined],
  [90, undefined],
])('%j names the section %s', (text, key) => {
  expect(deckSection(text)?.key).toBe(key)
})

test('two pieces side by side are one section, ordered by the piece only where they are timber', () => {
  const steel = deckSection('bx-2xb150-20')
  expect(steel).toMatchObject({
    label: '2/Boxspan B150-20',
    designation: '2/Boxspan B150-20',
    bookAs: 'Boxspan 2/B150-20 galvanised steel section',
    b: 100,
    kgPerM: 8.64,
    Ix: 3_642_000,
    Iy: 607_000,
    Zx: 48_560,
    Zy: 24_280,
    tableOnly: true,
  })
  expect(steel?.rx).toBe(deckSection('bx-b150-20')?.rx)
  expect(deckSection('tp-mgp10-2x140x45')).toMatchObject({ b: 90, bookAs: '140x45 MGP10 H3 treated pine' })
})

test('an aluminium batten is not as stiff as the steel tube that it is built from', () => {
  expect(deckSection('alu-80x50')).toMatchObject({
    label: 'Aluminium deck joist 80×50',
    bookAs: 'Aluminium deck joist 80x50',
    E: 70_000,
    fy: 170,
    grade: '6063-T5',
    material: 'metal-black',
    treatment: 'mill',
  })
})

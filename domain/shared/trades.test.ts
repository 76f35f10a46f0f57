import { expect, test } from 'vitest'
import { sameTrade, TRADE_OPTIONS, tradeKey, tradeMissing } from '@/domain/shared/trades'

test.each([
  ['03. Electrical', 'electrical'],
  ['12) Tiling', 'tiling'],
  ['2 storey builder', 'general'],
  ['Waterproofing & Tiling', 'waterproofing'],
  ['Window cleaning', 'glazing'],
  ['Design', 'signage'],
  ['Signwriters', null],
  ['Signs', 'signage'],
  ['Sandstone', null],
  ['Caesarstone benchtops', 'stone'],
  ['Steelwork', null],
  ['Steel fixer', 'steel'],
  ['S/S', 'steel'],
  ['Stud walls', 'carpentry'],
  ['Studio', null],
  ['Gas fitter', 'plumbing'],
  ['Comms cabling', 'electrical'],
  ['Air-con', 'hvac'],
  ['Air - con', 'hvac'],
  ['Make-up air unit', 'hvac'],
  ['Make-up-air', null],
  ['Site set up', 'general'],
  ['07 -', null],
  ['  ', null],
  [null, null],
])('%s is %s', (text, key) => {
  expect(tradeKey(text)).toBe(key)
})

test('every choice of the pickers has its key', () => {
  expect(TRADE_OPTIONS.map(tradeKey)).toEqual([
    'carpentry',
    'joinery',
    'plastering',
    'painting',
    'electrical',
    'plumbing',
    'hvac',
    'fire',
    'tiling',
    'flooring',
    'glazing',
    'demolition',
    'concrete',
    'roofing',
    'steel',
    'stone',
    'signage',
    'waterproofing',
    'cleaning',
    'general',
    'general',
    'general',
  ])
})

test('trades are the same by their keys, and unknown ones never are', () => {
  expect(sameTrade('Sparky', 'Electrical')).toBe(true)
  expect(sameTrade('Steelwork', 'Steelwork')).toBe(false)
  expect(tradeMissing(' ')).toBe(true)
  expect(tradeMissing('Steelwork')).toBe(false)
})

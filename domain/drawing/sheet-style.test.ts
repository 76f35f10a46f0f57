import { expect, test } from 'vitest'
import {
  DEFAULT_SHEET_STYLE,
  formatDrawingNo,
  pageFor,
  panel,
  parseSheetStyle,
  standingNotes,
} from '@/domain/drawing/sheet-style'

test('a style is filled up with defaults, and one wrong field makes it the default style', () => {
  expect(parseSheetStyle(undefined)).toEqual(DEFAULT_SHEET_STYLE)
  expect(parseSheetStyle({ size: 'A1', zones: false, colour: 'red' })).toEqual({
    ...DEFAULT_SHEET_STYLE,
    size: 'A1',
    zones: false,
  })
  for (const wrong of [{ stripW: '60' }, { stripW: 40 }, { notes: ['x'.repeat(161)] }, { notes: Array(9).fill('') }]) {
    expect(parseSheetStyle({ size: 'A1', ...wrong })).toEqual(DEFAULT_SHEET_STYLE)
  }
})

test.each([
  ['A4', 'landscape', 5.7, 242.3, 49, 226.6, 186.6],
  ['A3', 'landscape', 8, 342, 70, 324, 269],
  ['A3', 'portrait', 8, 219, 70, 201, 392],
  ['A2', 'portrait', 11.3, 309.7, 99, 288.4, 559.4],
  ['A1', 'landscape', 12.8, 723.2, 105, 700.4, 556.4],
] as const)('the page of %s %s', (size, orientation, margin, stripX, stripW, w, h) => {
  const page = pageFor({ ...DEFAULT_SHEET_STYLE, size, orientation })
  expect([page.margin, page.strip.w]).toEqual([margin, stripW])
  expect(page.strip.x).toBeCloseTo(stripX)
  expect(page.area.x).toBeCloseTo(margin + 6)
  expect(page.area.w).toBeCloseTo(w)
  expect(page.area.h).toBeCloseTo(h)
})

test('a strip of its own width takes from the drawing area, and a panel is a part of that area', () => {
  const page = pageFor({ ...DEFAULT_SHEET_STYLE, size: 'A1', orientation: 'portrait', stripW: 120 })
  expect(page.label).toBe('A1 portrait')
  expect(page.strip.x).toBeCloseTo(461.2)
  expect(page.area.w).toBeCloseTo(438.4)
  expect(panel(pageFor(), { x: 0.5, y: 0, w: 0.5, h: 1 })).toEqual({ x: 176, y: 14, w: 162, h: 269 })
})

test('standing notes leave out blank ones, and fall back when none is left', () => {
  expect(standingNotes({ ...DEFAULT_SHEET_STYLE, notes: [' ', 'Check on site. '] }, ['x'])).toEqual(['Check on site.'])
  expect(standingNotes({ ...DEFAULT_SHEET_STYLE, notes: [' '] }, ['x'])).toEqual(['x'])
})

test.each([
  ['', { tag: 'JU-004', nn: 3 }, 'JU-004-03'],
  ['{job}/{tag}.{n}', { tag: 'JU-17', nn: 5, job: 'P-12' }, 'P-12/17.5'],
  ['{job}{tag}-{nn}', { tag: 'ju.$&', nn: 104, job: "$'" }, "$'$&-104"],
])('drawing number by %j', (pattern, parts, expected) => {
  expect(formatDrawingNo(pattern, parts)).toBe(expected)
})

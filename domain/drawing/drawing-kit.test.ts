import { expect, test } from 'vitest'
import {
  ARCH_SCALES,
  box,
  clearOf,
  dimH,
  dimV,
  fit as fitText,
  ln,
  n,
  pickScale,
  txt,
  wrap,
} from '@/domain/drawing/drawing-kit'
import { close, PAGE, sheetOpen, viewAnchor, viewCitations, zoneAt, zoneCentre } from '@/domain/drawing/sheet-page'
import { DEFAULT_SHEET_STYLE, pageFor } from '@/domain/drawing/sheet-style'

test('coordinates are written short', () => {
  expect([3, 2.5, 0.125, -0.001, 0.1 + 0.2].map(n)).toEqual(['3', '2.5', '0.13', '0', '0.3'])
})

test('elements hold their attributes in a fixed order, and no text breaks out of them', () => {
  expect(txt(10, 20, 'A<B')).toBe('<text x="10" y="20" font-size="2.4" fill="#1c1c1e">A&lt;B</text>')
  expect(txt(1, 2, 'Bob\u000b "&"', { size: 3, anchor: 'end', bold: true, fill: 'red', rotate: -90 })).toBe(
    '<text x="1" y="2" font-size="3" text-anchor="end" font-weight="bold" fill="red" transform="rotate(-90 1 2)">Bob &quot;&amp;&quot;</text>',
  )
  expect(ln(0, 0, 5, 1.234, 0.18, '#555', '2 1')).toBe(
    '<line x1="0" y1="0" x2="5" y2="1.23" stroke="#555" stroke-width="0.18" stroke-dasharray="2 1"/>',
  )
  expect(box(1, 2, 0, 4, { fill: 'none', 'data-tag': '"><script>' })).toBe(
    '<rect x="1" y="2" width="0.05" height="4" fill="none" data-tag="&quot;&gt;&lt;script&gt;"/>',
  )
})

test('a dimension carries its label in the middle, upright ones turned', () => {
  expect(dimH(10, 30, 50, '4000')).toContain('<text x="20" y="48.8" font-size="2.5" text-anchor="middle"')
  expect(dimV(10, 30, 50, '4000')).toContain('transform="rotate(-90 8.8 40)">4000<')
})

test.each([
  ['alpha beta gamma delta', 11, 2, ['alpha beta', 'gamma delta']],
  ['alpha beta gamma delta epsilon', 11, 2, ['alpha beta', 'gamma delta']],
  ['x'.repeat(20), 8, 1, ['xxxxxxx…']],
  [`${'x'.repeat(20)} y`, 8, 3, ['x'.repeat(20), 'y']],
  ['', 8, 3, []],
])('%j wrapped at %i in %i lines', (text, max, lines, expected) => {
  expect(wrap(text, max, lines)).toEqual(expected)
})

test('a text is cut with a mark, never through an emoji', () => {
  expect(fitText('abcdefghij', 6)).toBe('abcde…')
  expect(fitText('abcd🏠fghij', 6)).toBe('abcd…')
})

test.each([
  [{ w: 12000, h: 9000 }, { w: 324, h: 239 }, 0.02, '1:50'],
  [{ w: 0, h: 9000 }, { w: 324, h: 239 }, 1, 'NTS'],
  [{ w: 200_000, h: 1000 }, { w: 324, h: 269 }, 0.00162, 'NTS'],
])('the scale of %j', (extent, room, k, label) => {
  const scale = pickScale(ARCH_SCALES, extent, room)
  expect(scale.label).toBe(label)
  expect(scale.k).toBeCloseTo(k, 9)
})

test('boxes need a gap between them', () => {
  const taken = [{ x0: 0, x1: 10, y0: 0, y1: 2 }]
  expect(clearOf({ x0: 10.2, x1: 12, y0: 0, y1: 2 }, taken)).toBe(false)
  expect(clearOf({ x0: 10.4, x1: 12, y0: 0, y1: 2 }, taken)).toBe(true)
})

test('the grid of a page names its zones', () => {
  expect([zoneAt(PAGE, 200, 150), zoneAt(PAGE, 419, 296), zoneAt(PAGE, Number.NaN, 0)]).toEqual(['B2', 'D3', null])
  expect(zoneAt(pageFor({ ...DEFAULT_SHEET_STYLE, zones: false }), 200, 150)).toBeNull()
  expect(zoneCentre(PAGE, 'E1')).toBeNull()
  expect(zoneCentre(PAGE, 'A1')).toEqual([58.5, 8 + 281 / 6])
  const mark = viewAnchor(PAGE, 'Plan "A" & <B>', 200, 150)
  expect(viewCitations(`<g>${mark}</g>`)).toEqual([{ view: 'Plan "A" & <B>', zone: 'B2' }])
})

test('a sheet opens with its size, border and grid, and closes as one text', () => {
  const sheet = close(sheetOpen(pageFor({ ...DEFAULT_SHEET_STYLE, size: 'A4', orientation: 'portrait' })))
  expect(sheet).toMatch(/^<svg xmlns="[^"]+" viewBox="0 0 210 297" width="210mm" height="297mm" font-family="Helv/)
  expect([...sheet.matchAll(/>(\w)<\/text>/g)].map(([, label]) => label).join('')).toBe('AABBCC1122')
  expect(close([])).toBe('</svg>')
})

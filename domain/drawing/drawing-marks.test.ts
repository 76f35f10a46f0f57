import { expect, test } from 'vitest'
import { calloutCircle, cloudPath, cutLine, deltaTriangle, finishTag, scaleBar } from '@/domain/drawing/drawing-marks'

const textsOf = (svg: string) => [...svg.matchAll(/>([^<]+)<\/text>/g)].map(([, text]) => text)

test('a scale bar is as long as there is room for', () => {
  const bar = scaleBar(10, 20, { k: 0.02, label: '1:50' }, 30)
  expect(textsOf(bar)).toEqual(['0', '500', '1000', 'MM'])
  expect(bar).toContain('<rect x="20" y="19" width="10" height="1" fill="#ffffff"')
  expect(textsOf(scaleBar(10, 20, { k: 0.02, label: '1:50' }, 12))).toEqual(['0', '250', '500', 'MM'])
  expect(scaleBar(10, 20, { k: 0.02, label: '1:50' }, 1)).toBe('')
  expect(scaleBar(10, 20, { k: 0.02, label: 'NTS' }, 30)).toBe('')
})

test('the arrows of a section point to one side, its letters stand on the other', () => {
  const cut = cutLine(0, 0, 40, 0, 'a')
  expect(cut).toContain('<polygon points="0,4 -1.1,2.2 1.1,2.2"')
  expect(cut).toContain('<text x="40" y="-2.2"')
  expect(textsOf(cut)).toEqual(['A', 'A'])
})

test('a cloud goes round the rectangle and ends where it began', () => {
  expect(cloudPath(0, 0, 10, 4, 'B')).toBe(
    '<path data-cloud="B" d="M 0 0 A 3 3 0 0 1 5 0 A 3 3 0 0 1 10 0 A 3 3 0 0 1 10 4 A 3 3 0 0 1 5 4 A 3 3 0 0 1 0 4 A 3 3 0 0 1 0 0 Z" fill="none" stroke="#c81e1e" stroke-width="0.5"/>',
  )
})

test('a revision mark has room for two characters', () => {
  expect(textsOf(deltaTriangle(0, 0, 'P1'))).toEqual(['P1'])
  expect(textsOf(deltaTriangle(0, 0, 'P10'))).toEqual(['P…'])
})

test('a callout names its label, or the view and the sheet to look at', () => {
  const away = { dx: 10, dy: 0 }
  const plain = calloutCircle(20, 20, 4, '1', away)
  expect(plain).toMatch(/^<circle/)
  expect(plain).toContain('<line x1="24" y1="20" x2="30" y2="20"')
  expect(textsOf(plain)).toEqual(['1'])
  expect(textsOf(calloutCircle(20, 20, 4, '1', away, 'B2'))).toEqual(['B2'])
  const full = calloutCircle(20, 20, 4, '1', away, 'B2', 'JU-004-03')
  expect(full).toMatch(/^<g data-el="detail-callout" data-cite="B2" data-sheet="JU-004-03">.*<\/g>$/)
  expect(textsOf(full)).toEqual(['B2', 'JU-004-03'])
})

test('a finish tag is as wide as its text', () => {
  expect(finishTag(10, 10, 'PT1', 'a&b')).toMatch(
    /data-code="a&amp;b"><rect x="6.68" y="7.8" width="6.65" height="4.4" .*>PT1<\/text><\/g>$/,
  )
})

import { expect, test } from 'vitest'
import { classifyTransport } from '@/domain/foundations/transport-class'

test.each<[string, { w?: number; d?: number; h?: number }, string, string[]]>([
  ['as wide as any truck', { w: 2500 }, 'general', []],
  ['a little wider', { w: 2501 }, 'permit', ['no pilot by day. A flag']],
  ['past 3000', { w: 3001 }, 'permit', ['no pilot by day; a daytime warning light past 3000. A flag']],
  ['past 3100', { w: 3101 }, 'permit', ['no pilot by day; no night travel outside urban areas without one']],
  ['the widest without a pilot', { w: 3500 }, 'permit', ['3500mm across the road — oversize permit territory']],
  ['with a pilot', { w: 3501 }, 'permit+escort', ['needs a permit AND a pilot vehicle (over 3500)']],
  ['the widest with a pilot', { w: 4500 }, 'permit+escort', ['past 4500 it is three pilots']],
  ['too wide', { w: 4501 }, 'over-size', ['is beyond routine oversize movement']],
  ['as high as any truck', { h: 3600 }, 'general', []],
  ['on a low loader', { h: 4100 }, 'general', ['4100mm module height needs a low loader']],
  ['too high', { h: 4101 }, 'general', ['4101mm module height is past the 4100mm']],
  ['a rigid truck', { d: 12_500 }, 'general', []],
  ['a semi', { d: 13_520 }, 'general', ['past 12500mm it is a semi']],
  ['an extendable trailer', { d: 18_000 }, 'general', ['past a 13520mm semi deck']],
  ['too long', { d: 18_001 }, 'general', ['past 18000mm the market calls a module uneconomic']],
])('%s', (_, size, transportClass, parts) => {
  const { transport, warnings } = classifyTransport({ w: 2400, d: 6000, h: 3000, ...size })
  expect(transport.class).toBe(transportClass)
  expect(warnings).toEqual(parts.map((part) => expect.stringContaining(part)))
})

test('the shorter side lies across the road', () => {
  const turned = classifyTransport({ w: 12_000, d: 3200, h: 3000 })
  expect(turned).toEqual(classifyTransport({ w: 3200, d: 12_000, h: 3000 }))
  expect(turned.transport).toMatchObject({ roadWidthMm: 3200, lengthMm: 12_000 })
})

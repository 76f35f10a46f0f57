import { expect, test } from 'vitest'
import { planCropSvg } from '@/domain/plans/plan-crop'
import type { FloorPlan, PlanPoint } from '@/domain/plans/plan-record'
import { boxPlan, linePlan } from '@/tests/plans'

const deviceAt = (p: PlanPoint, type = 'GPO1') => ({
  devices: [{ id: 'd', layer: 'power', type, p, rot: 0, mount: 'wall' }] as FloorPlan['devices'],
})
const crop = (plan: FloorPlan, margin?: number) =>
  planCropSvg(plan, { device: 'd' }, margin === undefined ? {} : { margin }) ?? ''
const viewBox = (svg: string) => /viewBox="([^"]*)"/.exec(svg)?.[1]

test.each<[string, PlanPoint, number | undefined, string]>([
  ['with 2 m around it', [10_000, 10_000], undefined, '8000 8000 4000 4320'],
  ['with 3 m to see at least', [10_000, 10_000], 100, '8500 8500 3000 3240'],
  ['moved back onto the plan', [0, 20_000], undefined, '-300 16300 4000 4320'],
])('a device is drawn %s', (_, p, margin, expected) => {
  const large = linePlan({ w: [0, 0, 20_000, 20_000] }, deviceAt(p))
  expect(viewBox(crop(large, margin))).toBe(expected)
})

test('a plan smaller than the drawing stands in its middle', () => {
  expect(viewBox(crop(linePlan({ w: [0, 0, 2000, 2000] }, deviceAt([0, 0]))))).toBe('-1000 -1000 4000 4320')
})

test('the whole drawing of a device', () => {
  const plan = linePlan({ w: [0, 0, 2000, 0] }, deviceAt([500, 46.04], 'A&B'))
  expect(crop(plan).replaceAll('><', '>\n<')).toMatchInlineSnapshot(`
    "<svg xmlns="http://www.w3.org/2000/svg" viewBox="-1000 -2000 4000 4320" font-family="Helvetica, Arial, sans-serif" data-el="plan-crop">
    <rect x="-1000" y="-2000" width="4000" height="4320" fill="#ffffff"/>
    <line data-el="wall" x1="0" y1="0" x2="2000" y2="0" stroke="#2a2a2c" stroke-width="92" stroke-linecap="square"/>
    <circle data-el="focus" cx="500" cy="46" r="64" fill="#c81e1e"/>
    <circle cx="500" cy="46" r="240" fill="none" stroke="#c81e1e" stroke-width="16" stroke-dasharray="40 40"/>
    <rect x="194" y="-378" width="612" height="160" rx="24" fill="#ffffff" fill-opacity="0.9"/>
    <text x="500" y="-258" font-size="128" font-weight="bold" fill="#c81e1e" text-anchor="middle">A&amp;B</text>
    <rect x="-1000" y="2000" width="4000" height="320" fill="#ffffff"/>
    <line x1="-920" y1="2160" x2="80" y2="2160" stroke="#1c1c1e" stroke-width="24"/>
    <text x="120" y="2200" font-size="104" fill="#1c1c1e">1 m</text>
    <path d="M 2840 2040 L 2800 2200 L 2880 2200 Z" fill="#1c1c1e"/>
    <text x="2840" y="2016" font-size="96" text-anchor="middle" fill="#1c1c1e">N</text>
    </svg>"
  `)
})

test('a room whose name is out of sight is named in the corner', () => {
  const room = { id: 'r1', name: 'Bed <1>', number: '1.02' }
  const names = (seed: PlanPoint) =>
    crop(boxPlan({ rooms: [{ ...room, seed }], ...deviceAt([3500, 2500]) }), 500).match(
      /<text[^>]*>BED[^<]*|<text[^>]*>1\.02[^<]*/g,
    )
  expect(names([3000, 2000])).toEqual([expect.stringMatching(/x="3000" y="2000".*>BED &lt;1&gt;$/)])
  expect(names([200, 200])).toEqual([expect.stringMatching(/x="1360".*>1\.02 BED &lt;1&gt;$/)])
})

test('an item is drawn by its outline among the others', () => {
  const placements = ['one', 'two'].map((id, index) => ({
    id,
    kind: 'equipment' as const,
    p: [index * 900, 0] as PlanPoint,
    rot: 0,
  }))
  const svg = planCropSvg(boxPlan({ placements }), { placement: 'two' })
  expect(svg).toContain('<polygon data-el="other" points="0,0 600,0 600,600 0,600"')
  expect(svg).toContain(
    '<polygon data-el="focus" points="900,0 1500,0 1500,600 900,600" fill="#c81e1e" fill-opacity="0.25"',
  )
  expect(planCropSvg(boxPlan(), { placement: 'two' })).toBeNull()
})

test('nothing that a plan holds breaks out of the drawing', () => {
  const hostile = '"/><script>alert(1)</script>' as unknown as number
  const plan = linePlan({ w: [0, 0, 2000, 0] }, deviceAt([500, 46], 'A\u0001<b>'))
  const [device] = plan.devices ?? []
  const svg = crop({ ...plan, devices: [device, { ...device, id: 'other', p: [hostile, 0] }] as FloorPlan['devices'] })
  expect(svg).toContain('>A&lt;b&gt;</text>')
  expect(svg).not.toContain('<script')
})

import { expect, test } from 'vitest'
import { estimateTotalsExGst, type TotalledEstimate } from '@/domain/estimates/lines/estimate-totals'

const line = (section: string, cost: number, more = {}) => ({ section, qty: 1, mat_rate: cost, ...more })

const cases: [string, TotalledEstimate, { lines: number; cost: number; sell: number }][] = [
  ['an empty estimate', {}, { lines: 0, cost: 0, sell: 0 }],
  [
    'a sell price in whole dollars over a cost in cents',
    { items: [line('Framing', 100.4)], sections: [{ name: 'framing ', margin_pct: 10 }] },
    { lines: 1, cost: 100.4, sell: 110 },
  ],
  ['no mark-up anywhere: sold at cost', { items: [line('Framing', 100)] }, { lines: 1, cost: 100, sell: 100 }],
  [
    "a section's mark-up of 0 over the project's, and an empty one that leaves it",
    {
      items: [line('Framing', 100), line('Roofing', 100)],
      sections: [
        { name: 'Framing', margin_pct: 0 },
        { name: 'Roofing', margin_pct: '' },
      ],
      project: { original_margin_pct: '20' },
    },
    { lines: 2, cost: 200, sell: 220 },
  ],
  [
    'labour with its own mark-up, and with that of material',
    {
      items: [
        line('Framing', 100, { labour_hrs: 1, hr_rate: 100 }),
        line('Roofing', 0, { labour_hrs: 1, hr_rate: 100 }),
      ],
      sections: [{ name: 'Framing', labour_margin_pct: 50 }],
      project: { original_margin_pct: 10 },
    },
    { lines: 2, cost: 300, sell: 110 + 150 + 110 },
  ],
  [
    'neither an excluded line nor one without a section',
    { items: [line('Framing', 100, { is_excluded: true }), line('  ', 100)] },
    { lines: 0, cost: 0, sell: 0 },
  ],
  [
    "a section's own exclusion and contingency change nothing",
    {
      items: [line('Framing', 100)],
      sections: [{ name: 'Framing', is_excluded: true, contingency_pct: 15 } as object],
    },
    { lines: 1, cost: 100, sell: 100 },
  ],
  [
    'a discount that only lowers the price',
    {
      items: [line('Framing', 100), { section: 'Framing', line_kind: 'discount', qty: 1, rate: -30 }],
      project: { original_margin_pct: 10 },
    },
    { lines: 2, cost: 100, sell: 80 },
  ],
  [
    'a direct cost that disagrees with quantity and rate: it is the cost, they give the price',
    { items: [line('Framing', 100, { total_direct_cost: 500 })] },
    { lines: 1, cost: 500, sell: 100 },
  ],
]

test.each(cases)('%s', (_, estimate, { lines, cost, sell }) => {
  expect(estimateTotalsExGst(estimate)).toMatchObject({ lines, cost_ex_gst: cost, sell_ex_gst: sell })
})

test('lines share a section whatever its capitals and blanks, under the name met first', () => {
  const items = [line(' Wall  Frames', 100.4), line('Roofing', 5), line('wall frames  ', 100.2)]
  expect(estimateTotalsExGst({ items }).sections).toEqual([
    { name: 'Wall  Frames', lines: 2, cost_ex_gst: 200.6, sell_ex_gst: 201 },
    { name: 'Roofing', lines: 1, cost_ex_gst: 5, sell_ex_gst: 5 },
  ])
})

test('only approved lines: one that says nothing is approved', () => {
  const items = [line('Framing', 100, { approval_status: 'pending' }), line('Framing', 7)]
  expect(estimateTotalsExGst({ items }, { approvedOnly: true })).toMatchObject({ lines: 1, sell_ex_gst: 7 })
})

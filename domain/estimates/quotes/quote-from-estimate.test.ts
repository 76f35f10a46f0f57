import { describe, expect, it, test } from 'vitest'
import type { EstimateLine, EstimateSection } from '@/domain/estimates/lines/estimate-records'
import {
  DEFAULT_QUOTE_TERMS,
  QUOTE_ITEM_COLUMNS,
  type QuoteOptions,
  type QuoteRows,
  quoteDataFromRows,
} from '@/domain/estimates/quotes/quote-from-estimate'

const line = (section: string | null, mat_rate: number, rest: EstimateLine = {}): EstimateLine => ({
  section,
  description: `${section} line`,
  qty: 1,
  mat_rate,
  ...rest,
})

const quote = (items: EstimateLine[], options?: QuoteOptions, rows: Partial<QuoteRows> = {}) =>
  quoteDataFromRows({ project: { name: 'House' }, items, sections: [], ...rows }, options)

/** The names and totals of the sections, and the descriptions and amounts of their rows. */
const shown = (data: ReturnType<typeof quote>) =>
  data?.sections.map(({ section_name, section_total, lines }) => [
    `${section_name} ${section_total}`,
    ...lines.map(({ item_description, amount }) => `${item_description} ${amount}`),
  ])

describe('selling prices', () => {
  const project = { original_margin_pct: 20, labour_margin_pct: 50 }
  const own: EstimateSection[] = [{ name: ' FRAMING ', margin_pct: 30 }]

  test.each([
    ["the project's mark-ups", {}, [], '$270.00'],
    ['one for this quote', { margin_pct: 15 }, [], '$230.00'],
    ["the section's own", {}, own, '$280.00'],
    ["the section's own before one for this quote", { margin_pct: 15 }, own, '$260.00'],
  ])('%s', (_, options, sections, subtotal) => {
    const item = line('Framing', 100, { labour_hrs: 2, hr_rate: 50 })
    expect(quote([item], options, { project, sections })?.subtotal).toBe(subtotal)
  })

  it('reads and counts the stored amounts of a line, as the estimate does', () => {
    expect(QUOTE_ITEM_COLUMNS.split(', ')).toEqual(expect.arrayContaining(['mat_amount', 'labour_amount', 'est_hours']))
    const stored = line('Framing', 1, { mat_amount: 100, labour_amount: 40 })
    const hours = line('Framing', 0, { est_hours: 2, labour_rate: 30 })
    expect(quote([stored, hours])?.subtotal).toBe('$200.00')
  })

  it('finds the mark-up of a section by the name that the totals of the estimate find it by', () => {
    const items = [line('Wall  frames', 100), line('wall frames', 100)]
    const data = quote(items, {}, { project, sections: [{ name: 'Wall frames', margin_pct: 30 }] })
    expect(shown(data)).toEqual([['Wall  frames $260.00', 'Wall  frames $260.00']])
  })

  it('has whole dollars by section and cents by line', () => {
    const items = [line('Framing', 1234.25), line('Framing', 0.25), line('Framing', -10, { line_kind: 'discount' })]
    expect(shown(quote(items))).toEqual([['Framing $1,225.00', 'Framing $1,225.00']])
    expect(quote(items, { detail: 'lines' })?.subtotal).toBe('$1,224.50')
  })
})

test.each([
  [[400, 600], 300, ['Tiling line $520.00', 'Tiling line $780.00']],
  [[400, 600], -200, ['Tiling line $320.00', 'Tiling line $480.00']],
  [[], 300, ['Tiling — subcontract works $300.00']],
])('subcontract lines of %j carry a tender adjustment of %i', (rates, adjustment, rows) => {
  const items = [
    ...rates.map((rate) => line('3. Tiling', rate, { description: 'Tiling line' })),
    line('3. Tiling', adjustment, { tender_adjustment_for: '3. Tiling' }),
    line('3. Tiling', 50, { description: 'Tiles', supply_by: 'builder', sort_order: 1 }),
  ]
  expect(shown(quote(items, { detail: 'lines' }))?.[0]?.slice(1)).toEqual(['Tiles $50.00', ...rows])
})

describe('sections', () => {
  it('stand in the order of their numbers, and without one in that of their names', () => {
    const items = ['Roof', 'Brick', 'Slab', 'Prelims', null].map((name) => line(name, 1))
    const sections = [
      { name: 'Slab', section_number: 1, sort_order: 9 },
      { name: 'Prelims', section_number: null, sort_order: null },
    ]
    expect(quote(items, {}, { sections })?.sections.map(({ section_name }) => section_name)).toEqual([
      'Prelims',
      'Slab',
      'Brick',
      'Roof',
    ])
  })

  it('give way to locations', () => {
    const items = [
      line('Tiling', 10.4, { metadata: { location: ' Kitchen ' } }),
      line('Joinery', 20, { metadata: { location: 'KITCHEN' } }),
      line('Joinery', 5, { metadata: 'Kitchen' }),
    ]
    expect(shown(quote(items, { group_by: 'location', detail: 'lines' }))).toEqual([
      ['KITCHEN $30.40', 'Joinery line $20.00', 'Tiling line $10.40'],
      ['Joinery $5.00', 'Joinery line $5.00'],
    ])
  })

  it('become one row in a lump sum', () => {
    const works = 'The works as described in this quotation $30.00'
    expect(shown(quote([line('A', 10), line('B', 20)], { detail: 'lump_sum' }))).toEqual([[works, works]])
  })
})

it('joins the lines of an extra, and keeps them in the total', () => {
  const items = [
    line('A', 10.4, { quote_extra: 'Solar Panels' }),
    line('B', 20, { quote_extra: 'solar  panels' }),
    line('B', 70),
  ]
  expect(quote(items, { include_gst: false })).toMatchObject({
    subtotal: '$100.00',
    plan_price: '$70.00',
    extras: [{ extra_description: 'Solar Panels', extra_amount: '$30.00' }],
  })
  expect(quote(items, { detail: 'lines' })?.extras[0]?.extra_amount_ex_gst).toBe('$30.40')
})

describe('the words of a quote', () => {
  const items = [
    line('1. Framing', 10),
    line('2. Discount', 5, { line_kind: 'discount' }),
    line('3. Pool', 10, { is_excluded: true, description: ' ' }),
  ]
  const words = (options: QuoteOptions) => {
    const data = quote(items, options)
    return {
      terms: data?.terms?.map(({ term }) => term),
      inclusions: data?.inclusions?.map(({ inclusion }) => inclusion),
      exclusions: data?.exclusions?.map(({ exclusion }) => exclusion),
    }
  }

  test.each<[string, QuoteOptions, ReturnType<typeof words>]>([
    ['none without settings', { exclusions: ['Rock'] }, {} as ReturnType<typeof words>],
    [
      'from the estimate',
      { settings: { terms: [' '] }, exclusions: ['Rock'] },
      { terms: [...DEFAULT_QUOTE_TERMS], inclusions: ['Framing'], exclusions: ['Rock', 'Pool: excluded item'] },
    ],
    [
      'from the scope of works',
      {
        settings: { terms: ['Pay'] },
        scope: { inclusions: ['Frames'], exclusions: ['Asbestos', 'Rock'] },
        exclusions: [' Rock ', 'Permits'],
      },
      { terms: ['Pay'], inclusions: ['Frames'], exclusions: ['Asbestos', 'Rock', 'Permits'] },
    ],
  ])('%s', (_, options, expected) => {
    expect(words(options)).toEqual(expected)
  })

  it('always exclude something', () => {
    expect(quote([line('A', 1)], { settings: {} })?.exclusions).toEqual([
      { exclusion: 'Anything not described in this quotation.' },
    ])
  })
})

it('has nothing to quote without a project, or without a line in a section', () => {
  expect(quote([line('A', 1)], {}, { project: null })).toBeNull()
  expect(quote([line('A', 1, { is_excluded: true }), line(' ', 1)])).toBeNull()
})

it('names the firm and the people', () => {
  const org = {
    name: 'Firm',
    settings: { profile: { email: 'a@example.com' }, doc_templates: { quote: { tagline: 'T' } } },
  }
  expect(quote([line('A', 1)], { contact_name: 'Ann' }, { org })).toMatchObject({
    your_company_name: 'Firm',
    your_email: 'a@example.com',
    your_trade_tagline: 'T',
    client_contact: 'Ann',
  })
})

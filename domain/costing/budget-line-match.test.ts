import { describe, expect, it } from 'vitest'
import { type BudgetLineCandidate, pickBudgetLine, tradeGroupOf } from '@/domain/costing/budget-line-match'

/** Lines named as given, with the ids "1", "2" and so on. */
const trades = (...names: (string | null)[]): BudgetLineCandidate[] =>
  names.map((trade, at) => ({ id: String(at + 1), trade }))

describe('matching by name', () => {
  it.each([
    ['3. Electrical, Plumbing', trades('3. Electrical', 'Plumbing'), 'Electrical', '1', 'exact'],
    ['an encoded ampersand', trades('Electrical'), 'Electrical &amp; Data', '1', 'fuzzy'],
    ['part of a name', trades('Painting', null, ''), 'Paint', '1', 'fuzzy'],
    ['another word of the trade', trades('Electrical', 'Mechanical Services'), 'HVAC', '2', 'fuzzy'],
    [
      'a text that names two trades',
      trades('Hydraulics', 'Electrical Services'),
      'Plumbing & electrical',
      null,
      'none',
    ],
    ['an unknown trade', trades('Painting'), 'Landscaping', null, 'none'],
    ['nothing but a number', trades('Painting', null), '3. ', null, 'none'],
    ['no lines', [], 'Painting', null, 'none'],
  ])('%s', (_, lines, sectionText, id, match) => {
    expect(pickBudgetLine(lines, { sectionText })).toEqual({
      budget_line_id: id,
      estimate_section_id: null,
      match,
      candidates: [],
    })
  })

  it.each([
    ['the same name', trades('Electrical', '3.1 Electrical', 'Plumbing'), 'electrical', false],
    ['names that contain it', trades('Paint inside', 'Paint outside', 'Joinery'), 'Paint', undefined],
    ['the same trade', trades('Plumbing', 'Drainage', 'Joinery'), 'Hydraulic', undefined],
  ])('leaves the choice to a person between lines of %s', (_, lines, sectionText, allowFuzzy) => {
    expect(pickBudgetLine(lines, { sectionText, allowFuzzy })).toMatchObject({
      budget_line_id: null,
      match: 'none',
      candidates: lines.slice(0, 2),
    })
  })

  it('takes no loose match when told so', () => {
    expect(pickBudgetLine(trades('Painting'), { sectionText: 'Paint', allowFuzzy: false }).match).toBe('none')
  })

  it('leaves out lines that carry a variation', () => {
    const lines = [{ id: 'variation', trade: 'Electrical', variation_id: 'v' }, ...trades('Electrical')]
    expect(pickBudgetLine(lines, { sectionText: 'Electrical' }).budget_line_id).toBe('1')
  })
})

describe('matching by section', () => {
  const lines = [
    { id: 'a', trade: 'Painting', estimate_section_id: 's1' },
    { id: 'b', trade: 'Joinery', estimate_section_id: 's2', variation_id: 'v' },
  ]

  it.each([
    ['wins over any name', 's2', 'Painting', 'b', 's2', 'section'],
    ['gives way to the name when no line has it', 's9', 'Painting', 'a', 's1', 'exact'],
    ['is handed back when nothing matches', 's9', null, null, 's9', 'none'],
    ['does not count when empty', '', null, null, null, 'none'],
  ])('%s', (_, estimateSectionId, sectionText, id, section, match) => {
    expect(pickBudgetLine(lines, { estimateSectionId, sectionText })).toMatchObject({
      budget_line_id: id,
      estimate_section_id: section,
      match,
    })
  })
})

it.each([
  ['Strip-out', 'demolition'],
  ['Strip out, level 2', 'demolition'],
  ['Fire', null],
  ['Fire Services', 'fire'],
  ['Repainting', null],
  ['Plumbing & electrical', null],
  [null, null],
])('%o is of the trade group %s', (text, group) => {
  expect(tradeGroupOf(text)).toBe(group)
})

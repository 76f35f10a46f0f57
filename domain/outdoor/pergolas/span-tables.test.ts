import { describe, expect, test } from 'vitest'
import { PERGOLA_SECTIONS } from '@/domain/outdoor/members/member-sections'
import {
  type FirmlokQuery,
  firmlokLimit,
  pergolaTableCells,
  type TimberPostQuery,
  type TimberQuery,
  timberPostLimit,
  timberTableLimit,
} from '@/domain/outdoor/pergolas/span-tables'

const told = (limit: { maxSpan: number; row: string } | null) => limit && [limit.maxSpan, limit.row]

describe('timber', () => {
  const beam: TimberQuery = {
    role: 'beam',
    sectionKey: 'tp-f7-190x45',
    windClass: 'N3',
    roofKPa: 0.1,
    pitched: false,
    loadWidth: 3200,
  }
  const rafter = { ...beam, role: 'rafter' }

  test.each<[TimberQuery, number, string]>([
    [beam, 2100, 'N1–N3/C1 beam, load width ≤ 4500'],
    [{ ...beam, loadWidth: 4500, windClass: 'C1' }, 2100, 'N1–N3/C1 beam, load width ≤ 4500'],
    [
      { ...beam, sectionKey: 'tp-f7-140x45', windClass: 'N4', loadWidth: 2000 },
      0,
      'N4/C2 beam, load width ≤ 3000: not suitable',
    ],
    [{ ...rafter, spacing: 750 }, 5600, 'N1–N3/C1 rafter at 900 centres'],
    [rafter, 6200, 'N1–N3/C1 rafter at 600 centres'],
  ])('%j', (query, maxSpan, row) => {
    expect(told(timberTableLimit(query))).toEqual([maxSpan, row])
  })

  test.each<TimberQuery>([
    { ...beam, loadWidth: 6500 },
    { ...rafter, spacing: 1000 },
    { ...beam, roofKPa: 0.15 },
    { ...beam, pitched: true },
    { ...beam, windClass: 'N5' },
    { ...beam, sectionKey: 'lvl-e13-200x45' },
  ])('no table covers %j', (query) => {
    expect(timberTableLimit(query)).toBeNull()
  })

  test('posts by the roof that they carry', () => {
    const post: TimberPostQuery = {
      sectionKey: 'hw-f14-100x100',
      areaM2: 12,
      windClass: 'C2',
      braced: true,
      roofKPa: 0.1,
    }
    expect(told(timberPostLimit(post))).toEqual([4200, 'post, roof area ≤ 20 m², braced'])
    const outside = [{ braced: false }, { areaM2: 25 }, { windClass: 'C3' }, { roofKPa: 0.2 }]
    for (const given of outside) expect(timberPostLimit({ ...post, ...given })).toBeNull()
  })
})

describe('Firmlok', () => {
  const query: FirmlokQuery = {
    sectionKey: 'firmlok-f15015',
    windClass: 'N2',
    blocked: 1,
    loadWidth: 3000,
    pitched: false,
    pitch: 5,
  }
  const small = { ...query, sectionKey: 'firmlok-f10011' }

  test.each<[FirmlokQuery, number, string]>([
    [query, 5814, 'N2, 1 side blocked, load width 3000'],
    [{ ...small, windClass: 'N3', blocked: 2, loadWidth: 1650 }, 3150, 'N3, 3 sides blocked, load width 1650'],
    [{ ...small, windClass: 'N1', loadWidth: 600 }, 5400, 'N1, 1 side blocked, load width 600'],
    [{ ...small, loadWidth: 4500 }, 3350, 'N2, 1 side blocked, load width 4500'],
  ])('%j', (given, maxSpan, row) => {
    expect(told(firmlokLimit(given))).toEqual([maxSpan, row])
  })

  test.each<Partial<FirmlokQuery>>([
    { windClass: 'N3', blocked: 3 },
    { blocked: 2 },
    { windClass: 'C1' },
    { pitch: 1 },
    { pitch: 12 },
    { pitched: true },
    { loadWidth: 4600 },
    { sectionKey: 'rhs-100x50x3' },
  ])('no table covers %j', (given) => {
    expect(firmlokLimit({ ...query, ...given })).toBeNull()
  })
})

test('the cells of all tables', () => {
  const cells = pergolaTableCells()
  expect(
    ['beams', 'rafters', 'posts', 'Table 1'].map((table) => cells.filter((cell) => cell.table === table).length),
  ).toEqual([49, 12, 6, 33])
  expect(cells[4]).toEqual({
    role: 'beam',
    section: 'tp-f7-190x45',
    windClass: 'N1–N3/C1',
    loadWidth: 3000,
    maxSpan: 2700,
    source: 'Timber Queensland TDS 19 (2014) — AS 1684-derived pergola tables',
    table: 'beams',
  })
  const keys = new Set(PERGOLA_SECTIONS.map((section) => section.key))
  const unknown = cells.filter(({ section }) => !section.startsWith('firmlok-') && !keys.has(section))
  expect(unknown).toEqual([])
})

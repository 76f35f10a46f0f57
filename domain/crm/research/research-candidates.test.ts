import { expect, test } from 'vitest'
import {
  dedupeCandidates,
  idsFromSite,
  type ResearchCandidate,
  researchDomainKey,
  researchFit,
  researchNameKey,
  researchQueries,
} from '@/domain/crm/research/research-candidates'
import { looksLikeDirectory } from '@/domain/crm/research/research-hosts'

const candidate = (name: string, values: Partial<ResearchCandidate> = {}): ResearchCandidate => ({
  name,
  website: null,
  phone: null,
  address: null,
  rating: null,
  reviews: null,
  snippet: null,
  sources: [],
  ...values,
})

test('neighbouring searches differ in term and place', () => {
  const terms = ['builder', ' renovator', 'builder', '']
  const places = ['Brisbane', 'Logan']
  const all = ['builder Brisbane', 'renovator Logan', 'renovator Brisbane', 'builder Logan']
  expect(researchQueries(terms, places, 9)).toEqual(all)
  expect(researchQueries(terms, places, 9, 1)).toEqual([...all.slice(2), ...all.slice(0, 2)])
  expect(researchQueries([...terms, 'cabinet maker'], places, 4)).toEqual([...all.slice(0, 3), 'cabinet maker Logan'])
  expect(researchQueries(['a', 'b', 'c'], [], 9, 1)).toEqual(['b', 'c', 'a'])
  expect([researchQueries([], places, 9), researchQueries(terms, places, 0)]).toEqual([[], []])
})

test.each([
  ['Find a builder near you', '', true],
  ['Top 10 builders', '', true],
  ['Builder jobs in Logan', '', true],
  ['Jobs: now hiring carpenters', '', true],
  ['Acme Builders', 'https://www.yelp.com/biz/acme', true],
  ['Acme Builders', 'https://acme.test/reviewsite', false],
  ['Our best homes of 2025', 'https://acme.test', false],
])('%s (%s) is a directory: %s', (title, url, expected) => {
  expect(looksLikeDirectory(title, url)).toBe(expected)
})

test('keys leave out what a business may or may not write', () => {
  const names = ['Acme Building Group Pty Ltd', 'Co-op Builders Inc.', 'The Example Joinery & Co Pty Ltd', 'Pty']
  expect(names.map(researchNameKey)).toEqual(['acme building group', 'op builders', 'example joinery and', ''])
  const sites = [
    'WWW.Acme.test/about',
    'HTTP://acme.test:80',
    'https://facebook.com/acme',
    'acme.wixsite.com',
    'a b',
    ' ',
  ]
  expect(sites.map(researchDomainKey)).toEqual(['acme.test', 'acme.test', null, null, null, null])
})

test('a business that was found twice is one, with all that both say', () => {
  const source = (url: string) => ({ url, label: url })
  const first = candidate('Acme Pty Ltd', { website: 'acme.test', phone: '1', sources: [source('a')] })
  const found = dedupeCandidates(
    [
      first,
      candidate('Acme Homes', {
        website: 'https://www.acme.test/x',
        phone: '2',
        rating: 4,
        sources: [source('a'), source('b')],
      }),
      candidate('Acme Homes'),
      candidate('Closed', { business_status: 'closed_permanently' }),
      candidate('Known Co'),
      candidate('Renamed', { website: 'known.test' }),
      candidate('& Co'),
      candidate('The'),
    ],
    { names: new Set(['known']), domains: new Set(['known.test']) },
  )
  expect(found.map(({ name }) => name)).toEqual(['Acme Pty Ltd', 'Acme Homes', '& Co'])
  expect(found[0]).toMatchObject({ phone: '1', rating: 4, sources: [source('a'), source('b')] })
  expect(first.sources).toHaveLength(1)
})

test('a business that shows more, and more of the brief, fits better', () => {
  const acme = candidate('Acme', {
    website: 'acme.test',
    phone: '1',
    rating: 4.5,
    reviews: 60,
    snippet: 'Custom homes and extensions',
    business_status: 'OPERATIONAL',
    sources: [
      { url: 'a', label: 'a' },
      { url: 'b', label: 'b' },
    ],
  })
  const brief = 'Companies building custom extensions, like granny flats'
  expect(researchFit(acme, brief)).toBe(84)
  expect(researchFit({ ...acme, website: 'facebook.com/acme' }, brief)).toBe(64)
  expect(researchFit({ ...acme, business_status: 'CLOSED_PERMANENTLY' }, brief)).toBe(0)
  expect(researchFit(candidate('Acme'), null)).toBe(8)
})

test('a page names its licence and its ABN', () => {
  expect(idsFromSite('QBCC Licence No. 1234567 | A.B.N.: 12 345 678 901')).toEqual({
    qbcc: '1234567',
    abn: '12345678901',
  })
  expect(idsFromSite('QBCC 123456789, ABN 12 345 678')).toEqual({ qbcc: null, abn: null })
})

import { describe, expect, it } from 'vitest'
import {
  auStateFromText,
  awardIdentityWarnings,
  currentIdentityChecks,
  identityComplianceItems,
  identityWarnings,
  qbccRelevant,
} from '@/domain/finance/identity/identity-warnings'

const check = (
  kind: string,
  status: string,
  identifier: string | null = null,
  headline: string | null = `${kind} ${status}`,
) => ({
  kind,
  status,
  identifier,
  headline,
})
const ABN = '53004085616'

describe('which stored checks still hold', () => {
  const current = (checks: ReturnType<typeof check>[], recorded: object) =>
    currentIdentityChecks(checks, recorded).map(({ kind, status }) => `${kind} ${status}`)
  const stored = [check('abn', 'verified', ABN), check('acn', 'problem', '004085616'), check('vat', 'problem', '1')]

  it.each<[string, ReturnType<typeof check>[], object, string[]]>([
    [
      'those of the numbers now, also the ACN inside the ABN',
      stored,
      { abn: '53 004 085 616', qbcc: '0012' },
      ['abn verified', 'acn problem'],
    ],
    ['none of a corrected ABN', stored, { abn: '51 824 753 556', qbcc: '12' }, []],
    ['nothing recorded', [], {}, ['abn missing', 'qbcc missing']],
    ['already known to be missing', [check('abn', 'missing')], { qbcc: '1' }, ['abn missing']],
    ['recorded since', [check('abn', 'missing'), check('qbcc', 'missing')], { abn: ABN, qbcc: '1' }, []],
    [
      'a licence with leading zeros',
      [check('qbcc', 'verified', '12')],
      { abn: ABN, qbcc: ' 00-12 ' },
      ['qbcc verified'],
    ],
  ])('%s', (_, checks, recorded, expected) => expect(current(checks, recorded)).toEqual(expected))
})

describe('warnings', () => {
  const checks = [
    check('acn', 'problem'),
    check('qbcc', 'missing'),
    check('abn', 'problem', ABN, null),
    check('acn', 'attention'),
  ]

  it('problems come first, licences only where they matter', () => {
    expect(identityWarnings(checks, { qbccRelevant: true, subjectLabel: 'Ace' }).map(({ text }) => text)).toEqual([
      'Ace: ABN has a problem.',
      'Ace: acn problem',
      'Ace: No QBCC licence number is recorded. Building work in Queensland needs a QBCC licence.',
    ])
    expect(identityWarnings(checks, { includeAttention: true }).map(({ kind, severity }) => [kind, severity])).toEqual([
      ['abn', 'problem'],
      ['acn', 'problem'],
      ['acn', 'attention'],
    ])
  })

  it('on an award', () => {
    const options = { companyName: 'Ace', qbccRelevant: true }
    expect(
      awardIdentityWarnings([check('abn', 'missing'), check('qbcc', 'missing'), check('acn', 'problem')], options),
    ).toEqual([
      'Warning about Ace: acn problem',
      'Warning: no QBCC licence number is recorded for Ace, and this is a Queensland job. Building work in Queensland needs a QBCC licence — record it on their Contacts page before they start.',
      'Warning: no ABN is recorded for Ace.',
    ])
  })
})

it.each<[string, string, string | null]>([
  ['abn', 'verified', 'green: abn verified'],
  ['abn', 'missing', 'amber: No ABN on file'],
  ['abn', 'unchecked', 'amber: Not checked yet'],
  ['abn', 'problem', 'red: abn problem'],
  ['qbcc', 'missing', null],
  ['qbcc', 'error', 'amber: qbcc error'],
  ['acn', 'verified', null],
  ['acn', 'error', 'amber: acn error'],
  ['acn', 'problem', 'red: acn problem'],
])('the light of %s %s: %s', (kind, status, expected) => {
  const items = identityComplianceItems([check(kind, 'verified'), check(kind, status)])
  expect(items.map((item) => `${item.status}: ${item.detail}`)).toEqual(expected ? [expected] : [])
})

it('a missing licence is red in Queensland', () => {
  const relevant = qbccRelevant({ orgState: 'NSW', projectStates: [null, 'qld'] })
  expect(identityComplianceItems([check('qbcc', 'missing')], { qbccRelevant: relevant })).toEqual([
    {
      label: 'QBCC licence',
      status: 'red',
      detail: 'No QBCC licence number on file — building work in Queensland needs one',
    },
  ])
  expect(qbccRelevant({ orgState: 'NSW' })).toBe(false)
})

it.each([
  ['1 Bay St, Cairns 4870', 'QLD'],
  ['1 Bay St, Cairns qld 2000', 'QLD'],
  ['12 Queensland Road, Casino 2470', 'QLD'],
  ['Perth, Western  Australia', 'WA'],
  ['Unit 4000, Alice Springs 0870', 'NT'],
  ['Acton 2611', 'ACT'],
  ['Queanbeyan 2620', 'NSW'],
  ['6797', 'WA'],
  ['6798', null],
  ['Lot 12345', null],
  [' ', null],
  [null, null],
])('%j is in %s', (address, state) => expect(auStateFromText(address)).toBe(state))

import { describe, expect, it } from 'vitest'
import {
  rateForCode,
  resolveTaxContext,
  standardRate,
  type TaxRequest,
  taxAuthority,
  taxFor,
  taxLabel,
  taxLabelFor,
  taxName,
  taxOn,
} from '@/domain/finance/tax/tax'

describe('the regime of a job', () => {
  it.each([
    ['the job decides, in any case', 'gb', 'AU', { regime: 'UK', country: 'GB', source: 'project' }],
    ['a country with neither tax gives way', 'NZ', 'uk', { regime: 'UK', country: 'UK', source: 'org' }],
    ['nothing known', undefined, ' ', { regime: 'AU', country: 'AU', source: 'assumed' }],
  ])('%s', (_, project_country, org_country, context) => {
    expect(resolveTaxContext({ project_country, org_country })).toEqual(context)
  })
})

describe('the tax on a supply', () => {
  const subbie = { cis_status: 'registered', vat_registered: true } as const
  const cases: [string, 'AU' | 'UK' | undefined, TaxRequest, object][] = [
    ['sale', undefined, { side: 'sale' }, { rate: 0.1, label: 'GST 10%', code: 'OUTPUT', band: 'standard' }],
    ['purchase', undefined, { side: 'purchase' }, { rate: 0.1, code: 'INPUT', assumed_basis: 'assumed_10' }],
    [
      'unregistered sale',
      'AU',
      { side: 'sale', registered: false },
      { rate: 0, code: 'BASEXCLUDED', label: 'Outside the scope of GST' },
    ],
    ['unregistered purchase', 'AU', { side: 'purchase', registered: false }, { rate: 0.1, code: 'INPUT' }],
    [
      'reduced sale',
      'AU',
      { side: 'sale', band: 'reduced' },
      { band: 'zero', label: 'GST-free', code: 'EXEMPTOUTPUT' },
    ],
    ['exempt purchase', 'AU', { side: 'purchase', band: 'exempt' }, { band: 'zero', rate: 0, code: 'EXEMPTEXPENSES' }],
    [
      'labour of a registered subcontractor',
      'UK',
      { kind: 'labour', side: 'purchase', counterparty: subbie },
      {
        rate: 0,
        code: 'RRINPUT',
        label: 'Reverse charge: customer to account for VAT',
        reverse_charge: true,
        withholding: { scheme: 'CIS', rate: 0.2, base: 'labour' },
      },
    ],
    [
      'the same for an end user',
      'UK',
      { kind: 'labour', side: 'purchase', counterparty: { ...subbie, end_user: true } },
      { rate: 0.2, code: 'INPUT2', reverse_charge: false, withholding: { scheme: 'CIS', rate: 0.2, base: 'labour' } },
    ],
    [
      'the same at the reduced rate',
      'UK',
      { kind: 'labour', side: 'purchase', band: 'reduced', counterparty: subbie },
      { rate: 0.05, label: 'VAT 5%', code: 'SRINPUT', reverse_charge: false },
    ],
    [
      'construction by someone unknown',
      'UK',
      { kind: 'construction', side: 'purchase' },
      { rate: 0.2, reverse_charge: false, withholding: { scheme: 'CIS', rate: 0.3, base: 'labour' } },
    ],
    [
      'a subcontractor paid gross',
      'UK',
      { kind: 'mixed', side: 'purchase', counterparty: { cis_status: 'gross' } },
      { withholding: { scheme: 'CIS', rate: 0, base: 'labour' } },
    ],
    [
      'construction sold to a builder',
      'UK',
      { kind: 'construction', side: 'sale', counterparty: subbie },
      { rate: 0, code: 'RROUTPUT', withholding: null },
    ],
    [
      'goods',
      'UK',
      { kind: 'goods', side: 'purchase', counterparty: subbie },
      { rate: 0.2, label: 'VAT 20%', withholding: null, assumed_basis: 'assumed_standard' },
    ],
    [
      'unregistered sale',
      'UK',
      { kind: 'construction', side: 'sale', registered: false, counterparty: subbie },
      { label: 'Not VAT registered', code: 'NONE', band: 'out_of_scope', reverse_charge: false },
    ],
    ['exempt', 'UK', { side: 'sale', band: 'exempt' }, { label: 'VAT exempt', code: 'EXEMPTOUTPUT' }],
    ['zero', 'UK', { side: 'sale', band: 'zero' }, { label: 'VAT 0%', code: 'ZERORATEDOUTPUT' }],
    ['out of scope', 'UK', { side: 'sale', band: 'out_of_scope' }, { label: 'Outside the scope of VAT', code: 'NONE' }],
  ]
  it.each(cases)('%s (%s)', (_, tax, request, result) => {
    expect(taxFor(tax, request)).toMatchObject(result)
  })
})

it.each([
  ['UK', ' input2 ', 0.2],
  ['UK', 'SRINPUT', 0.05],
  ['UK', 'INPUT', null],
  ['AU', 'INPUT2', null],
  ['AU', 'capexinput', 0.1],
  ['AU', 'INPUTTAXED', 0],
  ['AU', '', null],
  ['UK', undefined, null],
] as const)('the rate of an accounting code: %s %s', (tax, code, rate) => {
  expect(rateForCode(tax, code)).toBe(rate)
})

it('names the tax, its rate and who collects it', () => {
  const uk = resolveTaxContext({ org_country: 'GB' })
  expect([taxName(), taxLabel(), standardRate(), taxAuthority()]).toEqual(['GST', 'GST (10%)', 0.1, 'the ATO'])
  expect([taxName(uk), taxLabel(uk), standardRate('UK'), taxAuthority(uk)]).toEqual(['VAT', 'VAT (20%)', 0.2, 'HMRC'])
  expect([0.07, 0.125, 0.0833].map((rate) => taxLabelFor('VAT', rate))).toEqual([
    'VAT (7%)',
    'VAT (12.5%)',
    'VAT (8.3%)',
  ])
  expect(taxOn(33.33, taxFor('AU', { side: 'sale' }))).toBe(3.33)
})

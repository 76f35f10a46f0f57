import {
  resolveTaxContext,
  type TaxBand,
  type TaxCodes,
  type TaxContext,
  type TaxRegimeDefinition,
  type TaxRequest,
  type TaxResult,
  taxBandLabel,
} from '@/domain/finance/tax/tax-context'

/* Australian GST. */

export const AU_GST_RATE = 0.1

/** The tax context that is used when a caller gives none. */
export const AU_CONTEXT: TaxContext = resolveTaxContext({})

const STANDARD_CODES: TaxCodes = { sale: 'OUTPUT', purchase: 'INPUT' }

const CODES: Readonly<Partial<Record<TaxBand, TaxCodes>>> = {
  standard: STANDARD_CODES,
  zero: { sale: 'EXEMPTOUTPUT', purchase: 'EXEMPTEXPENSES' },
  out_of_scope: { sale: 'BASEXCLUDED', purchase: 'BASEXCLUDED' },
}

const RATE_BY_CODE: ReadonlyMap<string, number> = new Map([
  ['INPUT', AU_GST_RATE],
  ['OUTPUT', AU_GST_RATE],
  ['CAPEXINPUT', AU_GST_RATE],
  ['EXEMPTEXPENSES', 0],
  ['EXEMPTOUTPUT', 0],
  ['EXEMPTCAPITAL', 0],
  ['BASEXCLUDED', 0],
  ['GSTONIMPORTS', 0],
  ['INPUTTAXED', 0],
  ['NONE', 0],
])

export const auRateForCode = (code: string): number | null => RATE_BY_CODE.get(code.trim().toUpperCase()) ?? null

function bandOf({ band, registered, side }: TaxRequest): TaxBand {
  if (registered === false && side === 'sale') return 'out_of_scope'
  // GST has no reduced rate, and what is exempt elsewhere is GST-free here.
  if (band === 'reduced' || band === 'exempt') return 'zero'
  return band ?? 'standard'
}

export function auTax(request: TaxRequest): TaxResult {
  const band = bandOf(request)
  const rate = band === 'standard' ? AU_GST_RATE : 0
  const codes = CODES[band] ?? STANDARD_CODES
  return {
    regime: 'AU',
    rate,
    name: 'GST',
    label: taxBandLabel('GST', band, rate),
    code: request.side === 'sale' ? codes.sale : codes.purchase,
    band,
    reverse_charge: false,
    withholding: null,
    assumed_basis: 'assumed_10',
  }
}

export const AU_REGIME: TaxRegimeDefinition = {
  regime: 'AU',
  country: 'AU',
  name: 'GST',
  rates: { standard: AU_GST_RATE, zero: 0, out_of_scope: 0 },
  codes: CODES,
  reverse_charge_codes: null,
  rule: auTax,
  rateForCode: auRateForCode,
}

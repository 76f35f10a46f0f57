import { describe, expect, it } from 'vitest'
import {
  applyGstSettingsPatch,
  applyXeroGstSettings,
  DEFAULT_GST_SETTINGS,
  defaultGstSettings,
  describeGstSettings,
  type GstSettings,
  gstBufferToTargetPct,
  gstSettingsFromXeroOrganisation,
  resolveGstSettings,
  validateGstSettingsPatch,
} from '@/domain/finance/gst/gst-settings'

it.each<[string, unknown, 'AU' | 'UK', Partial<GstSettings>]>([
  ['nothing stored', null, 'AU', {}],
  ['nothing stored', null, 'UK', { basis: 'accrual', fy_start: '04-06' }],
  ['an empty block is a person’s', { gst: {} }, 'AU', { source: 'user' }],
  ['the buffer is a target', { targets: { gst_buffer_pct: 110 } }, 'AU', { set_aside_buffer_pct: 10 }],
  [
    'field by field',
    { gst: { basis: 'Cash', period: 'annual', fy_start: '02-31', source: 'xero', set_aside_buffer_pct: 50 } },
    'UK',
    { basis: 'accrual', period: 'annual', fy_start: '02-31', source: 'xero' },
  ],
])('settings in force: %s, %o (%s)', (_, finance, tax, expected) => {
  expect(resolveGstSettings({ finance }, tax)).toEqual({ ...DEFAULT_GST_SETTINGS, ...expected })
})

describe('a change', () => {
  it.each([
    [[], 'Send the GST settings to change as an object'],
    [{ source: 'user' }, 'Nothing to change'],
    [{ registered: 'true' }, 'registered must be true or false'],
    [{ basis: undefined }, 'basis must be one of cash, accrual'],
    [{ period: 'weekly' }, 'period must be one of monthly, quarterly, annual'],
    [{ fy_start: '7-1' }, 'fy_start must be MM-DD (the day the financial year starts, e.g. 07-01)'],
    [{ set_aside_buffer_pct: 100.01 }, 'set_aside_buffer_pct must be a number from 0 to 100'],
  ])('refused: %o', (input, error) => {
    expect(validateGstSettingsPatch(input)).toEqual({ ok: false, error })
  })

  it('is cleaned and laid over', () => {
    const patch = { set_aside_buffer_pct: 12.35, fy_start: '02-31' }
    expect(validateGstSettingsPatch({ ...patch, set_aside_buffer_pct: 12.345 })).toEqual({ ok: true, patch })
    expect(applyGstSettingsPatch(DEFAULT_GST_SETTINGS, patch)).toMatchObject({
      ...patch,
      basis: 'cash',
      source: 'user',
    })
    expect(gstBufferToTargetPct(12.345)).toBe(112.35)
  })
})

describe('what Xero says', () => {
  it.each([
    [
      { salesTaxBasis: ' accruals ', paysTax: false },
      { basis: 'accrual', registered: false },
    ],
    [
      { salesTaxBasis: 'NONE', salesTaxPeriod: '_3monthly' },
      { registered: false, period: 'quarterly' },
    ],
    [{ salesTaxBasis: 'OTHER', salesTaxPeriod: '1MONTHLY', paysTax: true }, null],
    [{ financialYearEndDay: 30, financialYearEndMonth: 6 }, { fy_start: '07-01' }],
    [{ financialYearEndDay: 31, financialYearEndMonth: 12 }, { fy_start: '01-01' }],
    [{ financialYearEndDay: 29, financialYearEndMonth: 2 }, { fy_start: '03-02' }],
    [{ financialYearEndDay: 0, financialYearEndMonth: 6 }, null],
    [{ financialYearEndDay: 30, financialYearEndMonth: 13 }, null],
    [null, null],
  ])('%o', (organisation, partial) => {
    expect(gstSettingsFromXeroOrganisation(organisation)).toEqual(partial)
  })

  it('never overwrites what a person set', () => {
    const own: GstSettings = { ...DEFAULT_GST_SETTINGS, source: 'user' }
    expect(applyXeroGstSettings(own, { basis: 'accrual' }, 'now')).toBe(own)
    expect(applyXeroGstSettings(DEFAULT_GST_SETTINGS, null, 'now')).toBe(DEFAULT_GST_SETTINGS)
    expect(applyXeroGstSettings(DEFAULT_GST_SETTINGS, { basis: 'accrual' }, 'now')).toEqual({
      ...DEFAULT_GST_SETTINGS,
      basis: 'accrual',
      source: 'xero',
      xero_synced_at: 'now',
    })
  })
})

it('is described in a line', () => {
  expect(describeGstSettings(DEFAULT_GST_SETTINGS)).toBe(
    'Cash basis, quarterly BAS, year from 1 July (assumed — confirm in Settings)',
  )
  expect(describeGstSettings({ ...defaultGstSettings('UK'), source: 'xero' }, 'UK')).toBe(
    'Accrual basis, quarterly VAT return, year from 6 April (from Xero)',
  )
  expect(describeGstSettings({ ...DEFAULT_GST_SETTINGS, registered: false, source: 'user' }, 'UK')).toBe(
    'Not registered for VAT (set in Settings)',
  )
})

import { describe, expect, it } from 'vitest'
import {
  applyFinanceTargetsPatch,
  DEFAULT_FINANCE_TARGETS,
  describeFinanceTargets,
  financeTargetsForSettings,
  resolveEscalation,
  resolveFinanceTargets,
  validateEscalationPatch,
  validateFinanceTargetsPatch,
} from '@/domain/finance/overheads/finance-targets'

const stored = (targets: unknown) => ({ finance: { targets } })

it.each([
  ['nothing stored', null, { source: 'default' }],
  ['a list is no block', stored([]), { source: 'default' }],
  ['a block without a target', stored({ other: 1, net_margin_pct: 'ten' }), { source: 'default', net_margin_pct: 10 }],
  ['out of bounds, as stored', stored({ gst_buffer_pct: 400 }), { source: 'user', gst_buffer_pct: 400 }],
  ['a text', stored({ net_margin_pct: '12' }), { source: 'user', net_margin_pct: 12 }],
  ['null reads 0', stored({ cash_buffer_days: null }), { source: 'user', cash_buffer_days: 0 }],
])('targets in force: %s', (_, settings, expected) => {
  expect(resolveFinanceTargets(settings)).toEqual({ ...DEFAULT_FINANCE_TARGETS, ...expected })
})

describe('a change of targets', () => {
  const minimum = 'the minimum margin cannot be above the gross margin target'
  it.each([
    ['no record', [], {}, []],
    ['both bounds', { net_margin_pct: -50, gross_margin_pct: 90 }, { net_margin_pct: -50, gross_margin_pct: 90 }, []],
    ['rounded', { gst_buffer_pct: 12.345 }, { gst_buffer_pct: 12.35 }, []],
    [
      'every fault is named',
      { gross_margin_pct: 91, cash_buffer_days: {}, margin_drop_pts: null, net_margin_pct: null },
      { net_margin_pct: 0 },
      [
        'gross margin pct must be a number between 0 and 90',
        'cash buffer days must be a number between 0 and 365',
        'margin drop pts must be a number between 0.5 and 50',
      ],
    ],
    [
      'a minimum above the target',
      { min_margin_pct: 15, gross_margin_pct: 12 },
      { min_margin_pct: 15, gross_margin_pct: 12 },
      [minimum],
    ],
    ['a minimum alone', { min_margin_pct: 15, gross_margin_pct: undefined }, { min_margin_pct: 15 }, []],
  ])('%s', (_, input, patch, errors) => {
    expect(validateFinanceTargetsPatch(input)).toEqual({ patch, errors })
  })

  it('is stored without its source, and described', () => {
    const targets = applyFinanceTargetsPatch(DEFAULT_FINANCE_TARGETS, { net_margin_pct: 12.25 })
    expect(financeTargetsForSettings(targets)).toEqual({
      gross_margin_pct: 20,
      net_margin_pct: 12.25,
      min_margin_pct: 8,
      cash_buffer_days: 14,
      gst_buffer_pct: 100,
      margin_drop_pts: 2,
    })
    expect(describeFinanceTargets(targets)).toMatch(/net 12.25%, .* a 2-point fall raises the alarm\.$/)
    expect(describeFinanceTargets(DEFAULT_FINANCE_TARGETS)).toBe(
      'Targets: gross margin 20%, net 10%, a job is thin under 8%; 14 days of cash buffer; set aside 100% of GST owing; a 2-point fall raises the alarm (defaults — set yours under Settings → Finance).',
    )
  })
})

it.each([
  ['nothing stored', undefined, { email: true, sms: true, source: 'default' }],
  ['no switch among it', { email: 'no' }, { email: true, sms: true, source: 'default' }],
  ['one switch', { sms: false }, { email: true, sms: false, source: 'user' }],
])('escalation: %s', (_, escalation, expected) => {
  expect(resolveEscalation({ finance: { escalation } })).toEqual(expected)
})

it('takes only true or false as an escalation switch', () => {
  expect(validateEscalationPatch({ email: false, sms: null })).toEqual({
    patch: { email: false },
    errors: ['sms must be true or false'],
  })
})

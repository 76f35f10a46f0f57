import { describe, expect, it } from 'vitest'
import {
  assessSubcontractorClaim,
  businessDaysBetween,
  type ClaimAssessmentInput,
  type ClaimRead,
  claimFiguresFromRead,
  isClaimAnswered,
  pickClaimEngagement,
  sopaClock,
  sopaResponseDaysFromSettings,
  sopaResponseDue,
} from '@/domain/finance/subcontractor-claims/subcontractor-claims'

describe('the response clock', () => {
  it.each([
    ['2026-03-02', '2026-03-02', 0],
    ['2026-03-06', '2026-03-07', 0],
    ['2026-03-06', '2026-03-09', 1],
    ['2026-03-02T23:30:00+10:00', '2026-03-16', 10],
    ['2026-03-07', '2026-04-05', 20],
  ])('from %s to %s, and back', (start, end, days) => {
    expect(businessDaysBetween(start, end)).toBe(days)
    expect(businessDaysBetween(end, start)).toBe(0 - days)
  })

  it.each([
    ['2026-03-02', 10, '2026-03-16'],
    ['2026-03-06', 10, '2026-03-20'],
    ['2026-03-07', 10, '2026-03-20'],
    ['2026-03-08', 10, '2026-03-20'],
    ['2026-03-07', 0, '2026-03-07'],
    ['2026-03-06', 1, '2026-03-09'],
  ])('a claim received %s with %d business days is due %s', (received, days, due) => {
    expect(sopaResponseDue(received, days)).toBe(due)
  })

  it('begins on the day of the firm', () => {
    const mondayMorning = '2026-03-01T22:00:00+00:00'
    expect(sopaResponseDue(mondayMorning, 10, 'Australia/Brisbane')).toBe('2026-03-16')
    expect(sopaResponseDue(mondayMorning)).toBe('2026-03-13')
  })

  it('says which argument is wrong', () => {
    expect(() => sopaResponseDue('2026-03-02', 2.5)).toThrow(
      new RangeError('businessDays must be a non-negative integer (got 2.5)'),
    )
    expect(() => sopaResponseDue('soon')).toThrow(new RangeError('receivedIso is not a date (got soon)'))
    expect(() => sopaClock('2026-13-40', '2026-03-02')).toThrow(new RangeError('endIso is not a date (got 2026-13-40)'))
  })

  it.each([
    ['2026-03-06', { overdue: false, due_soon: true, business_days_left: 0 }],
    ['2026-03-07', { overdue: false, due_soon: true, business_days_left: 0 }],
    ['2026-03-10', { overdue: false, due_soon: true, business_days_left: 2 }],
    ['2026-03-11', { overdue: false, due_soon: false, business_days_left: 3 }],
    ['2026-03-05', { overdue: true, due_soon: false, business_days_left: -1 }],
  ])('on Friday 6 March, due %s', (due, clock) => {
    expect(sopaClock(due, '2026-03-06')).toEqual(clock)
  })

  it.each([
    ['', 10],
    [null, 10],
    ['ten', 10],
    ['12', 12],
    [12.5, 13],
    [0, 1],
    [61, 60],
  ])('a response period set to %j is %d days', (days, period) => {
    expect(sopaResponseDaysFromSettings({ finance: { sopa_response_business_days: days } })).toBe(period)
  })

  it('has a default when nothing is set', () => {
    expect([sopaResponseDaysFromSettings(null), sopaResponseDaysFromSettings({}, 7)]).toEqual([10, 7])
  })

  it('ends with an answer', () => {
    expect(isClaimAnswered({ status: 'received' })).toBe(false)
    expect(isClaimAnswered({ status: 'disputed', schedule_issued_at: null })).toBe(false)
    expect(isClaimAnswered({ status: 'received', schedule_issued_at: '2026-03-02' })).toBe(true)
    expect(isClaimAnswered({ status: 'certified' })).toBe(true)
  })
})

describe('the assessment', () => {
  it('certifies, holds retention, takes the deposit back and adds GST', () => {
    const input = {
      claimed_amount: 10_000,
      certified_amount: '9000',
      previously_certified: 20_000,
      contract_amount: 100_000,
      retention_pct: 5,
      deposit_recovery: 500,
    }
    expect(assessSubcontractorClaim(input)).toEqual({
      claimed_amount: 10_000,
      certified_amount: 9000,
      certified_to_date: 29_000,
      retention_pct: 5,
      retention_held: 450,
      retention_held_to_date: 1450,
      deposit_recovered: 500,
      net_payable: 8050,
      gst: 805,
      total_inc_gst: 8855,
      difference: 1000,
    })
  })

  it.each<[string, ClaimAssessmentInput, object]>([
    [
      'the cap already held',
      {
        claimed_amount: 10_000,
        previously_certified: 60_000,
        contract_amount: 100_000,
        retention_pct: 10,
        retention_cap_pct: 5,
      },
      { retention_held: 0, retention_held_to_date: 5000, difference: 0 },
    ],
    [
      'no contract sum, so no cap',
      { claimed_amount: 10_000, certified_amount: null, retention_pct: 10, retention_cap_pct: 1 },
      { certified_amount: 10_000, retention_held: 1000 },
    ],
    [
      'a deposit larger than the claim',
      { claimed_amount: 1000, retention_pct: 5, deposit_recovery: 5000 },
      { deposit_recovered: 950, net_payable: 0, total_inc_gst: 0 },
    ],
  ])('%s', (_, input, result) => {
    expect(assessSubcontractorClaim(input)).toMatchObject(result)
  })

  it.each<[object, string]>([
    [{}, 'claimed_amount must be a finite number (got undefined)'],
    [{ claimed_amount: 'x', certified_amount: -1 }, 'claimed_amount must be a finite number (got x)'],
    [{ claimed_amount: 1, certified_amount: '-1.0' }, 'certified_amount must not be negative (got -1)'],
    [
      { claimed_amount: 1, retention_pct: 101, deposit_recovery: -1 },
      'retention_pct must be between 0 and 100 (got 101)',
    ],
    [{ claimed_amount: 1, retention_cap_pct: 'x' }, 'retention_cap_pct must be between 0 and 100 (got x)'],
    [{ claimed_amount: 1, deposit_recovery: -1 }, 'deposit_recovery must not be negative (got -1)'],
  ])('refuses %o', (input, message) => {
    expect(() => assessSubcontractorClaim(input as ClaimAssessmentInput)).toThrow(new RangeError(message))
  })
})

describe('the amount on a claim document', () => {
  const none = { claimed_amount: null, gst_amount: null, gst_basis: null, amount_basis: 'none', needs_check: true }
  const toDate = { claimed_to_date: 50_000, previously_claimed: 40_000 }

  it.each<[string, ClaimRead, object]>([
    [
      'as printed',
      { this_claim_ex_gst: '10000', ...toDate, gst_amount: 950 },
      { claimed_amount: 10_000, gst_amount: 950, gst_basis: 'invoice', amount_basis: 'this_claim', needs_check: false },
    ],
    [
      'to date less what came before',
      { this_claim_ex_gst: 0, ...toDate },
      { claimed_amount: 10_000, gst_amount: 1000, gst_basis: 'assumed_10', amount_basis: 'to_date_less_previous' },
    ],
    [
      'from the total due, retention added back',
      { claimed_to_date: 50_000, previously_claimed: 50_000, total_inc_gst: 10_450, retention_deducted: 500 },
      { claimed_amount: 10_000, gst_amount: 950, gst_basis: 'estimated', amount_basis: 'total_due', needs_check: true },
    ],
    ['nothing claimed since', { claimed_to_date: 50_000, previously_claimed: 50_000 }, none],
    ['no earlier claims known', { claimed_to_date: 50_000 }, none],
    ['GST that is no number', { this_claim_ex_gst: 10_000, gst_amount: 'ten' }, none],
    ['GST above the total', { total_inc_gst: 100, gst_amount: 101 }, none],
  ])('%s', (_, read, figures) => {
    expect(claimFiguresFromRead(read)).toMatchObject(figures)
  })
})

describe('whose claim it is', () => {
  const candidates = [
    { id: '1', company_id: 'a', company_abn: '51 824 753 556', company_name: 'Smith & Sons Pty Ltd' },
    { id: '2', company_id: 'a', company_abn: '51 824 753 556', company_name: 'Smith & Sons Pty Ltd' },
    { id: '3', company_id: 'b', company_abn: null, company_name: 'Level Plaster' },
    { id: '4', company_id: 'c', company_abn: '', company_name: 'LEVEL PLASTER PTY LTD' },
    { id: '5', company_id: 'd', company_name: 'Roofers' },
    { id: '6', company_id: null, company_abn: '1', company_name: 'Nobody' },
  ]

  it.each([
    ['the sender', { emailCompanyId: 'd', abn: '51824753556' }, ['d', '5', 'email_sender']],
    ['a company with two engagements', { emailCompanyId: 'x', abn: '51824753556' }, ['a', null, 'abn']],
    ['the name', { abn: '99', name: 'ROOFERS PTY LTD' }, ['d', '5', 'name']],
    ['two companies of one name', { name: 'Level Plaster' }, [null, null, null]],
    ['a candidate without a company', { abn: '1', name: 'Nobody' }, [null, null, null]],
    ['nothing known', {}, [null, null, null]],
  ])('%s', (_, sender, [subcontractor_id, engagement_id, matched_by]) => {
    expect(pickClaimEngagement(candidates, sender)).toEqual({ subcontractor_id, engagement_id, matched_by })
  })
})

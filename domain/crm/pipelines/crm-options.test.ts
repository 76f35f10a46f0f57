import { expect, test } from 'vitest'
import {
  countsInHitRate,
  countsInStats,
  enquiryLeadTitle,
  fromExGst,
  jobTypeLabel,
  jobTypesFor,
  LOST_REASON_OPTIONS,
  lostReasonLabel,
  reengageByDefault,
  toExGst,
} from '@/domain/crm/pipelines/crm-options'
import { LOST_REASONS } from '@/domain/crm/pipelines/lead-stages'

test.each([
  [{ job_type: 'kitchen', address: '4 Rose Street, , Milton, QLD 4064' }, 'Kitchen — 4 Rose Street, Milton'],
  [{ job_type: 'other', address: '4 Rose Street', company: 'Tallow' }, 'Tallow — 4 Rose Street'],
  [{ address: '4 Rose Street', name: 'Ada' }, '4 Rose Street'],
  [{ job_type: 'kitchen', company: ' ', name: 'Ada' }, 'Kitchen for Ada'],
  [{ job_type: 'kitchen' }, 'Kitchen'],
  [{ job_type: 'other', company: 'Tallow', name: 'Ada' }, 'Enquiry from Tallow'],
  [{ name: 'Ada' }, 'Enquiry from Ada'],
  [{ address: ' , ' }, 'New enquiry'],
])('%o is called "%s"', (enquiry, title) => {
  expect(enquiryLeadTitle(enquiry)).toBe(title)
})

test('the title of an enquiry is cut', () => {
  expect(enquiryLeadTitle({ job_type: 'deck', address: 'a'.repeat(99) })).toBe(`deck — ${'a'.repeat(80)}`)
  expect(enquiryLeadTitle({ name: 'a'.repeat(300) })).toHaveLength(200)
})

test('typed money becomes ex GST and back, to the cent', () => {
  expect([toExGst(110, 'inc'), toExGst(100, 'inc'), fromExGst(90.91, 'inc'), toExGst(100, 'ex')]).toEqual([
    100, 90.91, 100, 100,
  ])
  expect(toExGst(Number.NaN, 'inc')).toBeNaN()
})

test('what a lost reason means for the numbers', () => {
  const table = LOST_REASON_OPTIONS.map(({ value }) => {
    const lead = { stage: 'lost', lost_reason: value }
    return [value, countsInStats(lead), countsInHitRate(lead), reengageByDefault(value)]
  })
  expect(table.filter((row) => row.includes(false))).toEqual([
    ['builder_not_awarded', true, false, false],
    ['scope_too_large', true, true, false],
    ['declined', true, true, false],
    ['not_a_lead', false, false, false],
    ['duplicate', false, false, false],
  ])
  expect(LOST_REASON_OPTIONS.map(({ value }) => value).sort()).toEqual([...LOST_REASONS].sort())
  expect(countsInStats({ stage: 'won', lost_reason: 'duplicate' })).toBe(true)
  expect(reengageByDefault(null)).toBe(false)
})

test('a pipeline offers the job types of its groups, and always "other"', () => {
  expect(jobTypesFor({ job_type_groups: [] })).toHaveLength(30)
  expect(jobTypesFor({ job_type_groups: ['trades', 'fitout'] }).map(({ value }) => value)).toEqual([
    'new_fitout',
    'refit',
    'defit',
    'make_good',
    'multi_site_rollout',
    'joinery_only',
    'structural_steel',
    'framing',
    'joinery',
    'supply_only',
    'supply_install',
    'maintenance',
    'insurance_repair',
    'other',
  ])
})

test('a word without a label stands for itself', () => {
  expect([jobTypeLabel('kitchen'), jobTypeLabel('igloo'), jobTypeLabel(null)]).toEqual(['Kitchen', 'igloo', ''])
  expect([lostReasonLabel('finance'), lostReasonLabel('constructor')]).toEqual(['Finance fell through', 'constructor'])
})

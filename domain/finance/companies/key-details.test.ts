import { describe, expect, it } from 'vitest'
import type { KeyDetailTable } from '@/domain/finance/companies/key-detail-fields'
import { keyDetailNotificationText } from '@/domain/finance/companies/key-detail-recording'
import {
  adminOnlyFieldNames,
  checkKeyDetailWrite,
  identityKeyDetailSnapshot,
  keyDetailChanges,
  keyDetailChangesNeedTwoStep,
  keyDetailField,
  maskKeyDetailValue,
  orgKeyDetailSnapshot,
  practiceJobKeyDetailChanges,
  practiceJobRecordLabel,
} from '@/domain/finance/companies/key-details'

describe('what counts as a change', () => {
  const cases: [KeyDetailTable, string, unknown, unknown, string | undefined][] = [
    ['companies', 'bank_bsb', '062000', '062-000', undefined],
    ['companies', 'bank_bsb', '062000', '062-001', 'changed'],
    ['companies', 'bank_bsb', '  ', '062-001', 'set'],
    ['companies', 'bank_bsb', '062000', null, 'cleared'],
    ['companies', 'bank_bsb', '062000', undefined, undefined],
    ['companies', 'bank_account_name', 'Ace', 'ACE', 'changed'],
    ['companies', 'website', 'a', 'b', undefined],
    ['organisations', 'finance.payment_terms_days', '30', 30, undefined],
    ['organisations', 'finance.payment_terms_days', 12.5, ' 12.50 ', undefined],
    ['organisations', 'finance.payment_terms_days', 30, '30 days', 'changed'],
    ['organisations', 'finance.payment_terms_days', 0, null, 'cleared'],
    ['organisations', 'finance.gst', { a: 1, b: [2] }, { b: [2], a: 1, c: undefined }, undefined],
    ['organisations', 'finance.gst', { a: 1 }, {}, 'cleared'],
    ['organisations', 'agent_email_autosend', null, false, 'set'],
    ['crew_members', 'pin', 'hash', 'hash', 'changed'],
    ['crew_members', 'pin', '', null, undefined],
  ]
  it.each(cases)('%s %s from %j to %j: %s', (table, field, before, after, change) => {
    expect(keyDetailChanges(table, { [field]: before }, { [field]: after })[0]?.change).toBe(change)
  })

  it('keeps the order of the fields, and takes a new record as all set', () => {
    const changes = keyDetailChanges('companies', null, { abn: '1', bank_bsb: '062000', acn: undefined })
    expect(changes.map(({ field, before, change }) => [field, before, change])).toEqual([
      ['bank_bsb', null, 'set'],
      ['abn', null, 'set'],
    ])
    expect(keyDetailChanges('companies', { abn: '1' }, null)).toEqual([])
  })
})

describe('who may change what', () => {
  const write = (table: KeyDetailTable, before: object, after: object, isAdmin = false) =>
    checkKeyDetailWrite({ table, before: { ...before }, after: { ...after }, isAdmin })

  it('anybody fills a blank ABN, terms or pay rate; only admins change one, or a bank account that is blank', () => {
    expect(write('companies', { abn: '' }, { abn: '51824753556', payment_terms: '30 days' }).ok).toBe(true)
    expect(write('crew_members', {}, { pay_rate: 40, pin: 'hash' }).ok).toBe(true)
    expect(write('crew_members', { pay_rate: 40 }, { pay_rate: null }).ok).toBe(false)
    expect(write('companies', {}, { bank_account_name: 'Ace' }).ok).toBe(false)
    expect(write('companies', { bank_bsb: '1' }, { bank_bsb: '2' }, true)).toMatchObject({ ok: true, changes: [{}] })
    for (const field of adminOnlyFieldNames('organisations')) {
      expect(write('organisations', {}, { [field]: 'x1' })).toMatchObject({ ok: false, fields: [field] })
    }
  })

  it('says who can make the change', () => {
    const stored = { abn: '1', acn: '2' }
    expect(write('companies', stored, { bank_bsb: '1', bank_account_number: '2', abn: '3' })).toMatchObject({
      fields: ['bank_bsb', 'bank_account_number', 'abn'],
      message:
        'Only an organisation admin can change the BSB and account number, or the ABN once it is set. Ask an admin on your team to make the change.',
    })
    expect(write('companies', stored, { abn: '3', acn: null, payment_terms: '7 days' })).toMatchObject({
      message:
        'Only an organisation admin can change the ABN and ACN once they are set. Ask an admin on your team to make the change.',
    })
  })

  it('asks for a second step before the firm’s own accounts change', () => {
    const changes = (field: string) => keyDetailChanges('organisations', null, { [field]: '1' })
    expect(keyDetailChangesNeedTwoStep(changes('finance.bank.bsb'))).toBe(true)
    expect(keyDetailChangesNeedTwoStep(changes('identity.payment_details'))).toBe(true)
    expect(keyDetailChangesNeedTwoStep(changes('finance.gst'))).toBe(false)
    expect(keyDetailChangesNeedTwoStep(null)).toBe(false)
  })
})

it.each<[KeyDetailTable, string, unknown, string | null]>([
  ['companies', 'bank_account_number', '12 3456 7890', '•••890'],
  ['companies', 'bank_account_number', '123', '•••'],
  ['companies', 'bank_account_number', ' ', null],
  ['companies', 'bank_account_name', ' Ace ', 'Ace'],
  ['crew_members', 'pin', '4821', '(set)'],
  ['organisations', 'finance.gst', { b: 1, a: 2 }, '{"a":2,"b":1}'],
  ['organisations', 'quote.payment_details', 'x'.repeat(350), `${'x'.repeat(299)}…`],
  ['organisations', 'quote.payment_details', `${'x'.repeat(298)}😀 and more`, `${'x'.repeat(298)}…`],
])('%s %s %j is written down as %j', (table, field, value, masked) => {
  const entry = keyDetailField(table, field)
  expect(entry && maskKeyDetailValue(entry, value)).toBe(masked)
})

it('an organisation and a trading name are laid flat', () => {
  const settings = {
    finance: { bank: { bsb: '062000' }, gst: { basis: 'cash' } },
    quote: 'none',
    agent_email_autosend: false,
  }
  const flat = orgKeyDetailSnapshot({ name: 'Harbour', settings, country: 'AU' })
  expect(Object.keys(flat)).toHaveLength(25)
  expect(flat).toMatchObject({
    name: 'Harbour',
    abn: null,
    'finance.bank.bsb': '062000',
    'finance.gst': { basis: 'cash' },
    'quote.payment_details': null,
    agent_email_autosend: false,
  })
  expect(new Set(Object.values(orgKeyDetailSnapshot(null)))).toEqual(new Set([null]))
  expect(identityKeyDetailSnapshot({ settings: { quote: { payment_details: 'BSB 1' } } })).toEqual({
    'identity.payment_details': 'BSB 1',
  })
})

it('making a job a practice job is a change of the organisation', () => {
  expect(practiceJobKeyDetailChanges(null, true)).toMatchObject([{ before: 'off', after: 'on', change: 'changed' }])
  expect(practiceJobKeyDetailChanges(undefined, false)).toEqual([])
  expect(practiceJobRecordLabel({ name: ' Bay St ', project_number: '104' })).toBe('Bay St (job 104)')
  expect(practiceJobRecordLabel({ name: ' ' })).toBe('A job (job)')
})

describe('the notice', () => {
  const input = {
    organisationId: 'o',
    table: 'companies' as const,
    recordId: 'c',
    recordLabel: 'Ace Tiling',
    changes: keyDetailChanges('companies', { abn: '11' }, { abn: '51824753556', acn: '004085616' }),
    actor: { type: 'person', label: 'Max' },
    source: 'company page',
  }

  it('names what changed, for whom and by whom', () => {
    expect(keyDetailNotificationText(input)).toEqual({
      title: 'ABN and ACN changed for Ace Tiling',
      body: 'ABN: 11 → 51824753556; ACN: blank → 004085616. By Max (company page).',
      severity: 'info',
    })
    expect(keyDetailNotificationText({ ...input, recordLabel: ' ', actor: { type: 'portal' } })).toMatchObject({
      title: 'a record changed their ABN and ACN through a portal link',
      body: expect.stringContaining('. By whoever holds the portal link (company page).'),
    })
    const byAgent = keyDetailNotificationText({ ...input, actor: { type: 'agent' } })
    expect(byAgent.body).toContain('By a team member through the assistant (')
  })

  it('tells people to ring before they pay into a new account', () => {
    const changes = keyDetailChanges('companies', { bank_bsb: '062000' }, { bank_bsb: '082-123' })
    const bank = { ...input, changes, actor: { type: 'system' } }
    expect(keyDetailNotificationText(bank)).toEqual({
      title: 'Bank details changed for Ace Tiling',
      body: 'BSB: •••000 → •••123. By a sync (company page). Before the next payment, confirm it with the business on a phone number you already had — never one from the email or document that asked for the change.',
      severity: 'attention',
    })
    expect(keyDetailNotificationText(bank, { held: true }).body).toContain('Payments to them are held until someone')
  })

  it('stays within 600 characters', () => {
    const changes = keyDetailChanges('companies', null, {
      bank_account_name: 'x'.repeat(290),
      payment_terms: 'y'.repeat(290),
    })
    const { body } = keyDetailNotificationText({ ...input, changes })
    expect([body.length, body.at(-1)]).toEqual([600, '…'])
  })
})

import { expect, it } from 'vitest'
import {
  bankUnconfirmedReason,
  type PayeeCompany,
  payeeAbnStatus,
  payeeBankProblems,
  payeeDirectory,
} from '@/domain/finance/payments/payee-directory'

const company = (id: string, more: Partial<PayeeCompany> = {}): PayeeCompany => ({ id, name: 'Slab & Sons', ...more })

it('knows where the money and the remittance advice go', () => {
  const { byId } = payeeDirectory(
    [
      company('a', {
        name: ' Slab & Sons ',
        email: 'office@slab.au',
        abn: '51 824 753 556',
        bank_bsb: '062000',
        bank_confirm_pending_at: '2026-03-01T09:00:00Z',
        cis_status: 'gross',
      }),
      company('b', { email: ' b@slab.au ' }),
    ],
    [
      { id: 'x', company_id: 'a', name: 'Ann', email: 'ann@slab.au', is_primary: true },
      { id: 'y', company_id: null, name: 'Bob', email: 'bob@slab.au', is_primary: true },
    ],
  )
  expect(byId.get('a')).toEqual({
    id: 'a',
    name: 'Slab & Sons',
    email: 'ann@slab.au',
    bank: {
      bsb: '062000',
      account_number: null,
      account_name: null,
      confirm_pending_since: '2026-03-01T09:00:00Z',
    },
    abn: '51 824 753 556',
    abn_status: 'valid',
    cis_status: 'gross',
  })
  expect(byId.get('b')).toEqual({
    id: 'b',
    name: 'Slab & Sons',
    email: 'b@slab.au',
    bank: { bsb: null, account_number: null, account_name: null },
    abn: null,
    abn_status: 'missing',
  })
})

const old = '2020-01-01T00:00:00Z'
it.each<[string, PayeeCompany[]]>([
  [
    'bank details',
    [company('no', { roles: ['supplier'], created_at: old }), company('yes', { bank_account_name: 'S' })],
  ],
  ['the supplier', [company('no', { created_at: old }), company('yes', { name: 'SLAB & sons ', roles: ['supplier'] })]],
  [
    'the oldest',
    [company('no'), company('no2', { created_at: '2026-01-01T00:00:00Z' }), company('yes', { created_at: old })],
  ],
  ['the first', [company('yes'), company('no')]],
])('of companies with one name takes %s', (_, companies) => {
  const { byId, byName } = payeeDirectory([...companies, company('nameless', { name: ' ' })], null)
  expect([...byName.keys()]).toEqual(['slab & sons'])
  expect(byName.get('slab & sons')?.id).toBe('yes')
  expect(byId.size).toBe(companies.length + 1)
})

it('says what is wrong with bank details', () => {
  const bank = { bsb: '062000', account_number: '1', account_name: 'S', confirm_pending_since: '2026-03-01T09:00:00Z' }
  expect(payeeBankProblems(null, 'Slab')).toEqual(['no bank details on file'])
  expect(payeeBankProblems({ ...bank, bsb: '1' }, ' Slab ')).toEqual([
    'BSB must be six digits (NNN-NNN)',
    "new bank details for Slab (changed 2026-03-01) are waiting for someone to confirm them by phone — on the company's Bank details, or Money → Decide",
  ])
  expect(bankUnconfirmedReason(null)).toMatch(/^new bank details for payee are waiting/)
})

it('tells a wrong ABN from none', () => {
  expect(['51824753556', '51824753557', ' - ', null].map(payeeAbnStatus)).toEqual([
    'valid',
    'invalid',
    'missing',
    'missing',
  ])
})

import { createClient } from '@supabase/supabase-js'
import { expect, test, vi } from 'vitest'
import { type KeyDetailRecordingInput, recordKeyDetailChanges } from '@/domain/finance/companies/key-detail-recording'
import { keyDetailChanges } from '@/domain/finance/companies/key-details'
import type { Schema } from '@/domain/shared/tables'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

const recording = (input: Partial<KeyDetailRecordingInput>): KeyDetailRecordingInput => ({
  organisationId: firm.id,
  table: 'companies',
  recordId: firm.people.crew,
  changes: [],
  actor: { type: 'person', userId: firm.people.manager, label: 'Max' },
  source: 'company page',
  ...input,
})

async function stored() {
  const audit = await firm.admin.from('key_detail_changes').select('*').order('field')
  const events = await firm.admin.from('domain_events').select('*').eq('type', 'org.key_detail.changed')
  const notices = await firm.admin.from('user_notifications').select('*')
  return { audit: audit.data ?? [], events: events.data ?? [], notices: notices.data ?? [] }
}

test('a new bank account is written down three ways, and nowhere in the clear', async () => {
  const company = await firm.add('companies', { name: 'Ace', bank_confirm_pending_at: '2026-03-01T00:00:00Z' })
  const account = { bank_bsb: '062-000', bank_account_number: '987654321', bank_account_name: 'Ace Holdings' }
  const changes = keyDetailChanges('companies', company, account)
  const input = recording({ recordId: company.id, recordLabel: 'Ace', changes, link: 'https://elsewhere.test' })
  expect(await recordKeyDetailChanges(firm.as('manager').db, input)).toEqual({ recorded: 3, notified: 1 })

  const { audit, events, notices } = await stored()
  expect(audit.map(({ field, new_value_masked }) => [field, new_value_masked])).toEqual([
    ['bank_account_name', 'Ace Holdings'],
    ['bank_account_number', '•••321'],
    ['bank_bsb', '•••000'],
  ])
  const batch = audit[0]?.batch_id
  expect(events).toMatchObject([
    {
      subject_type: 'company',
      subject_id: company.id,
      idempotency_key: `key_detail_changed:${batch}`,
      payload: {
        field: 'bank_bsb, bank_account_number, bank_account_name',
        field_labels: 'BSB, account number and account name',
        before: null,
        after: null,
        bank_details_changed: true,
        company_id: company.id,
        link: null,
      },
    },
  ])
  expect(notices).toMatchObject([
    { user_id: firm.people.owner, severity: 'attention', link: null, dedupe_key: `key-detail:${batch}` },
  ])
  expect(notices[0]?.body).toContain('Payments to them are held')
  expect(JSON.stringify(events)).not.toContain('Ace Holdings')
  expect(JSON.stringify([audit, events, notices])).not.toMatch(/987654321|062-?000/)
})

test('a PIN is never readable, and a pay rate tells nobody', async () => {
  const changes = keyDetailChanges('crew_members', { pin: '4821' }, { pin: '4821' })
  const input = recording({ table: 'crew_members', changes, link: '/crew' })
  expect(await recordKeyDetailChanges(firm.as('owner').db, input)).toEqual({ recorded: 1, notified: 0 })
  const { audit, events } = await stored()
  expect(audit).toMatchObject([{ change: 'changed', old_value_masked: '(set)', new_value_masked: '(set)' }])
  expect(events).toMatchObject([{ payload: { before: '(set)', after: '(set)', link: '/crew' } }])
  expect(JSON.stringify([audit, events])).not.toContain('4821')
})

test('who is told', async () => {
  const { db } = firm.as('owner')
  const terms = keyDetailChanges('companies', null, { payment_terms: '7 days' })
  const bank = keyDetailChanges('companies', null, { bank_bsb: '062000' })
  const notified = async (input: Partial<KeyDetailRecordingInput>) =>
    (await recordKeyDetailChanges(db, recording(input))).notified
  expect(await notified({ changes: terms })).toBe(0)
  expect(await notified({ changes: terms, actor: { type: 'portal' } })).toBe(1)
  expect(await notified({ changes: bank, notify: false })).toBe(0)
  await firm.admin.from('profiles').update({ role: 'team' }).eq('id', firm.people.owner)
  expect(await notified({ changes: bank })).toBe(0)
  expect((await stored()).audit).toHaveLength(4)
  expect(await recordKeyDetailChanges(db, recording({}))).toEqual({ recorded: 0, notified: 0 })
})

test('failures come back, and only the first is logged', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const changes = keyDetailChanges('companies', null, { bank_bsb: '062000' })
  const failing = (status: number, body: object) =>
    createClient<Schema>('http://local.test', 'key', {
      global: { fetch: async () => Response.json(body, { status }) },
      realtime: { transport: class {} as never },
    })
  const missing = failing(404, { code: 'PGRST205', message: 'Could not find the table' })
  const broken = failing(400, { code: 'XX000', message: 'disk full' })
  const first = await recordKeyDetailChanges(missing, recording({ changes }))
  expect(first).toMatchObject({ recorded: 0, notified: 0, unavailable: true })
  expect(warn.mock.calls).toEqual([['[key-details] audit write skipped: Could not find the table']])
  expect(await recordKeyDetailChanges(broken, recording({ changes }))).toEqual({
    recorded: 0,
    notified: 0,
    error: 'disk full',
  })
  expect(warn.mock.calls.slice(1)).toEqual([['[key-details] org.key_detail.changed not stored: disk full']])
  warn.mockRestore()
})

import { createClient } from '@supabase/supabase-js'
import { describe, expect, test } from 'vitest'
import { type CompanyInput, findCompanyMatch, findOrCreateCompany } from '@/domain/finance/companies/companies'
import { ensureRole, setPrimaryContactEmail } from '@/domain/finance/companies/company-contacts'
import type { Schema } from '@/domain/shared/tables'
import { clientOnBadLine } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db } = firm.as('manager')
const ABN = '51 824 753 556'
const OTHER_ABN = '53 004 085 616'

const match = async (name: string | null, abn?: string, exclude_id?: string) => {
  const found = await findCompanyMatch(db, { organisation_id: firm.id, name, abn, exclude_id })
  return found && [found.company.id, found.rule]
}
const resolve = (input: Partial<CompanyInput>) =>
  findOrCreateCompany(db, { organisation_id: firm.id, name: 'Ace Tiling', ...input })

describe('finding a company', () => {
  test('by ABN first, the oldest of several', async () => {
    const newer = await firm.add('companies', { name: 'Ace', abn: '51824753556', created_at: '2026-02-01T00:00:00Z' })
    const older = await firm.add('companies', {
      name: 'Bob',
      abn: '51-824-753-556',
      created_at: '2026-01-01T00:00:00Z',
    })
    await firm.add('companies', { name: 'Ace', abn: ABN, organisation_id: firm.other.id, created_at: '2020-01-01' })
    expect(await match('Ace', ABN)).toEqual([older.id, 'abn'])
    expect(await match('Ace', ABN, older.id)).toEqual([newer.id, 'abn'])
    expect(await match('Ace')).toEqual([newer.id, 'name'])
    expect(await match(null)).toBeNull()
  })

  test('by name, unless the ABNs say that it is another business', async () => {
    const company = await firm.add('companies', { name: "O'Brien & Söhne (QLD) Pty. Ltd.", abn: OTHER_ABN })
    expect(await match('o brien and SÖHNE qld')).toEqual([company.id, 'name'])
    expect(await match("O'Brien & Söhne (QLD)", ABN)).toBeNull()
    expect(await match('%')).toBeNull()
    expect(await match('Söhne')).toBeNull()
  })

  test('also through a client that knows only plain filters', async () => {
    const rows = ['2026-02-01', '2026-01-01'].map((created_at) => ({
      id: created_at,
      name: 'Ace',
      abn: ABN,
      created_at,
    }))
    const query = { select: () => query, eq: () => query, ilike: () => query, limit: async () => ({ data: rows }) }
    const plain = { from: () => query } as unknown as typeof db
    const found = await findCompanyMatch(plain, { organisation_id: firm.id, abn: ABN })
    expect(found).toEqual({ company: rows[1], rule: 'abn' })
  })
})

describe('finding or creating', () => {
  test('a new company comes with its contact, and a second call changes nothing', async () => {
    const input = {
      abn: ABN,
      phone: ' ',
      kind: 'individual',
      roles: ['supplier', 'supplier'],
      fill: { status: 'pending', tags: [], notes: ' keen ' },
      contact: { email: 'jo@ace.test' },
    }
    const first = await resolve(input)
    expect(first).toMatchObject({
      created: true,
      rule: 'new',
      roles_added: ['supplier'],
      fill_skipped: [],
      company: { status: 'pending', notes: 'keen', phone: null, kind: 'individual', tags: null, roles: ['supplier'] },
      contact: { name: 'jo@ace.test', is_primary: true },
      contact_created: true,
      key_detail_changes: [{ field: 'abn', change: 'set' }],
    })
    const again = await resolve({ ...input, name: 'ACE TILING PTY LTD', contact: { email: 'JO@ace.test', name: 'Jo' } })
    expect(again).toEqual({
      ...first,
      created: false,
      rule: 'abn',
      roles_added: [],
      contact_created: false,
      key_detail_changes: [],
    })
  })

  test('a known company is added to, never overwritten', async () => {
    await firm.add('companies', {
      name: 'Ace Tiling',
      email: 'old@ace.test',
      roles: ['client'],
      payment_terms: '7 days',
    })
    const input: Partial<CompanyInput> = {
      abn: ABN,
      email: 'new@ace.test',
      trade: 'Tiler',
      roles: ['client', 'supplier'],
      fill: { payment_terms: '30 days', website: 'ace.test' },
    }
    const result = await resolve(input)
    expect(result).toMatchObject({
      rule: 'name',
      roles_added: ['supplier'],
      fill_skipped: ['email', 'payment_terms'],
      company: { abn: ABN, email: 'old@ace.test', trade: 'Tiler', roles: ['client', 'supplier'], website: 'ace.test' },
      key_detail_changes: [{ field: 'abn', change: 'set' }],
    })
    for (const name of ['Ace Stone', 'ACE STONE Pty Ltd']) {
      expect((await resolve({ name, abn: ABN })).company).toMatchObject({
        name: 'Ace Tiling',
        also_known_as: ['Ace Stone'],
      })
    }
  })

  test('what two people add to one company at the same moment is all kept', async () => {
    const { id } = await firm.add('companies', { name: 'Ace "Tiling" {QLD}', also_known_as: ['Ace, "the" tilers'] })
    const known = { organisation_id: firm.id, company_id: id }
    const added = await Promise.all([
      ensureRole(db, { ...known, role: 'subcontractor' }),
      ensureRole(db, { ...known, role: 'supplier' }),
      resolve({ name: 'Ace Tiling QLD', roles: ['consultant'], email: 'one@ace.test' }),
      resolve({ name: 'ACE "tiling" (QLD) Pty Ltd', roles: ['supplier'], email: 'two@ace.test' }),
    ])
    const { data: company } = await db.from('companies').select('roles, email').eq('id', id).single()
    expect(company?.roles?.sort()).toEqual(['consultant', 'subcontractor', 'supplier'])
    const kept = added.filter((result) => 'company' in result && !result.fill_skipped.includes('email'))
    expect(kept).toMatchObject([{ company: { email: company?.email } }])
  })

  test.each([
    ['with an address', { name: 'Jo', email: 'jo@ace.test' }, { name: 'Jo Hart', email: 'JO@ace.test' }],
    ['with a name only', { name: 'Jo' }, { name: 'JO' }],
  ])('a person whom several add at the same moment is there once: %s', async (_, one, other) => {
    const { company } = await resolve({ contact: { name: 'Al', email: 'al@ace.test' } })
    // The ids of companies that orders have added differ only in how they begin.
    const elsewhere = await resolve({ id: `00000000${company.id.slice(8)}`, name: 'Bolt', contact: one })
    const added = await Promise.all([one, other, one, other].map((contact) => resolve({ contact })))
    expect(added.filter(({ contact_created }) => contact_created)).toHaveLength(1)
    const people = () => firm.admin.from('contacts').select('id, name').eq('company_id', company.id).neq('name', 'Al')
    const [jo] = (await people()).data ?? []
    expect(added.map(({ contact }) => contact?.id)).toEqual(added.map(() => jo?.id))

    // Jo works elsewhere now, and another Jo comes.
    await firm.admin
      .from('contacts')
      .update({ company_id: elsewhere.company.id })
      .eq('id', jo?.id ?? '')
    expect(await resolve({ contact: one })).toMatchObject({ contact_created: true })
    expect((await people()).data).toHaveLength(1)
  })

  test.each([true, false])(
    'one lost answer is no reason to go without the company (the write arrives: %s)',
    async (arrives) => {
      const offer = { organisation_id: firm.id, name: 'Bolt', contact: { email: 'jo@bolt.test' } }
      const onBadLine = (cut: number) => clientOnBadLine(firm, 'manager', { cut, arrives, writes: 0 })
      const added = await findOrCreateCompany(onBadLine(1), { ...offer, roles: ['client'] })
      expect(added).toMatchObject({ created: true, contact: { email: 'jo@bolt.test' } })
      expect(await findOrCreateCompany(onBadLine(1), { ...offer, abn: ABN, roles: ['supplier'] })).toMatchObject({
        roles_added: ['supplier'],
        company: { id: added.company.id, abn: ABN },
        key_detail_changes: [{ field: 'abn' }],
      })
      const other = await findOrCreateCompany(onBadLine(2), { ...offer, name: 'Nut' })
      expect(other.contact).toMatchObject({ is_primary: true })
      const { data } = await firm.admin.from('companies').select('name, roles, contacts(email)').order('name')
      const contacts = [{ email: 'jo@bolt.test' }]
      expect(data).toEqual([
        { name: 'Bolt', roles: ['client', 'supplier'], contacts },
        { name: 'Nut', roles: [], contacts },
      ])
    },
  )

  test('only an admin writes bank details', async () => {
    const fill = { bank_bsb: '062000', bank_account_number: '12345678' }
    const created = await resolve({ fill })
    expect(created).toMatchObject({
      fill_skipped: Object.keys(fill),
      company: { bank_bsb: null },
      key_detail_changes: [],
    })
    expect(await resolve({ fill })).toMatchObject({ fill_skipped: Object.keys(fill), company: { bank_bsb: null } })
    const written = await resolve({ fill, may_write_bank_details: true })
    expect(written).toMatchObject({ fill_skipped: [], company: fill, key_detail_changes: [{}, {}] })
    expect(await resolve({ fill: { ...fill, bank_bsb: '082000' } })).toMatchObject({ fill_skipped: ['bank_bsb'] })
    const fresh = await resolve({ name: 'Bob', fill, may_write_bank_details: true })
    expect(fresh).toMatchObject({ created: true, company: fill, key_detail_changes: [{}, {}] })
  })

  test('a Xero contact belongs to one company', async () => {
    await firm.add('companies', { name: 'Holder', xero_contact_id: 'x-1' })
    const fill = { xero_contact_id: 'x-1' }
    for (const created of [true, false]) {
      expect(await resolve({ fill })).toMatchObject({
        created,
        fill_skipped: ['xero_contact_id'],
        company: { xero_contact_id: null },
      })
    }
    expect(await resolve({ name: 'Holder', fill })).toMatchObject({ fill_skipped: [] })
  })

  test('a name alone finds only a contact without an address', async () => {
    const { company } = await resolve({ contact: { name: 'Jo', email: 'jo@ace.test' } })
    const byName = await resolve({ contact: { name: 'Jo' } })
    expect(byName).toMatchObject({ contact_created: true, contact: { email: null, is_primary: false } })
    expect(await resolve({ contact: { name: ' jo ' } })).toMatchObject({ contact: { id: byName.contact?.id } })
    expect(await resolve({ contact: { phone: '1' } })).toMatchObject({ contact: null, company: { id: company.id } })
  })

  test.each([
    ['companies', { code: 'PGRST204', message: "Could not find the 'kind' column" }, { company: { kind: null } }],
    ['contacts', { code: '23505', message: 'taken' }, { contact: { is_primary: false } }],
    ['contacts', { message: 'duplicate key value' }, { contact: { is_primary: false } }],
  ])('an older database, or a colleague who was faster: %s, %j', async (table, error, outcome) => {
    let refusals = 1
    const refusing = createClient<Schema>('http://local.test', firm.publicKey, {
      accessToken: async () => firm.token('manager'),
      global: {
        fetch: async (address, init) => {
          const isRefused = init?.method === 'POST' && String(address).includes(`/${table}`) && refusals-- > 0
          return isRefused ? Response.json(error, { status: 400 }) : firm.fetch(String(address), init)
        },
      },
      realtime: { transport: class {} as never },
    })
    const input = { organisation_id: firm.id, name: 'Jo', kind: 'individual', contact: { name: 'Jo' } }
    expect(await findOrCreateCompany(refusing, input)).toMatchObject({
      created: true,
      contact_created: true,
      ...outcome,
    })
  })

  test.each<[Partial<CompanyInput>, string]>([
    [{ organisation_id: ' ' }, 'organisation_id is required.'],
    [{ name: ' ' }, 'A company name is required.'],
    [{ roles: ['boss'] }, 'Unknown company role: boss'],
    [{ fill: { id: '1' } as CompanyInput['fill'] }, 'Cannot set id through findOrCreateCompany.'],
  ])('%j is refused', async (input, message) => {
    await expect(resolve(input)).rejects.toThrow(message)
  })
})

test('a client that knows only plain filters adds to a company too', async () => {
  await firm.add('companies', { name: 'Ace', roles: ['client'] })
  const from = (table: 'companies') => {
    const query = firm.admin.from(table)
    const update = query.update.bind(query)
    const plainUpdate = (values: object) => Object.assign(update(values), { is: undefined, filter: undefined })
    return Object.assign(query, { update: plainUpdate })
  }
  const input = { organisation_id: firm.id, name: 'Ace', abn: ABN, roles: ['supplier'] }
  const company = { abn: ABN, roles: ['client', 'supplier'] }
  expect(await findOrCreateCompany({ from } as unknown as typeof db, input)).toMatchObject({ created: false, company })
})

test('a role is added once, and only in one’s own firm', async () => {
  const { id } = await firm.add('companies', { name: 'Ace', roles: null })
  const theirs = await firm.add('companies', { name: 'Theirs', organisation_id: firm.other.id })
  const add = (company_id: string, role: string) =>
    ensureRole(firm.admin, { organisation_id: firm.id, company_id, role })
  expect(await add(id, 'client')).toEqual({ added: true, roles: ['client'] })
  expect(await add(id, 'client')).toEqual({ added: false, roles: ['client'] })
  await expect(add(id, 'boss')).rejects.toThrow('Unknown company role: boss')
  await expect(add(theirs.id, 'client')).rejects.toThrow('Company not found in your organisation.')
})

test('the primary contact gets the address', async () => {
  const { id: company_id } = await firm.add('companies', { name: 'Ace' })
  const old = await firm.add('contacts', { company_id, name: 'Al', email: 'al@ace.test' })
  const set = (email: string, name?: string) =>
    setPrimaryContactEmail(db, { organisation_id: firm.id, company_id, email, name })
  for (const email of ['', 'al', 'a@b', 'a@b@c.d', 'a b@c.d']) await expect(set(email)).rejects.toThrow('A valid email')
  expect(await set('AL@ace.test')).toMatchObject({
    created: false,
    contact: { id: old.id, is_primary: true, name: 'Al' },
  })
  expect(await set(' Jo@ace.test ', 'Jo')).toMatchObject({ contact: { id: old.id, email: 'Jo@ace.test', name: 'Jo' } })
  await firm.admin.from('contacts').update({ is_primary: false }).eq('id', old.id)
  expect(await set('new@ace.test')).toMatchObject({
    created: true,
    contact: { name: 'new@ace.test', is_primary: true },
  })
})

import { expect, test } from 'vitest'
import { emailKey, findPersonMatch, isUsableAddress, phoneKey, primaryRecipient } from '@/domain/shared/recipients'

test.each([
  [' Jo@Example.COM ', 'jo@example.com'],
  ['jo@example', null],
  ['jo smith@example.com', null],
  ['jo@site@example.com', null],
  ['@example.com', null],
  ['jo@.com', null],
  [null, null],
])('the e-mail key of %s is %s', (email, key) => {
  expect(emailKey(email)).toBe(key)
})

test('a text of any length is told from an address at once', () => {
  const long = `jo@${'.'.repeat(200_000)} x`
  expect([emailKey(long), isUsableAddress(long)]).toEqual([null, false])
})

test.each([
  ['+61 412 345 678', '412345678'],
  ['0412 345 678', '412345678'],
  ['(07) 3345', null],
  ['3345 6789', '33456789'],
])('the phone key of %s is %s', (phone, key) => {
  expect(phoneKey(phone)).toBe(key)
})

test('an e-mail address finds a person before a phone number does', () => {
  const older = { id: 'older', email: null, phone: '0412 345 678', created_at: '2024-01-01T00:00:00Z' }
  const newer = { id: 'newer', email: 'JO@example.com', phone: null, created_at: '2025-01-01T00:00:00Z' }
  const undated = { id: 'undated', email: 'jo@example.com', phone: '0412 345 678', created_at: null }
  const people = [undated, newer, older]
  const match = (email: string | null, phone: string | null) => {
    const found = findPersonMatch(people, { email, phone })
    return found && [found.person.id, found.rule]
  }
  expect(match('jo@example.com', '+61412345678')).toEqual(['newer', 'email'])
  expect(match('sam@example.com', '+61412345678')).toEqual(['older', 'phone'])
  expect(match('no address', '1234')).toBeNull()
  expect(findPersonMatch([undated], { email: 'jo@example.com', phone: null })?.person).toBe(undated)
})

test('a company is written to at its primary contact, else at its own address', () => {
  const company = { id: 'c1', name: ' Acme ', email: 'office@acme.example' }
  const jo = { id: 'jo', company_id: 'c1', name: ' ', email: ' jo@acme.example ', is_primary: true }
  const own = { email: 'office@acme.example', name: 'Acme', contact_id: null }
  expect(primaryRecipient(company, [{ ...jo, id: 'sam', is_primary: false }, jo])).toEqual({
    email: 'jo@acme.example',
    name: null,
    contact_id: 'jo',
  })
  expect(primaryRecipient(company, [{ ...jo, email: ' ' }])).toEqual(own)
  expect(primaryRecipient(company, [{ ...jo, company_id: 'c2' }])).toEqual(own)
  expect(primaryRecipient({ id: 'c1', name: null, email: ' ' }, [])).toEqual({
    email: null,
    name: null,
    contact_id: null,
  })
})

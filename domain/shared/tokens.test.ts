import { expect, test } from 'vitest'
import { newId, newToken } from '@/domain/shared/tokens'

test('ids are random UUIDs', () => {
  expect(newId()).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
  expect(newId()).not.toBe(newId())
})

test.each([1, 2, 24, 32])('a token of %i bytes is those bytes in base64url', (length) => {
  const token = newToken(length)
  expect(Buffer.from(token, 'base64url').toString('base64url')).toBe(token)
  expect(Buffer.from(token, 'base64url')).toHaveLength(length)
})

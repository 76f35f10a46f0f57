import { expect, test } from 'vitest'
import { codeAt, fromBase32, stepOfCode, toBase32 } from '@/backend/auth/totp'

const secret = toBase32(new TextEncoder().encode('12345678901234567890'))
const at = (seconds: number) => new Date(seconds * 1000)

test.each([
  [59, '287082'],
  [1111111109, '081804'],
  [1234567890, '005924'],
  [20000000000, '353130'],
])('the published code at second %i is %s', (seconds, code) => {
  expect(codeAt(secret, at(seconds))).toBe(code)
})

test('a secret survives its written form', () => {
  expect(secret).toBe('GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ')
  expect(new TextDecoder().decode(fromBase32(secret))).toBe('12345678901234567890')
})

test('a code counts one step early and late, not two', () => {
  const code = codeAt(secret, at(1_000_000_000))
  const taken = [-60, -30, 0, 30, 60].map((shift) => stepOfCode(secret, code, at(1_000_000_000 + shift)) !== null)
  expect(taken).toEqual([false, true, true, true, false])
  expect(stepOfCode(secret, '12345', at(0))).toBeNull()
})

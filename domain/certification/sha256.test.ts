import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { sha256Hex } from '@/domain/certification/sha256'

test('texts of every length around a block, and of every kind of character', () => {
  const lengths = [0, 1, 54, 55, 56, 63, 64, 65, 119, 120, 1000]
  for (const text of [...lengths.map((length) => 'a'.repeat(length)), 'é — 梁 🪜', 'half a \ud83e character']) {
    expect(sha256Hex(text), text).toBe(createHash('sha256').update(text, 'utf8').digest('hex'))
  }
})

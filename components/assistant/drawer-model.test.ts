import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatThread } from '@/client/chat-api'
import { elapsed, group, timeLabel } from '@/components/assistant/drawer-model'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T10:00:00+10:00') }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['2026-03-10T00:00:00+10:00', 'Today', '00:00'],
  ['2026-03-09T23:59:59.999+10:00', 'Yesterday', 'Yesterday'],
  ['2026-03-08T12:00:00+10:00', 'This week', 'Sun'],
  ['2026-03-03T12:00:00+10:00', 'This week', '3 Mar'],
  ['2025-12-24T12:00:00+10:00', 'Older', '24 Dec 25'],
  ['no day', 'Older', ''],
])('%s stands in "%s" with "%s"', (updated_at, section, label) => {
  const thread = { updated_at } as ChatThread
  expect(group([thread])).toEqual([{ title: section, data: [thread] }])
  expect(timeLabel(thread)).toBe(label)
  expect(timeLabel({ updated_at: null, created_at: updated_at })).toBe(label)
})

test.each([
  [59_999, '59s'],
  [60_000, '1m 00s'],
  [65_000, '1m 05s'],
  [-5, '0s'],
])('after %d ms: %s', (since, text) => expect(elapsed(1000, 1000 + since)).toBe(text))

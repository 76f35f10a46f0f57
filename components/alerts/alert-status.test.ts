import { expect, test } from 'vitest'
import { deviceLine, deviceTitle, hourMoved, quietHoursLine, testOutcome } from '@/components/alerts/alert-status'

const device = { id: 'a', kind: 'expo', label: null, last_error: null, last_sent_at: null }

test.each([
  [{ sent: 1, muted: 1 }, { notice: 'Test sent to 1 device.' }],
  [{ sent: 2, failed: 1 }, { notice: 'Test sent to 2 devices.' }],
  [{ muted: 2, failed: 1 }, { notice: 'Nothing sent: all alerts are muted.' }],
  [{ failed: 1, unavailable: ['No phones.', 'No browsers.'] }, { error: 'No phones. No browsers.' }],
  [{ failed: 1 }, { error: 'The test could not be delivered.' }],
  [{}, { notice: 'Nothing sent: no phone or browser has alerts turned on yet.' }],
])('a test alert that came to %j', (answer, outcome) => {
  expect(testOutcome({ sent: 0, muted: 0, failed: 0, unavailable: [], ...answer })).toEqual(outcome)
})

test('quiet hours and devices in words', () => {
  expect(quietHoursLine({ from: 21, until: 6 }, 'America/New_York')).toBe('9pm until 6am, America/New York time')
  expect(quietHoursLine(null)).toBe('Off — alerts come at any hour')
  expect([hourMoved(0, -1), hourMoved(23, 1), hourMoved(5, 1)]).toEqual([23, 0, 6])
  expect(deviceTitle(device, 'a')).toBe('A phone (this phone)')
  expect(deviceTitle({ ...device, kind: 'web' }, null)).toBe('A browser')
  expect(deviceLine({ ...device, last_error: 'Gone.', last_sent_at: '2026-03-10T00:05:00Z' })).toBe(
    'Last alert failed: Gone.',
  )
  expect(deviceLine({ ...device, last_sent_at: '2026-03-10T00:05:00Z' })).toMatch(/^Last alert 10 Mar.* 10:05.am$/)
  expect(deviceLine(device)).toBe('No alerts yet')
})

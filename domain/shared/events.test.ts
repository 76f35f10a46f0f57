import { expect, test, vi } from 'vitest'
import { raiseEvent } from '@/domain/shared/events'

test('an event that cannot be raised is logged and stops nothing', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const event = { type: 'order.sent', orgId: 'org', payload: {} }
  await raiseEvent({}, event)
  expect(log).not.toHaveBeenCalled()
  await raiseEvent({ emit: () => Promise.reject(new Error('offline')) }, event)
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
})

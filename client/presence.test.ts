import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as appState from '@/client/platform/app-state'
import { followPresence } from '@/client/presence'

const sent: unknown[] = []

beforeEach(() => {
  vi.useFakeTimers()
  sent.length = 0
  vi.stubGlobal('fetch', async (_: string, init: RequestInit) => {
    sent.push(JSON.parse(String(init.body)).attending)
    throw new TypeError('No network')
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('beacons go out while the app is in front, one when it leaves, and none at sign-out', async () => {
  let change: (inFront: boolean) => void = () => undefined
  vi.spyOn(appState, 'onFrontChange').mockImplementation((listener) => {
    change = listener
    return () => undefined
  })
  const after = async (milliseconds: number) => {
    await vi.advanceTimersByTimeAsync(milliseconds)
    return sent.splice(0)
  }
  const leave = followPresence()
  expect(await after(90_000)).toEqual([true, true, true])
  change(false)
  expect(await after(90_000)).toEqual([false])
  change(true)
  expect(await after(45_000)).toEqual([true, true])
  leave()
  expect(await after(90_000)).toEqual([])
})

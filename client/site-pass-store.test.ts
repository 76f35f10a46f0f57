import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { secureStore } from '@/client/platform/secure-store'
import { loadSiteGuest, loadSitePass, saveSitePass, signOutOfLabels } from './site-pass-store'

const kept = new Map<string, string>()
const NOW = new Date('2026-03-10T10:00:00+10:00')

beforeEach(() => {
  kept.clear()
  vi.spyOn(secureStore, 'getItem').mockImplementation(async (key) => kept.get(key) ?? null)
  vi.spyOn(secureStore, 'setItem').mockImplementation(async (key, value) => void kept.set(key, value))
  vi.spyOn(secureStore, 'removeItem').mockImplementation(async (key) => void kept.delete(key))
})
afterEach(() => {
  vi.restoreAllMocks()
})

test.each<[what: string, stored: string, isHeld: boolean, isLeft: boolean]>([
  ['a pass for today', '{"pass":"p","expires_at":"2026-03-10T18:00:00+10:00"}', true, true],
  ['one whose time is over', '{"pass":"p","expires_at":"2026-03-10T10:00:00+10:00"}', false, false],
  ['one that names no readable time', '{"pass":"p","expires_at":"tonight"}', true, true],
  ['a record without a pass', '{"expires_at":"2026-03-10T18:00:00+10:00"}', false, false],
  ['what is no record', '{"pass', false, true],
])('%s', async (_, stored, isHeld, isLeft) => {
  kept.set('tarnel.site.v1', stored)
  expect((await loadSitePass(NOW)) !== null).toBe(isHeld)
  expect(kept.has('tarnel.site.v1')).toBe(isLeft)
})

test('a visitor has a name; signing out forgets them and the pass; a store that fails is an empty one', async () => {
  kept.set('tarnel.siteGuest.v1', '{"name":"Jo"}')
  expect(await loadSiteGuest()).toEqual({ name: 'Jo', contact: null })
  await saveSitePass({ pass: 'p', expires_at: '' })
  await signOutOfLabels()
  expect(kept.size).toBe(0)
  kept.set('tarnel.siteGuest.v1', '{"name":""}')
  expect(await loadSiteGuest()).toBeNull()
  vi.spyOn(secureStore, 'getItem').mockRejectedValue(new Error('locked'))
  expect(await loadSitePass(NOW)).toBeNull()
})

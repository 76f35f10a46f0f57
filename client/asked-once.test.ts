import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { AI_CONSENT_VERSION, ensureAiConsent, registerAiConsentHost } from '@/client/ai-consent'
import { readOwnProfile } from '@/client/own-profile'
import { keyValueStore } from '@/client/platform/key-value-store'
import { supabase } from '@/client/requests/supabase'
import { forgetVocabulary, vocabulary, warmVocabulary } from '@/client/speech/vocabulary'

let user: string | null = null
beforeEach(() => {
  vi.spyOn(supabase.auth, 'getSession').mockImplementation(
    async () => ({ data: { session: user && { access_token: 'token', user: { id: user } } }, error: null }) as never,
  )
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('consent to the AI', () => {
  const stored = (id: string) => keyValueStore.getItem(`tarnel.aiConsent.${id}`)

  test('is asked for once, by one question for all who wait, and again only after a no', async () => {
    user = 'kim'
    expect(await ensureAiConsent()).toBe(false)
    const answers = [false, true]
    const host = vi.fn(async () => answers.shift() ?? false)
    const leave = registerAiConsentHost(host)
    expect(await Promise.all([ensureAiConsent(), ensureAiConsent()])).toEqual([false, false])
    expect(host).toHaveBeenCalledTimes(1)
    expect(await stored('kim')).toBeNull()
    expect(await ensureAiConsent()).toBe(true)
    expect(await ensureAiConsent()).toBe(true)
    expect(host).toHaveBeenCalledTimes(2)
    expect(await stored('kim')).toBe(AI_CONSENT_VERSION)
    leave()
  })

  test('given to an earlier version no longer counts; given on this phone before, it does', async () => {
    await keyValueStore.setItem('tarnel.aiConsent.lee', '2025-01-01')
    await keyValueStore.setItem('tarnel.aiConsent.ada', AI_CONSENT_VERSION)
    user = 'lee'
    expect(await ensureAiConsent()).toBe(false)
    user = 'ada'
    expect(await ensureAiConsent()).toBe(true)
  })

  test('a yes after the session ended is a yes, and kept for nobody; a broken question is a no', async () => {
    user = 'mo'
    registerAiConsentHost(async () => {
      user = null
      return true
    })
    expect(await ensureAiConsent()).toBe(true)
    expect(await stored('mo')).toBeNull()
    user = 'mo'
    const leave = registerAiConsentHost(() => Promise.reject(new Error('gone')))
    expect(await ensureAiConsent()).toBe(false)
    leave()
  })
})

test("a person's own row is read once for all who ask at the start, and anew when that answer doesn't come", async () => {
  vi.useFakeTimers()
  const answers = [new Promise<Response>(() => undefined), Promise.resolve(Response.json([{ full_name: 'Kim Oak' }]))]
  const fetched = vi.fn(() => answers.shift())
  vi.stubGlobal('fetch', fetched)
  readOwnProfile('kim')
  readOwnProfile('kim')
  await vi.advanceTimersByTimeAsync(5_000)
  expect(fetched).toHaveBeenCalledTimes(1)
  expect((await readOwnProfile('kim')).data?.full_name).toBe('Kim Oak')
})

describe('the words to expect', () => {
  const answer = (name: string) => {
    const fetched = vi.fn(async (address: string) => {
      if (String(address).includes('/contacts')) return Response.json({ message: 'no' }, { status: 400 })
      const names = [name, 'Deleted user', null, 7]
      return Response.json(String(address).includes('/profiles') ? names.map((full_name) => ({ full_name })) : [])
    })
    vi.stubGlobal('fetch', fetched)
    return fetched
  }

  test('are there at once, are read once for all, and are built anew after ten minutes', async () => {
    vi.useFakeTimers({ now: 1_000_000 })
    forgetVocabulary()
    const fetched = answer('Kim Oak')
    expect(vocabulary()[0]).toBe('RFI')
    await Promise.all([warmVocabulary(), warmVocabulary()])
    expect(fetched).toHaveBeenCalledTimes(5)
    expect(vocabulary().slice(0, 2)).toEqual(['Kim Oak', 'RFI'])
    answer('Lee Ash')
    vi.setSystemTime(1_000_000 + 600_000)
    expect(vocabulary()[0]).toBe('Kim Oak')
    await warmVocabulary()
    expect(vocabulary()[0]).toBe('Lee Ash')
  })

  test('of the last person never reach the next one', async () => {
    forgetVocabulary()
    answer('Kim Oak')
    const building = warmVocabulary()
    forgetVocabulary()
    await building
    answer('Lee Ash')
    expect(vocabulary()[0]).toBe('RFI')
    await warmVocabulary()
    expect(vocabulary()[0]).toBe('Lee Ash')
  })
})

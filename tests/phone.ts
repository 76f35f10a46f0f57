import { beforeEach, vi } from 'vitest'
import { supabase } from '@/client/requests/supabase'
import { NOW, type PersonName, type TestFirm } from '@/tests/firm'

/**
 * The phone's own code against the local backend, for tests without a screen: each test begins signed in, on the day of
 * `testFirm()`, and every request goes to the backend in this process. What comes back signs somebody else in.
 */
export function signedInPhone(firm: TestFirm, as: PersonName): (person: PersonName) => void {
  const signIn = (person: PersonName) => {
    vi.spyOn(supabase.auth, 'getSession').mockResolvedValue({
      data: { session: { access_token: firm.phoneToken(person), user: { id: firm.people[person] } } },
      error: null,
    } as never)
  }
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['Date'], now: NOW })
    signIn(as)
    vi.stubGlobal('fetch', async (input: string | Request, init?: RequestInit) => {
      const request = new Request(input, init)
      request.headers.set('apikey', firm.publicKey)
      const { pathname, search } = new URL(request.url)
      const { method, headers } = request
      const hasBody = method !== 'GET' && method !== 'HEAD'
      const body = hasBody ? await request.arrayBuffer() : undefined // a text would spoil a photo
      return firm.fetch(pathname + search, { method, headers, body })
    })
    return () => {
      vi.restoreAllMocks()
      vi.unstubAllGlobals()
      vi.useRealTimers()
    }
  })
  return signIn
}

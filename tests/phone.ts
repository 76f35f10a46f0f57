import { beforeEach, vi } from 'vitest'
import { supabase } from '@/client/supabase'
import { NOW, type PersonName, type TestFirm } from '@/tests/firm'

/**
 * The phone's own code against the local backend, for tests without a screen: each test begins signed in, on the day of
 * `testFirm()`, and every request goes to the backend in this process.
 */
export function signedInPhone(firm: TestFirm, as: PersonName): void {
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['Date'], now: NOW })
    vi.spyOn(supabase.auth, 'getSession').mockResolvedValue({
      data: { session: { access_token: firm.token(as), user: { id: firm.people[as] } } },
      error: null,
    } as never)
    vi.stubGlobal('fetch', async (input: string | Request, init?: RequestInit) => {
      const request = new Request(input, init)
      request.headers.set('apikey', firm.publicKey)
      const { pathname, search } = new URL(request.url)
      const hasBody = request.method !== 'GET' && request.method !== 'HEAD'
      const { method, headers } = request
      return firm.fetch(pathname + search, { method, headers, body: hasBody ? await request.text() : undefined })
    })
    return () => {
      vi.restoreAllMocks()
      vi.unstubAllGlobals()
      vi.useRealTimers()
    }
  })
}

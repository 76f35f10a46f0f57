import { afterEach, expect, test, vi } from 'vitest'
import { keepAddresses } from '@/client/photo-addresses'
import { noteSignedIn, noteSignedOut } from '@/client/requests/asker'
import { supabase } from '@/client/requests/supabase'

/** An address as the services sign it: for an hour from that minute. */
const signed = (photo: string, minute: number) =>
  `https://files.test/${photo}.jpg?token=head.${btoa(JSON.stringify({ iat: minute * 60, exp: (minute + 60) * 60 }))}.end`

function signIn(id: string): void {
  const session = { access_token: '', user: { id } }
  vi.spyOn(supabase.auth, 'getSession').mockResolvedValue({ data: { session }, error: null } as never)
  noteSignedIn(id)
}

async function addressOf(url: string): Promise<string | null | undefined> {
  const { photo } = await keepAddresses(Promise.resolve({ photo: { url } }), (answer) => [answer.photo])
  return photo.url
}

afterEach(() => {
  noteSignedOut()
  vi.restoreAllMocks()
})

const FIRST = signed('frame', 0)

test.each<[what: string, next: string, isFirst: boolean]>([
  ['the same photo, a while later', signed('frame', 49), true],
  ['the same photo, when its address is about to end', signed('frame', 51), false],
  ['another photo', signed('roof', 1), false],
  ['an address that tells no time', 'https://files.test/frame.jpg?token=abc', false],
])('%s', async (_, next, isFirst) => {
  signIn('kim')
  expect(await addressOf(FIRST)).toBe(FIRST)
  expect(await addressOf(next)).toBe(isFirst ? FIRST : next)
})

test('nobody gets the addresses of somebody else, nor their own after they have signed out', async () => {
  signIn('kim')
  await addressOf(FIRST)
  signIn('lee')
  expect(await addressOf(signed('frame', 1))).toBe(signed('frame', 1))
  noteSignedOut()
  signIn('lee')
  expect(await addressOf(signed('frame', 2))).toBe(signed('frame', 2))
})

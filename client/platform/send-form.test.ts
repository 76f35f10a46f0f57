import { afterEach, expect, test, vi } from 'vitest'

// The phone's files: without the ending, the browser's would come.
const { sendablePart } = await vi.importActual<typeof import('@/client/platform/file-parts')>('./file-parts.ts')
const { sendForm } = await vi.importActual<typeof import('@/client/platform/send-form')>('./send-form.ts')

const UPLOAD = 'http://web.test/api/photos'

let answer: { status: number; responseText: string; responseURL: string } | 'no connection' = 'no connection'
const sent = vi.fn()

class PhoneRequest {
  onload = () => {}
  onerror = () => {}
  open = sent
  setRequestHeader = sent
  abort = () => this.onerror()
  send(body: unknown) {
    sent(body)
    if (answer === 'no connection') return this.onerror()
    Object.assign(this, answer)
    this.onload()
  }
}

const send = async () => {
  vi.stubGlobal('XMLHttpRequest', PhoneRequest)
  const photo = await sendablePart({ uri: 'file:///photo.jpg', name: 'photo.jpg', type: 'image/jpeg' })
  const body = [['photo', photo]] as unknown as FormData
  return sendForm(UPLOAD, { headers: { Accept: 'application/json' }, body, signal: new AbortController().signal })
}

afterEach(() => {
  vi.unstubAllGlobals()
  sent.mockReset()
})

test('a phone sends a photo by its address, and tells an answer, a sign-in page and no connection apart', async () => {
  answer = { status: 413, responseText: '{"error":"Too large"}', responseURL: UPLOAD }
  const refused = await send()
  expect([refused.status, await refused.json()]).toEqual([413, { error: 'Too large' }])
  expect(sent.mock.calls).toEqual([
    ['POST', UPLOAD],
    ['Accept', 'application/json'],
    [[['photo', { uri: 'file:///photo.jpg', name: 'photo.jpg', type: 'image/jpeg' }]]],
  ])

  answer = { status: 200, responseText: '<html>', responseURL: 'http://web.test/sign-in?next=x' }
  expect((await send()).status).toBe(302)

  answer = 'no connection'
  await expect(send()).rejects.toThrow()
})

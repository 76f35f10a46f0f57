import { expect, test } from 'vitest'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const files = (name: 'manager' | 'outsider') => firm.as(name).db.storage.from('documents')
const path = `${firm.id}/receipts/timber (1).txt`

test('a firm keeps, reads, lists and removes its files; another firm reaches none of them', async () => {
  expect((await files('manager').upload(path, new Blob(['oak'], { type: 'text/plain' }))).error).toBeNull()
  expect(await (await files('manager').download(path)).data?.text()).toBe('oak')
  expect((await files('manager').upload(path, 'again')).error?.message).toBe('The resource already exists')

  expect((await files('outsider').download(path)).data).toBeNull()
  expect((await files('outsider').remove([path])).data).toEqual([])
  expect((await files('outsider').upload(`${firm.id}/theirs.txt`, 'x')).error?.message).toMatch(/row-level security/)
  expect((await files('outsider').upload(path, 'theirs', { upsert: true })).error).not.toBeNull()

  await files('manager').upload(path, 'elm', { upsert: true, contentType: 'text/plain' })
  expect(await (await files('manager').download(path)).data?.text()).toBe('elm')
  expect((await files('manager').list(firm.id)).data).toMatchObject([{ name: 'receipts', id: null }])
  expect((await files('manager').list(`${firm.id}/receipts`)).data).toMatchObject([
    { name: 'timber (1).txt', metadata: { size: 3, mimetype: 'text/plain' } },
  ])
  expect((await files('manager').remove([path])).data).toHaveLength(1)
  expect((await files('manager').download(path)).data).toBeNull()
})

test('a signed link opens its own file for anybody, and nothing else', async () => {
  await files('manager').upload(path, new Blob(['<script>1</script>'], { type: 'text/html' }))
  await files('manager').upload(`${firm.id}/other.txt`, 'other')
  const { data } = await files('manager').createSignedUrl(path, 60, { download: 'offer.html' })
  const { pathname, search } = new URL(data?.signedUrl ?? '')
  const opened = await firm.fetch(pathname + search)
  expect(await opened.text()).toBe('<script>1</script>')
  expect(opened.headers.get('content-disposition')).toBe("attachment; filename*=UTF-8''offer.html")

  expect((await firm.fetch(`/storage/v1/object/sign/documents/${firm.id}/other.txt${search}`)).status).toBe(400)
  const token = new URLSearchParams(search).get('token')
  const rows = await firm.fetch('/rest/v1/projects', {
    headers: { apikey: firm.publicKey, authorization: `Bearer ${token}` },
  })
  expect(rows.status).toBe(401)
  expect((await files('outsider').createSignedUrl(path, 60)).data).toBeNull()
})

test.each([
  ['application/pdf', true, 'application/pdf'],
  ['text/plain; charset=utf-8', true, 'text/plain; charset=utf-8'],
  ['Image/PNG', true, 'image/png'],
  ['image/png;,text/html', true, 'image/png'],
  ['text/plain; charset=utf-8,text/html', true, 'text/plain; charset=utf-8'],
  ['image/svg+xml', false, 'image/svg+xml'],
  ['text/html', false, 'application/octet-stream'],
  ['application/xhtml+xml', false, 'application/octet-stream'],
  ['text/javascript', false, 'application/octet-stream'],
  ['multipart/x-mixed-replace', false, 'application/octet-stream'],
])('a stored file of type %s opens in a browser: %s', async (type, opens, sent) => {
  const name = `${firm.id}/paper`
  await files('manager').upload(name, new Blob(['x'], { type }), { contentType: type })
  const { data } = await files('manager').createSignedUrl(name, 60)
  const { pathname, search } = new URL(data?.signedUrl ?? '')
  const { headers } = await firm.fetch(pathname + search)
  expect(headers.get('content-type')).toBe(sent)
  expect(headers.get('x-content-type-options')).toBe('nosniff')
  expect(headers.has('content-disposition')).toBe(!opens)
  expect(/sandbox/.test(headers.get('content-security-policy') ?? '')).toBe(!opens)
})

test.each([`${'%2e%2e%2f'.repeat(3)}etc/passwd`, 'a//b', 'a/%00', `${'x'.repeat(1025)}`])(
  'the name %s is refused',
  async (name) => {
    const headers = { authorization: `Bearer ${firm.token('manager')}` }
    const address = `/storage/v1/object/documents/${firm.id}/${name}`
    const answer = await firm.fetch(address, { method: 'POST', headers, body: 'x' })
    expect([400, 403]).toContain(answer.status)
  },
)

const JSON_TYPE = { 'content-type': 'application/json' }
function formWith(kind: string): FormData {
  const form = new FormData()
  form.set('kind', kind)
  return form
}

test.each<[string, string, string, RequestInit['body']]>([
  ['the address of a file', 'GET', '/storage/v1/object/documents/a%00b', undefined],
  ['a folder to list', 'POST', '/storage/v1/object/list/documents', '{"prefix": "a\\u0000"}'],
  ['the name of a field', 'POST', '/api/comms/sms', '{"to": "0400 000 000", "body": "x", "a\\u0000": 1}'],
  ['a field', 'POST', '/api/comms/sms', '{"to": "0400 000 000", "body": "a\\u0000"}'],
  ['the address of a route', 'POST', '/api/projects/a%00/defects', '{}'],
  ['a form', 'POST', '/api/entries/upload', formWith('a\0')],
])('the character NUL in %s is refused in words', async (_name, method, path, body) => {
  const headers = { authorization: `Bearer ${firm.token('owner')}`, ...(typeof body === 'string' && JSON_TYPE) }
  const answer = await firm.fetch(path, { method, headers, body })
  expect(answer.status).toBe(400)
  expect(await answer.json()).toMatchObject({ error: expect.any(String) })
})

import { expect, test, vi } from 'vitest'
import { signToken } from '@/backend/token'
import { BadRequest, id, maybe } from '@/backend/web/serving/bodies'
import { answerRoute } from '@/backend/web/serving/dispatch'
import { forFirm, type Route } from '@/backend/web/serving/route'
import { findRoute, listRoutes } from '@/backend/web/serving/route-list'
import { refuse } from '@/domain/shared/refusals'
import { list, text } from '@/domain/shared/schema'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

const routes = listRoutes([
  forFirm('GET /api/jobs/:id', async ({ context, params }) => {
    const { data } = await context.db.from('projects').select('name').eq('id', params.id).maybeSingle()
    return data ?? refuse(404, 'No such job.', 'not_found')
  }),
  forFirm('GET /api/jobs/latest', () => ({ latest: true })),
  forFirm('POST /api/jobs', async ({ json }) => json({ name: text(), people: list(id), note: maybe(text()) })),
  forFirm('POST /api/photos', async ({ form }) => {
    const sent = await form()
    return { caption: sent.text('caption'), names: sent.files('photo').map((file) => file.name) }
  }),
  forFirm('GET /api/refused', () => {
    throw new BadRequest('Not like this.', 422)
  }),
  forFirm('GET /api/broken', () => {
    throw new Error('password of the database')
  }),
])

async function call(token: string | null, address: string, body?: BodyInit) {
  const [method = '', path = ''] = address.split(' ')
  const found = findRoute(routes, method, path) ?? { route: {} as Route, params: {} }
  const request = new Request(`http://local.test${path}`, {
    method,
    body,
    headers: token ? { authorization: `Bearer ${token}` } : {},
  })
  const answer = await answerRoute(firm.backend, request, found)
  return { status: answer.status, body: await answer.json() }
}
const manager = firm.token('manager')

test('who may call', async () => {
  const statuses = async (address: string) => {
    const tokens = [null, 'forged', firm.token('client'), manager, firm.token('owner')]
    return Promise.all(tokens.map(async (token) => (await call(token, address)).status))
  }
  expect(await statuses('GET /api/jobs/latest')).toEqual([401, 401, 403, 200, 200])
})

test('a route reads with the rights of the caller, and its refusal keeps status and code', async () => {
  const job = await firm.add('projects', { name: 'Wharf' })
  expect(await call(manager, `GET /api/jobs/${job.id}`)).toEqual({ status: 200, body: { name: 'Wharf' } })
  expect(await call(firm.token('outsider'), `GET /api/jobs/${job.id}`)).toEqual({
    status: 404,
    body: { error: 'No such job.', code: 'not_found' },
  })
})

test('an admin whose firm asks for a code does nothing before giving it', async () => {
  await firm.add('org_security_settings', { two_step_signin_for_admins: true })
  expect(await call(firm.token('owner'), 'GET /api/jobs/latest')).toMatchObject({
    status: 403,
    body: { code: 'two_step_signin_setup_required' },
  })
  const claims = { sub: firm.people.owner, role: 'authenticated', aal: 'aal2' } as const
  expect((await call(await signToken(firm.backend, claims), 'GET /api/jobs/latest')).status).toBe(200)
  expect((await call(manager, 'GET /api/jobs/latest')).status).toBe(200)
})

test.each([
  ['{', 'The request is not valid JSON.'],
  ['[]', 'The request must be a JSON record.'],
  ['{}', '"name" is missing.'],
  ['{"name":1}', '"name" must be a text.'],
  ['{"name":"\\ud83d"}', 'The request has a character that no text can have.'],
  ['{"name":"a","people":["x"]}', '"people[0]" must be an id.'],
])('the body %s is refused', async (body, error) => {
  expect(await call(manager, 'POST /api/jobs', body)).toMatchObject({ status: 400, body: { error } })
})

test('a form brings its texts and files, up to so many fields', async () => {
  const form = new FormData()
  form.set('caption', 'Slab')
  form.append('photo', new File(['x'], 'slab.jpg'))
  expect((await call(manager, 'POST /api/photos', form)).body).toEqual({ caption: 'Slab', names: ['slab.jpg'] })
  const tiny = new URLSearchParams('a&'.repeat(1002))
  expect((await call(manager, 'POST /api/photos', tiny)).body.error).toBe('A form has at most 1000 fields.')
})

test('a thrown refusal is answered; a fault of ours tells nothing about itself', async () => {
  expect(await call(manager, 'GET /api/refused')).toEqual({ status: 422, body: { error: 'Not like this.' } })
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { status, body } = await call(manager, 'GET /api/broken')
  expect([status, JSON.stringify(body).includes('password')]).toEqual([500, false])
  logged.mockRestore()
})

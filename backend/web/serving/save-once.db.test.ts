import { expect, test } from 'vitest'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

async function open() {
  const job = await firm.add('projects', { name: 'Pier', status: 'in_progress' })
  const path = `/api/projects/${job.id}/defects`
  const log = async (
    description: string,
    headers: Record<string, string>,
    query = '',
    as: 'owner' | 'manager' = 'owner',
  ) => {
    const answer = await firm.fetch(path + query, {
      method: 'POST',
      headers: { authorization: `Bearer ${firm.token(as)}`, 'content-type': 'application/json', ...headers },
      body: JSON.stringify({ description }),
    })
    return { status: answer.status, ...(await answer.json()) }
  }
  const logged = async () => (await firm.admin.from('defect_items').select('description').order('description')).data
  return { log, logged }
}

test('what is sent again under its id is saved once, and gets the first answer', async () => {
  const { log, logged } = await open()
  const first = await log('Chipped tile', { 'idempotency-key': 'one' })
  expect(await log('Chipped tile', { 'idempotency-key': 'one' })).toEqual(first)
  // A browser on another origin puts the id into the address.
  expect(await log('Chipped tile', {}, '?save_id=one')).toEqual(first)
  expect(await logged()).toHaveLength(1)

  // The id is one person's own.
  expect(await log('Chipped tile', { 'idempotency-key': 'one' }, '', 'manager')).toMatchObject({ status: 403 })
  await log('Chipped tile', {})
  expect(await logged()).toHaveLength(2)
})

test('two at once are one; a refusal leaves the id free; what was changed since is not lost without a word', async () => {
  const { log, logged } = await open()
  const id = { 'idempotency-key': 'two' }
  expect(await log(' ', id)).toMatchObject({ status: 400 })
  const [one, other] = await Promise.all([log('Door rubs', id), log('Door rubs', id)])
  expect(one).toEqual(other)
  expect(await log('Door rubs a lot', id)).toMatchObject({ status: 409, code: 'saved_before_change' })
  expect(await logged()).toEqual([{ description: 'Door rubs' }])
})

test('of a form with photos both the words and the photos count, but not what kind of paper one shows', async () => {
  const job = await firm.add('projects', { name: 'Pier', status: 'in_progress' })
  const defect = await firm.add('defect_items', { project_id: job.id, status: 'open', description: 'Chip' })
  const send = async (path: string, fields: Record<string, string>, bytes = 'photo') => {
    const form = new FormData()
    for (const [name, value] of Object.entries(fields)) form.append(name, value)
    form.append(path.includes('upload') ? 'file' : 'photo', new File([bytes], 'a.jpg', { type: 'image/jpeg' }))
    const headers = { authorization: `Bearer ${firm.token('owner')}`, 'idempotency-key': `photo ${path}` }
    return (await firm.fetch(path, { method: 'POST', headers, body: form })).status
  }
  const photos = `/api/projects/${job.id}/defects/photos`
  const before = { defect_id: defect.id, phase: 'before' }
  expect(await send(photos, before)).toBe(200)
  expect(await send(photos, before)).toBe(200)
  expect(await send(photos, before, 'another photo')).toBe(409)
  expect(await send(photos, { ...before, phase: 'after' })).toBe(409)

  for (const kind of ['receipt', 'supplier_invoice']) {
    expect(await send('/api/entries/upload', { kind, project_id: job.id })).toBe(200)
  }
  const { data } = await firm.admin.from('documents').select('folder').eq('project_id', job.id).order('folder')
  expect(data).toEqual([{ folder: 'Defects/before' }, { folder: 'Paperwork' }])
})

test('what breaks off before its answer is noted is not saved at all', async () => {
  const { log, logged } = await open()
  const change = (how: string) => firm.backend.asService((sql) => sql.query(`alter table platform.saves ${how}`))
  await change('add constraint broken check (false) not valid')
  await log('Door rubs', { 'idempotency-key': 'three' }).catch(() => undefined)
  await change('drop constraint broken')
  expect(await logged()).toEqual([])
  await log('Door rubs', { 'idempotency-key': 'three' })
  expect(await logged()).toHaveLength(1)
})

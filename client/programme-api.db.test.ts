import { afterEach, expect, test, vi } from 'vitest'
import { programmeApi } from '@/client/programme-api'
import { localDay } from '@/domain/shared/days'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
afterEach(() => vi.unstubAllGlobals())

test("a job's programme at a glance", async () => {
  const token = firm.phoneToken('crew')
  vi.stubGlobal('fetch', async (input: string, init?: RequestInit) => {
    const { pathname, search } = new URL(input)
    const headers = { apikey: firm.publicKey, authorization: `Bearer ${token}` }
    return firm.fetch(pathname + search, { method: init?.method, headers })
  })
  const { id: projectId } = await firm.add('projects', { name: 'House' })
  expect(await programmeApi.glance(projectId)).toBeNull()
  await firm.add('programme_tasks', { project_id: projectId, name: 'Undated' })
  await firm.add('programme_tasks', { project_id: projectId, name: 'Frame', start_date: localDay() })
  expect(await programmeApi.glance(projectId)).toMatchObject({ total: 2, pct: 0, now: [{ name: 'Frame' }], late: 0 })
  await expect(programmeApi.glance('no id')).rejects.toThrow('uuid')
})

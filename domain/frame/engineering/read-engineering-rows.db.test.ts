import { expect, test } from 'vitest'
import { readEngineeringRows } from '@/domain/frame/engineering/read-engineering-rows'
import type { Database } from '@/domain/shared/context'
import { failingClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

const row = (label: string, more: object = {}) => ({
  organisation_id: firm.id,
  label,
  kind: 'span',
  basis: 'licensed',
  row_key: label,
  data: {},
  standard: 'AS 1684.2',
  superseded_at: null,
  ...more,
})

test('the current rows of the firm, of the kinds that are asked for', async () => {
  await firm.admin
    .from('engineering_table_rows')
    .insert([
      row('span'),
      row('deck', { kind: 'deck' }),
      row('old', { superseded_at: '2026-01-01' }),
      row('odd kind', { kind: 'roof' }),
      row('odd basis', { basis: 'hearsay' }),
      row('of others', { organisation_id: firm.other.id }),
    ])
    .throwOnError()
  const labels = async (...kinds: ('span' | 'bracing' | 'deck')[]) => {
    const read = await readEngineeringRows(firm.admin, firm.id, kinds)
    return [read.missing, ...read.rows.map(({ label }) => label).sort()]
  }
  expect(await labels()).toEqual([false, 'deck', 'span'])
  expect(await labels('span', 'bracing')).toEqual([false, 'span'])
})

test('more rows than one request brings, each once', async () => {
  const rows = Array.from({ length: 1205 }, (_, index) => row(`r${index}`))
  await firm.admin.from('engineering_table_rows').insert(rows).throwOnError()
  const read = await readEngineeringRows(firm.admin, firm.id)
  expect(read.rows).toHaveLength(1205)
  expect(new Set(read.rows.map(({ id }) => id)).size).toBe(1205)
})

test('a failure is told and a missing table is not', async () => {
  const broken = await failingClient(firm, 'GET engineering_table_rows')
  expect(await readEngineeringRows(broken, firm.id)).toEqual({ rows: [], missing: true, error: 'It is broken' })

  const answering = (error: unknown) => {
    const query = { select: () => query, eq: () => query, is: async () => ({ data: null, error }) }
    return { from: () => query } as unknown as Database
  }
  expect(await readEngineeringRows(answering({ code: '42P01', message: 'no table' }), firm.id)).toEqual({
    rows: [],
    missing: true,
  })
  const throwing = {
    from: () => {
      throw new Error('Offline')
    },
  } as unknown as Database
  expect(await readEngineeringRows(throwing, firm.id)).toEqual({ rows: [], missing: true, error: 'Offline' })
})

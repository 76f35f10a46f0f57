import { expect, test } from 'vitest'
import {
  listEstimateRevisions,
  quoteNumberFromName,
  revisionTag,
  setContractBasis,
  takeEstimateRevision,
} from '@/domain/estimates/revisions/estimate-revisions'
import { takeWonRevision } from '@/domain/estimates/revisions/won-revision'
import type { Database } from '@/domain/shared/context'
import { clientOnBadLine, overtakenClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()
const { db, orgId, userId } = firm.as('manager')

async function newJob() {
  const { id } = await firm.add('projects', { name: 'House', original_margin_pct: 10 })
  await firm.add('estimate_items', { project_id: id, section: 'Framing', qty: 2, mat_rate: 50 })
  return id
}

test('revisions are numbered and named, and the list tells where each came from', async () => {
  const projectId = await newJob()
  const take = (more: object) =>
    takeEstimateRevision(db, { orgId, projectId, userId, source: 'manual', ...more }).then((result) =>
      result.ok ? result.revision : Promise.reject(result),
    )
  const labels = [
    await take({ label: '  ', now: new Date('2026-03-05T04:12:09.512Z') }),
    await take({ label: `${'x'.repeat(199)}👷` }),
    await take({ source: 'quote_send', meta: { document_name: 'Quote Q2026-14-2 House.PDF', document_id: 'none' } }),
    await take({ source: 'quote_send', meta: { quote_revision: 'B' } }),
    await take({ source: 'auto', meta: { auto_trigger: 'estimate_completed' } }),
  ].map(({ label }) => label)
  expect(labels).toEqual([
    'Revision 1',
    'x'.repeat(199),
    'Sent with Quote Q2026-14-2 House',
    'Sent with quote revision B',
    'Automatic revision — estimate complete',
  ])

  // As they were stored before the table had its newer columns.
  const older = { project_id: projectId, source: null, is_contract_basis: null }
  await firm.add('estimate_revisions', { ...older, revision_number: 8, snapshot: { items: [], grand_total: '1200.5' } })
  const meta = { source: 'won', contract_basis: true, quote_number: 'Q2026-1' }
  await firm.add('estimate_revisions', { ...older, revision_number: 9, snapshot: { meta } })
  const listed = await listEstimateRevisions(db, projectId)
  expect(listed.ok && listed.revisions.map((row) => row.revision_number)).toEqual([9, 8, 5, 4, 3, 2, 1])
  expect(listed).toMatchObject({
    revisions: [
      { source: 'won', is_contract_basis: true, quote_number: 'Q2026-1', totals: null },
      { source: 'manual', is_contract_basis: false, quote_number: null, meta: null, legacy_total: 1200.5 },
      { source: 'auto' },
      {},
      { quote_number: 'Q2026-14-2', meta: { document_id: 'none' }, totals: { lines: 1, sell_ex_gst: 110 } },
      {},
      { created_by: userId, legacy_total: null },
    ],
  })
  const { data } = await db.from('estimate_revisions').select().eq('project_id', projectId).eq('revision_number', 3)
  expect(data).toMatchObject([{ document_id: null, sell_ex_gst: 110, cost_ex_gst: 100, line_count: 1 }])
})

test.each([
  ['Quote Q2026-14 v2.pdf', 'Q2026-14'],
  ['(Q2026-14-2)', 'Q2026-14-2'],
  ['FAQ2026-14', null],
  ['Q2026-14x', null],
  [null, null],
])('the quote number in %j is %j', (name, number) => expect(quoteNumberFromName(name)).toBe(number))

test('tags have two digits at least', () => {
  expect([3, 12, 123].map(revisionTag)).toEqual(['v03', 'v12', 'v123'])
})

interface Answers {
  rpc?: object
  insertInto?: (columns: string[]) => object | undefined
  update?: (values: { is_contract_basis?: boolean }) => object | undefined
}

/** The database as an older one answers, one without the procedure that gives numbers, or one that fails. */
const withAnswers = (answers: Answers): Database =>
  new Proxy(db, {
    get(target, name) {
      if (name === 'rpc' && answers.rpc) return async () => answers.rpc
      if (name !== 'from') return Reflect.get(target, name)
      return (table: 'estimate_revisions') => {
        const query = target.from(table)
        const insert = query.insert.bind(query)
        query.insert = ((row: object) => {
          const error = answers.insertInto?.(Object.keys(row))
          return error ? { select: () => ({ maybeSingle: async () => ({ data: null, error }) }) } : insert(row as never)
        }) as never
        const update = query.update.bind(query)
        query.update = ((values: object) => {
          const error = answers.update?.(values)
          const failed = { eq: () => failed, select: async () => ({ data: null, error }) }
          return error ? failed : update(values)
        }) as never
        return query
      }
    },
  })

test('a revision whose sections could not be read is not taken: it would lose their mark-ups', async () => {
  const projectId = await newJob()
  const error = { code: '57014', message: 'canceling statement due to statement timeout' }
  const failing = { select: () => failing, eq: () => failing, order: () => failing, range: async () => ({ error }) }
  const unread = new Proxy(db, {
    get: (target, name) =>
      name === 'from'
        ? (table: 'estimate_items') => ((table as string) === 'estimate_sections' ? failing : target.from(table))
        : Reflect.get(target, name),
  })
  expect(await takeEstimateRevision(unread, { orgId, projectId, source: 'manual' })).toMatchObject({
    ok: false,
    code: 'read_failed',
  })
})

test('two revisions at once get a number each, and an older database keeps them too', async () => {
  const projectId = await newJob()
  const uncounted = withAnswers({ rpc: { data: null, error: { message: 'no such procedure' } } })
  const take = (client: Database) => takeEstimateRevision(client, { orgId, projectId, source: 'manual' })
  const taken = await Promise.all([take(uncounted), take(uncounted), take(uncounted)])
  expect(taken.map((result) => result.ok && result.revision.revision_number).sort()).toEqual([1, 2, 3])

  const older = withAnswers({
    insertInto: (columns) =>
      columns.includes('line_count') ? { code: 'PGRST204', message: "Could not find the 'source' column" } : undefined,
  })
  expect(await take(older)).toMatchObject({ ok: true })
  const { data } = await db.from('estimate_revisions').select('line_count').eq('project_id', projectId)
  expect(data?.map((row) => row.line_count).sort()).toEqual([1, 1, 1, null])

  const full = withAnswers({ insertInto: () => ({ code: '53100', message: 'disk full' }) })
  expect(await take(full)).toEqual({
    ok: false,
    status: 500,
    code: 'write_failed',
    error: 'Could not save the revision: disk full',
  })
})

test('the first win makes the contract basis; later ones only what has changed', async () => {
  const projectId = await newJob()
  const lead = await firm.add('leads', { stage: 'won', linked_project_id: projectId })
  const document = await firm.add('documents', { name: 'Q2026-7.pdf' })
  const quote = { lead_id: lead.id, status: 'accepted', revision: 'A', document_id: document.id }
  const version = await firm.add('lead_quote_versions', quote)
  const ballpark = { ...quote, document_id: null, kind: 'Preliminary', id: '00000000-0000-4000-8000-000000000001' }
  await firm.add('lead_quote_versions', ballpark)
  const win = () => takeWonRevision(db, { orgId, projectId, userId })
  const basis = async () => {
    const listed = await listEstimateRevisions(db, projectId)
    return listed.ok ? listed.revisions.filter((row) => row.is_contract_basis).map((row) => row.revision_number) : null
  }

  const first = await win()
  expect(first).toMatchObject({ taken: { revision_number: 1, label: 'Won — contract basis (Q2026-7)' } })
  expect(await win()).toEqual({ ok: true, taken: null, skipped: 'unchanged_since_won' })
  await firm.add('estimate_items', { project_id: projectId, section: 'Framing', qty: 1, mat_rate: 1 })
  expect(await win()).toMatchObject({
    taken: { revision_number: 2, label: 'Won again — estimate had changed (Q2026-7)' },
  })
  const { data } = await db.from('estimate_revisions').select().eq('project_id', projectId).eq('revision_number', 2)
  expect(data).toMatchObject([
    { parent_revision_id: first.ok && first.taken?.id, lead_quote_version_id: version.id, is_contract_basis: false },
  ])
  expect(await basis()).toEqual([1])

  await takeEstimateRevision(db, { orgId, projectId, source: 'relock' })
  expect(await win()).toMatchObject({ taken: { revision_number: 4, meta: { contract_basis: true } } })
  expect(await basis()).toEqual([4])
  const full = withAnswers({ insertInto: () => ({ code: '53100', message: 'disk full' }) })
  const unsaved = await takeEstimateRevision(full, { orgId, projectId, source: 'won', contractBasis: true })
  expect(unsaved).toMatchObject({ code: 'write_failed' })
  expect(await basis()).toEqual([4])
  const revisionId = (first.ok && first.taken?.id) || ''
  const failures = [{ message: 'timeout', code: '57014' }]
  const slow = withAnswers({ update: (values) => (values.is_contract_basis ? failures.pop() : undefined) })
  expect(await setContractBasis(slow, { orgId, projectId, revisionId })).toMatchObject({ error: 'timeout' })
  expect(await basis()).toEqual([4])
  expect(await setContractBasis(db, { orgId, projectId, revisionId })).toEqual({ ok: true })
  expect(await basis()).toEqual([1])
  expect(await setContractBasis(db, { orgId, projectId, revisionId: lead.id })).toMatchObject({ code: 'not_found' })

  expect(await takeWonRevision(db, { orgId: '', projectId })).toMatchObject({ status: 403, code: 'no_org' })
  const outsider = firm.as('outsider')
  expect(await takeWonRevision(outsider.db, { orgId: outsider.orgId, projectId })).toMatchObject({ status: 404 })
})

test('two wins at once leave one revision and one basis of the contract', async () => {
  const projectId = await newJob()
  const win = () => takeWonRevision(db, { orgId, projectId, userId })
  const revisions = async () => {
    const listed = await listEstimateRevisions(db, projectId)
    return listed.ok ? listed.revisions.map((row) => [row.source, row.is_contract_basis]) : null
  }
  const skipped = { ok: true, taken: null, skipped: 'unchanged_since_won' }
  expect(await Promise.all([win(), win(), win()])).toEqual(expect.arrayContaining([skipped, skipped]))
  expect(await revisions()).toEqual([['won', true]])

  await firm.add('estimate_items', { project_id: projectId, section: 'Framing', qty: 1, mat_rate: 1 })
  await Promise.all([win(), win()])
  expect(await revisions()).toEqual([
    ['won', false],
    ['won', true],
  ])

  const take = () => takeEstimateRevision(db, { orgId, projectId, source: 'manual', contractBasis: true })
  await Promise.all([take(), take()])
  expect((await revisions())?.filter(([, isBasis]) => isBasis)).toHaveLength(1)
})

test('a job that was won on an earlier revision, which kept no line totals, has not changed', async () => {
  const projectId = await newJob()
  await firm.add('estimate_items', { project_id: projectId, section: 'Framing', total: 80 })
  const items = [{ section: 'Framing', qty: 2, mat_rate: 50 }, { section: 'Framing' }]
  const totals = { lines: 2, approved_lines: 2, cost_ex_gst: 100, sell_ex_gst: 110, approved_sell_ex_gst: 110 }
  const snapshot = { v: 2, meta: { source: 'won' }, items, totals }
  const won = await firm.add('estimate_revisions', {
    project_id: projectId,
    revision_number: 1,
    source: 'won',
    snapshot,
  })
  const win = () => takeWonRevision(db, { orgId, projectId })
  expect(await win()).toMatchObject({ skipped: 'unchanged_since_won' })

  const newer = { ...snapshot, items: items.map((item) => ({ ...item, total: null })) }
  await firm.admin.from('estimate_revisions').update({ snapshot: newer }).eq('id', won.id)
  expect(await win()).toMatchObject({ taken: { totals: { cost_ex_gst: 180 } } })
})

test('a job that is won while a restore takes its lines back is won on the estimate that stays', async () => {
  const projectId = await newJob()
  const { id } = await firm.add('estimate_items', { project_id: projectId, section: 'Framing', qty: 1, mat_rate: 700 })
  await takeEstimateRevision(db, { orgId, projectId, source: 'restore_backup' })
  const meanwhile = await overtakenClient(firm, 'POST estimate_revisions', () =>
    firm.admin.from('estimate_items').delete().eq('id', id),
  )
  expect(await takeWonRevision(meanwhile, { orgId, projectId })).toMatchObject({ taken: { totals: { lines: 1 } } })
  const basis = db.from('estimate_revisions').select('line_count, sell_ex_gst').eq('is_contract_basis', true)
  expect((await basis.eq('project_id', projectId)).data).toEqual([{ line_count: 1, sell_ex_gst: 110 }])
})

test('a revision becomes the one basis of the contract also when an answer is lost on the way', async () => {
  for (const arrives of [true, false]) {
    for (const connection = { cut: 1, arrives, writes: 1 }; connection.writes >= connection.cut; connection.cut++) {
      const projectId = await newJob()
      await takeWonRevision(db, { orgId, projectId })
      const other = await takeEstimateRevision(db, { orgId, projectId, source: 'manual' })
      const revisionId = other.ok ? other.revision.id : ''
      connection.writes = 0
      const onBadLine = clientOnBadLine(firm, 'manager', connection)
      expect(await setContractBasis(onBadLine, { orgId, projectId, revisionId })).toEqual({ ok: true })
      const { data } = await db
        .from('estimate_revisions')
        .select('id')
        .eq('project_id', projectId)
        .eq('is_contract_basis', true)
      expect(data).toEqual([{ id: revisionId }])
    }
  }
})

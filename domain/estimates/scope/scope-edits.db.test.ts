import { createClient } from '@supabase/supabase-js'
import { expect, test } from 'vitest'
import {
  confirmTrade,
  decideGap,
  reorderTrades,
  saveSection,
  saveTrade,
  type TradeToSave,
} from '@/domain/estimates/scope/scope-edits'
import { ensureScope, estimateForScope, loadScope, type ScopeContext } from '@/domain/estimates/scope/scope-store'
import type { Schema } from '@/domain/shared/tables'
import { overtakenClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'

const firm = await testFirm()

async function job(): Promise<ScopeContext> {
  const project = await firm.add('projects', { name: 'Harbour house' })
  return { ...firm.as('manager'), projectId: project.id }
}

const trade = (section_name: string, items: TradeToSave['items'], more: Partial<TradeToSave> = {}): TradeToSave => ({
  section_name,
  items,
  source: 'ai',
  ...more,
})

const itemsOf = async (ctx: ScopeContext, at = 0) => (await loadScope(ctx)).draft.trades[at]?.items ?? []

test('a redraft keeps what a person wrote or decided', async () => {
  const ctx = await job()
  const drafted = trade(
    '3. Electrical',
    [
      { kind: 'priced', text: 'Install downlights' },
      { kind: 'gap', text: 'Smoke Alarms' },
      { kind: 'implied', text: 'Test' },
    ],
    { summary: 'Power' },
  )
  const { tradeId } = await saveTrade(ctx, drafted)
  const [lights, alarms] = await itemsOf(ctx)
  if (!lights || !alarms) throw new Error('no items')
  await decideGap(ctx, alarms.id, 'by_client', ' owner buys ')
  await saveTrade(
    ctx,
    trade('Electrical', [{ ...lights, text: 'Install 12 LED downlights' }, ...(await itemsOf(ctx)).slice(1)], {
      source: 'user',
      summary: 'Power and light',
    }),
  )
  expect(await itemsOf(ctx)).toMatchObject([
    { text: 'Install 12 LED downlights', source: 'user', edited: true, origin_text: 'Install downlights' },
    { text: 'Smoke Alarms', source: 'ai', edited: false, decision: 'by_client', decision_note: 'owner buys' },
    { text: 'Test', source: 'ai', edited: false },
  ])

  const redraft = [
    { kind: 'priced' as const, text: 'install  downlights' },
    { kind: 'gap' as const, text: 'Smoke alarms' },
    { kind: 'implied' as const, text: 'Certificate' },
  ]
  expect(await saveTrade(ctx, trade('electrical', redraft, { summary: 'New', trade_code: 'E' }))).toEqual({ tradeId })
  const { draft, scope } = await loadScope(ctx)
  expect(scope?.status).toBe('in_review')
  expect(draft.trades).toMatchObject([
    {
      summary: 'Power and light',
      trade_code: 'E',
      items: [
        { id: lights.id, text: 'Install 12 LED downlights' },
        { text: 'Smoke alarms', decision: 'by_client', decision_note: 'owner buys', edited: false },
        { text: 'Certificate' },
      ],
    },
  ])
})

test('a redraft keeps also what a person writes while it is saved', async () => {
  const ctx = await job()
  await saveTrade(ctx, trade('Tiling', [{ kind: 'priced', text: 'Floor' }]))
  const reword = async (text: string) => {
    const [floor] = await itemsOf(ctx)
    if (floor) await saveTrade(ctx, trade('Tiling', [{ ...floor, text }], { source: 'user' }))
  }
  for (const text of ['Floor and skirting', 'Floor, skirting and sill']) {
    const db = await overtakenClient(firm, 'PATCH project_scope_trades', () => reword(text))
    await saveTrade({ ...ctx, db }, trade('Tiling', [{ kind: 'priced', text: 'Walls' }]))
    expect((await itemsOf(ctx)).map((item) => item.text)).toContain(text)
  }
})

test('an item with an id from elsewhere is a new one, and a cleared note is cleared', async () => {
  const ctx = await job()
  const other = await job()
  await saveTrade(other, trade('Tiling', [{ kind: 'priced', text: 'Floor' }]))
  const [floor] = await itemsOf(other)
  const gap = { kind: 'gap' as const, text: 'Grout', decision: 'exclude', decision_note: 'later' }
  await saveTrade(ctx, trade('Tiling', [{ id: floor?.id, kind: 'priced', text: 'Walls' }, gap], { source: 'user' }))
  expect(await itemsOf(other)).toMatchObject([{ id: floor?.id, text: 'Floor' }])
  const [walls, grout] = await itemsOf(ctx)
  if (!walls || !grout) throw new Error('no items')
  expect([walls.text, grout.decision_note]).toEqual(['Walls', 'later'])

  await saveTrade(ctx, trade('Tiling', [{ ...grout, decision_note: ' ' }, walls], { source: 'user' }))
  expect(await itemsOf(ctx)).toMatchObject([
    { text: 'Walls', sort_order: 0 },
    { text: 'Grout', decision: 'exclude', decision_note: null },
  ])
})

test('what a save refuses', async () => {
  const ctx = await job()
  await expect(saveTrade(ctx, trade(' 3. ', []))).rejects.toMatchObject({
    code: 'invalid',
    message: 'A trade needs its estimate section name.',
  })
  const bins = trade('Demolition', [], { narrative: 'Allow $2,000 for bins' })
  await expect(saveTrade(ctx, bins)).rejects.toMatchObject({
    code: 'money',
    message:
      'A scope carries no prices — they live in the estimate. Remove: "Allow $2,000 for bins" (Demolition: narrative)',
    detail: [{ where: 'Demolition: narrative', line: 'Allow $2,000 for bins' }],
  })
  expect((await loadScope(ctx)).scope).toBeNull()
  await saveTrade(ctx, { ...bins, narrative: 'Provisional allowance $2,000 for bins' })

  const outsider = { ...firm.as('outsider'), projectId: ctx.projectId }
  await expect(ensureScope(outsider)).rejects.toMatchObject({
    name: 'ScopeError',
    code: 'not_found',
    message: 'Project not found in this organisation.',
  })
})

test('gaps are decided, then the trade is confirmed', async () => {
  const ctx = await job()
  await saveTrade(
    ctx,
    trade('Roofing', [
      { kind: 'gap', text: 'Gutters' },
      { kind: 'priced', text: 'Sheets' },
    ]),
  )
  const [gutters, sheets] = await itemsOf(ctx)
  if (!gutters || !sheets) throw new Error('no items')
  await expect(confirmTrade(ctx, 'Tiling')).rejects.toThrow('There is no drafted scope for Tiling.')
  await expect(confirmTrade(ctx, 'Roofing')).rejects.toMatchObject({ message: 'Decide these first: Gutters' })
  await expect(decideGap(ctx, gutters.id, 'custom', ' ')).rejects.toThrow('Write your answer for "Other".')
  await expect(decideGap(ctx, gutters.id, 'exclude', 'saves $90')).rejects.toThrow('"saves $90" (This gap: gap detail)')
  await expect(decideGap(ctx, sheets.id, 'exclude')).rejects.toMatchObject({ code: 'not_found' })

  await decideGap(ctx, gutters.id, 'exclude', ' ')
  const { data } = await firm.admin.from('project_scope_items').select().eq('id', gutters.id).single()
  expect(data).toMatchObject({ decision: 'exclude', decision_note: null, decided_by: ctx.userId })
  await confirmTrade(ctx, '2. roofing')
  expect((await loadScope(ctx)).draft.trades[0]?.status).toBe('confirmed')
  await decideGap(ctx, gutters.id)
  expect((await itemsOf(ctx))[0]?.decision).toBeNull()

  await saveTrade(ctx, trade('Fencing', []))
  await expect(confirmTrade(ctx, 'Fencing')).rejects.toThrow('Fencing has nothing in scope yet')
})

test('trades are put in another order', async () => {
  const ctx = await job()
  const ids: string[] = []
  for (const [sort_order, name] of ['A', 'B', 'C'].entries()) {
    ids.push((await saveTrade(ctx, trade(name, [], { sort_order }))).tradeId)
  }
  const [a = '', b = '', c = ''] = ids
  expect(await reorderTrades(ctx, [c, 'not-here', a, c])).toEqual({ moved: 3 })
  expect((await loadScope(ctx)).draft.trades.map(({ id }) => id)).toEqual([c, a, b])
  expect(await reorderTrades(ctx, [c, a])).toEqual({ moved: 0 })
})

test('the drafter leaves a section alone that a person wrote', async () => {
  const ctx = await job()
  await saveSection(ctx, { key: 'safety', body: 'Draft', source: 'ai' })
  await saveSection(ctx, { key: 'safety', body: 'Fence first', bullets: ['Gate'], source: 'user' })
  await saveSection(ctx, { key: 'safety', body: 'Redraft', source: 'ai' })
  expect((await loadScope(ctx)).draft.sections).toEqual([
    { key: 'safety', heading: null, body: 'Fence first', bullets: ['Gate'], rows: [], source: 'user', edited: true },
  ])
})

test('the estimate that a scope must cover, of more than 1000 lines', async () => {
  const ctx = await job()
  const { projectId: project_id } = ctx
  await firm.add('estimate_sections', { project_id, name: 'Framing' })
  await firm.add('estimate_sections', { project_id, name: 'Pool', is_excluded: true })
  const line = (more: object) => ({ project_id, section: 'Framing', approval_status: 'approved', ...more })
  const lines = [
    ...Array.from({ length: 1100 }, (_, at) => line({ description: `Line ${at}`, sort_order: at })),
    line({ approval_status: null }),
    line({ approval_status: 'pending' }),
    line({ is_excluded: true }),
    line({ line_kind: 'discount' }),
  ]
  for (const row of lines.slice(1100)) await firm.add('estimate_items', row)
  expect((await firm.admin.from('estimate_items').insert(lines.slice(0, 1100))).error).toBeNull()
  const estimate = await estimateForScope(ctx)
  expect(estimate.sections.map(({ name }) => name)).toEqual(['Framing'])
  expect(estimate.lines).toHaveLength(1100)
  expect(estimate.lines[1099]).toMatchObject({ section: 'Framing', description: 'Line 1099' })
})

test('a database without notes on decisions', async () => {
  const ctx = await job()
  const older = createClient<Schema>('http://local.test', firm.publicKey, {
    accessToken: async () => firm.token('manager'),
    global: {
      fetch: async (input, init) => {
        const { href, pathname, search } = new URL(String(input))
        if (`${href}${init?.body}`.includes('decision_note')) {
          return Response.json({ code: '42703', message: 'column decision_note does not exist' }, { status: 400 })
        }
        return firm.fetch(pathname + search, init)
      },
    },
    realtime: { transport: class {} as never },
  })
  const old = { ...ctx, db: older }
  await saveTrade(old, trade('Tiling', [{ kind: 'gap', text: 'Grout', decision: 'exclude', decision_note: 'later' }]))
  const [grout] = await itemsOf(old)
  expect(grout).toMatchObject({ decision: 'exclude', decision_note: null })
  await decideGap(old, grout?.id ?? '', 'by_others')
  expect((await itemsOf(old))[0]?.decision).toBe('by_others')
  await expect(decideGap(old, grout?.id ?? '', 'custom', 'Ask Ann')).rejects.toThrow(
    'Writing your own answer needs a database update that is not applied yet. Pick one of the six decisions for now.',
  )
})

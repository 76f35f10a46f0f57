import { expect, test } from 'vitest'
import { diffRevisions } from '@/domain/estimates/revisions/revision-diff'
import { buildRevisionSnapshot, normaliseRevisionSnapshot } from '@/domain/estimates/revisions/revision-snapshot'

const project = { original_margin_pct: 10, labour_margin_pct: null }
const framing = { id: 'a', section: 'Framing', description: 'Studs', qty: 2, mat_rate: 50, approval_status: 'approved' }
const now = new Date('2026-03-05T04:12:09.512Z')

test('a snapshot keeps what a revision is made of, and totals all of it', () => {
  const snapshot = buildRevisionSnapshot({
    items: [
      framing,
      { section: 'Framing', qty: 1, mat_rate: 30, approval_status: 'pending', total: 30 },
      { section: 'Framing', qty: 1, mat_rate: 999, is_excluded: true },
      { section: null, qty: 1, mat_rate: 999 },
    ],
    sections: [{ id: 'x', name: 'Framing', margin_pct: 20, labour_margin_pct: null }, { name: '' }],
    project,
    now,
  })
  expect(snapshot).toMatchObject({
    taken_at: '2026-03-05T04:12:09.512Z',
    meta: { source: 'manual' },
    totals: { lines: 4, approved_lines: 3, cost_ex_gst: 130, sell_ex_gst: 156, approved_sell_ex_gst: 120 },
  })
  expect(snapshot.sections).toEqual([{ name: 'Framing', margin_pct: 20, labour_margin_pct: null }])
  expect(Object.keys(snapshot.items[1] ?? {})).toEqual(['id', 'section', 'qty', 'mat_rate', 'approval_status', 'total'])
  expect(snapshot.items[1]?.id).toBeNull()
  expect(buildRevisionSnapshot({ project })).toMatchObject({ items: [], sections: [], totals: { lines: 0 } })
})

test.each([
  ['a bare list', [framing], 0],
  ['nothing', null, 0],
  ['an older document', { v: 1, items: [framing], sections: [], created_at: '2025-01-02T00:00:00Z' }, 110],
])('%s is rebuilt with the mark-ups of today', (_, stored, sell) => {
  const snapshot = normaliseRevisionSnapshot(stored, { project, created_at: '2025-06-01T00:00:00Z' })
  expect(snapshot).toMatchObject({
    v: 2,
    meta: { source: 'manual', legacy: true },
    project,
    totals: { sell_ex_gst: sell },
  })
  expect(snapshot.taken_at).toBe(sell ? '2025-01-02T00:00:00.000Z' : '2025-06-01T00:00:00.000Z')
})

test('what a stored snapshot says holds, and what it lacks is filled in', () => {
  const stored = { v: 2, items: [framing], project: { original_margin_pct: '10' }, totals: { sell_ex_gst: 99 } }
  expect(normaliseRevisionSnapshot({ ...stored, meta: { source: 'won' } }, { created_at: 'then' })).toEqual({
    v: 2,
    taken_at: 'then',
    meta: { source: 'won' },
    project,
    sections: [],
    items: [framing],
    totals: { lines: 1, approved_lines: 1, cost_ex_gst: 100, sell_ex_gst: 99, approved_sell_ex_gst: 110 },
  })
  expect(normaliseRevisionSnapshot(stored)).toMatchObject({ taken_at: '', meta: { source: 'manual' } })
})

test.each([
  [{ qty: 2.004, total_direct_cost: 100 }, []],
  [{ qty: 2.01 }, ['qty', 'cost_ex_gst']],
  [{ labour_hrs: 0 }, []],
  [{ section: 'FRAMING' }, ['section']],
  [{ approval_status: 'pending' }, ['approval_status']],
  [{ approval_status: null }, []],
  [{ is_excluded: true }, ['is_excluded']],
])('a line with %j has changed in %j', (change, fields) => {
  const snapshot = (line: object) =>
    buildRevisionSnapshot({ items: [{ ...framing, ...line }], sections: [], project, now })
  const { lines } = diffRevisions(snapshot({}), snapshot(change))
  expect(lines.changed.flatMap((line) => line.fields.map(({ field }) => field))).toEqual(fields)
  expect(lines.unchanged).toBe(fields.length > 0 ? 0 : 1)
})

test('an earlier revision, which kept no line totals, shows no differences of its own', () => {
  const items = [
    framing,
    { id: 'b', section: 'Framing', description: 'Crane', total: 80, tender_adjustment_for: 'Roof' },
  ]
  const now = buildRevisionSnapshot({ items, sections: [], project })
  expect(now.totals.cost_ex_gst).toBe(180)
  expect(now.items[1]).toEqual({ ...items[1] })
  const stored = {
    ...now,
    items: now.items.map(({ total, tender_adjustment_for, ...line }) => line),
    totals: undefined,
  }
  const earlier = normaliseRevisionSnapshot(stored)

  for (const [before, after] of [
    [earlier, now],
    [now, earlier],
  ] as const) {
    expect(diffRevisions(before, after)).toMatchObject({
      totals: { delta_cost_ex_gst: 0, delta_sell_ex_gst: 0, delta_approved_sell_ex_gst: 0 },
      sections: { changed: [] },
      lines: { changed: [], unchanged: 2 },
    })
  }
  const dearer = buildRevisionSnapshot({ items: [framing, { ...items[1], total: 90 }], sections: [], project })
  expect(diffRevisions(now, dearer)).toMatchObject({ totals: { delta_cost_ex_gst: 10 }, lines: { unchanged: 1 } })
})

test('revisions are compared by section as well', () => {
  const before = buildRevisionSnapshot({
    items: [framing, { id: 'b', section: 'Pool', description: 'Pump', qty: 1, mat_rate: 10 }],
    sections: [{ name: 'Framing', margin_pct: 10 }],
    project,
  })
  const after = buildRevisionSnapshot({
    items: [framing, { id: 'c', section: 'Fence', description: 'Palings', qty: 1, mat_rate: 20 }],
    sections: [{ name: 'Framing', margin_pct: 20 }],
    project: { original_margin_pct: 0 },
  })
  expect(diffRevisions(before, after)).toMatchObject({
    totals: { delta_cost_ex_gst: 10, delta_sell_ex_gst: 19, delta_approved_sell_ex_gst: 19 },
    sections: {
      added: [{ name: 'Fence', before: null, after: { lines: 1, cost_ex_gst: 20, sell_ex_gst: 20 } }],
      removed: [{ name: 'Pool', after: null, delta_sell_ex_gst: -11 }],
      changed: [{ name: 'Framing', before: { margin_pct: 10 }, after: { margin_pct: 20 }, delta_sell_ex_gst: 10 }],
    },
    lines: { added: [{ id: 'c', description: 'Palings' }], removed: [{ id: 'b' }], changed: [], unchanged: 1 },
    project_margins_changed: true,
  })
})

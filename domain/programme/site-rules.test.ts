import { describe, expect, test } from 'vitest'
import { holdPointDue, holdPointLateWeek, holdPointUrgency } from '@/domain/programme/hold-points'
import { holdPointsForItp, itpRelease } from '@/domain/programme/itp-release'
import {
  clientSelectionState,
  latestSelectionPick,
  normaliseSelectionOptions,
  readSelectionOptions,
} from '@/domain/programme/selections'
import { type DueOrder, planSiteDue, type SiteDueInput } from '@/domain/programme/site-due'

describe('a hold point', () => {
  test.each([
    [14, null],
    [15, 0],
    [17.9, 0],
    [18, null],
    [21, null],
    [22, 1],
    [29, 2],
    [Number.NaN, null],
    [Number.POSITIVE_INFINITY, null],
  ])('%s days late is brought up in week %s', (days, week) => expect(holdPointLateWeek(days)).toBe(week))

  test.each([
    ['2026-03-01', true, 'started'],
    [null, false, 'later'],
    ['2026-03-05', false, 'late'],
    ['2026-03-06', false, 'today'],
    ['2026-03-09', false, 'tomorrow'],
    ['2026-03-10', false, 'later'],
  ])('due %s, started %s, is %s on a Friday', (due, started, urgency) =>
    expect(holdPointUrgency({ due, started }, '2026-03-06', '2026-03-09')).toBe(urgency),
  )

  test('is due on its own day, or when its task starts', () => {
    const task = { start_date: '2026-03-16' }
    expect(holdPointDue({ need_by: '2026-03-12T00:00:00Z' }, task)).toBe('2026-03-12')
    expect(holdPointDue({ need_by: 'before the pour' }, task)).toBe('2026-03-16')
    expect(holdPointDue({}, null)).toBeNull()
  })
})

describe('an ITP', () => {
  const signed = { inspector: 'Patrick', date: '2026-03-10', signature: 'x' }
  const point = { key: 'point', type: 'hold_point' }
  const rows = { key: 'rows', type: 'group', fields: [point, { key: 'cover', type: 'pass_fail', label: 'Cover' }] }
  test.each([
    ['all signed off', [point], { point: signed }, 'released'],
    ['a time after the day', [point], { point: { ...signed, date: '2026-03-10T09:00' } }, 'unsigned'],
    ['no signature', [point], { point: { ...signed, signature: '' } }, 'unsigned'],
    ['none needed', [{ ...point, require_signature: false }], { point: { ...signed, signature: null } }, 'released'],
    ['a question not asked', [{ ...point, show_if: { key: 'a' } }], { point: {} }, 'no_hold_point'],
    ['a question asked', [{ ...point, show_if: { key: 'a' } }], { point: signed }, 'released'],
    ['one row unsigned', [rows], { rows: [{ point: signed }, {}] }, 'unsigned'],
    [
      'one row failed',
      [point, rows],
      { point: signed, rows: [{ point: signed, cover: { result: 'fail' } }] },
      'failed',
    ],
    ['a key that every object has', [{ ...point, key: 'constructor' }], {}, 'unsigned'],
    ['no schema', null, 'no answers', 'no_hold_point'],
  ])('with %s', (_, fields, answers, outcome) => expect(itpRelease({ fields }, answers).outcome).toBe(outcome))

  test('names what failed, and releases the hold points that wait for it', () => {
    const failed = itpRelease({ fields: [rows] }, { rows: [{ cover: { result: 'fail' } }, { point: signed }] })
    expect(failed).toEqual({ outcome: 'failed', hold_points: 2, released: 1, failed_items: ['Cover'] })

    const response = {
      status: 'approved',
      schema_snapshot: { fields: [point] },
      answers: { point: signed },
      project_id: 'job',
      template_id: 'slab',
    }
    const waiting = { kind: 'inspection', status: 'open', project_id: 'job', form_template_id: 'slab' }
    const others = [{ kind: 'selection' }, { status: 'waived' }, { project_id: 'x' }, { form_template_id: null }]
    const constraints = [waiting, ...others.map((other) => ({ ...waiting, ...other }))]
    expect(holdPointsForItp(response, constraints)).toEqual({ outcome: 'released', matches: [waiting] })
    expect(holdPointsForItp({ ...response, template_id: null }, constraints).matches).toEqual([])
    expect(holdPointsForItp({ ...response, status: 'draft' }, constraints)).toEqual({
      outcome: 'not_filed',
      matches: [],
    })
  })
})

describe('a client selection', () => {
  test('takes its options as typed, and keeps the ids of those it had', () => {
    const current = [{ id: 'white', label: 'White  ' }]
    const options = normaliseSelectionOptions(`Grey\r\n\n  WHITE \nGrey  \ngrey\n${'x'.repeat(130)}`, current)
    expect(options.map(({ label }) => label)).toEqual(['Grey', 'WHITE', 'x'.repeat(120)])
    expect(options.map(({ id }) => id)).toEqual([expect.stringMatching(/^[0-9a-f]{8}$/), 'white', expect.any(String)])
    const many = normaliseSelectionOptions(Array.from({ length: 13 }, (_, at) => ({ label: `Tile ${at}` })))
    expect(new Set(many.map(({ id }) => id)).size).toBe(12)
    expect(normaliseSelectionOptions(7)).toEqual([])
    expect(readSelectionOptions([{ id: ' a ', label: 'A' }, { id: 'b', label: ' ' }, null, 'c'])).toEqual([
      { id: 'a', label: 'A' },
    ])
  })

  const asked = '2026-03-02T00:00:00Z'
  test.each([
    ['open', null, 'pending', null],
    ['open', asked, null, 'to_choose'],
    ['open', asked, 'pending', 'chosen'],
    ['open', asked, 'returned', 'choose_again'],
    ['cleared', asked, 'confirmed', 'confirmed'],
    ['cleared', asked, 'returned', 'settled'],
    ['waived', asked, 'confirmed', null],
  ])('%s, asked %s, with a pick %s, shows the client %s', (status, client_asked_at, pick, state) =>
    expect(clientSelectionState({ status, client_asked_at }, pick === null ? null : { status: pick })).toBe(state),
  )

  test('goes by the latest pick that counts', () => {
    const [old, first, twin, gone] = [
      { status: 'returned', created_at: '2026-03-01' },
      { status: 'pending', created_at: '2026-03-02' },
      { status: 'confirmed', created_at: '2026-03-02' },
      { status: 'superseded', created_at: '2026-03-03' },
    ]
    expect(latestSelectionPick([old, first, twin, gone])).toBe(first)
    expect(latestSelectionPick([gone])).toBeNull()
  })
})

describe('due on site on Monday 9 March', () => {
  const due = (input: Partial<SiteDueInput>) =>
    planSiteDue({ from: '2026-03-09', through: '2026-03-09', today: '2026-03-08', tasks: [], ...input })
  const order = (id: string, values: Partial<DueOrder>): DueOrder => ({
    id,
    status: 'issued',
    order_type: 'purchase_order',
    ...values,
  })

  test('are deliveries, the late ones first', () => {
    const { deliveries } = due({
      orders: [
        order('today', { due_date: '2026-03-09', section: ' Tiles ', assignee_id: 'yard' }),
        order('friday', { need_by_date: '2026-03-06', scope: `${'a'.repeat(71)}\nsecond line` }),
        order('just in reach', { due_date: '2026-02-23', scope: 'b'.repeat(70) }),
        order('too old', { due_date: '2026-02-22' }),
        order('delivered', { due_date: '2026-03-09', delivered_date: '2026-03-06' }),
        order('a subcontract', { due_date: '2026-03-09', order_type: 'subcontract', assignee_type: 'company' }),
        order('done', { due_date: '2026-03-09', status: 'completed' }),
      ],
      suppliers: new Map([['yard', 'Stringybark']]),
    })
    expect(
      deliveries.map(({ order_id, title, days_late, supplier }) => [order_id, title, days_late, supplier]),
    ).toEqual([
      ['just in reach', 'b'.repeat(70), 14, null],
      ['friday', `${'a'.repeat(67)}…`, 3, null],
      ['today', 'Tiles', 0, 'Stringybark'],
    ])
  })

  test('are inspections and the hold points of unfinished tasks', () => {
    const gate = { is_gate: true, start_date: '2026-03-09', status: 'not_started' }
    const { inspections, hold_points } = due({
      tasks: [
        { id: 'slab', name: 'Slab inspection', ...gate },
        { id: 'late', ...gate, start_date: '2026-02-27' },
        { id: 'done', ...gate, completion_pct: 100 },
        { id: 'pour', name: 'Pour', start_date: '2026-03-09', status: 'In_progress' },
      ],
      constraints: ['slab', 'late', 'done', 'pour', 'elsewhere'].map((task_id) => ({
        id: `of ${task_id}`,
        task_id,
        kind: 'inspection',
        status: 'open',
        description: ' ',
      })),
    })
    expect(inspections).toEqual([
      { task_id: 'late', name: 'Inspection', date: '2026-02-27', late: true },
      { task_id: 'slab', name: 'Slab inspection', date: '2026-03-09', late: false },
    ])
    expect(hold_points.map(({ constraint_id, urgency }) => [constraint_id, urgency])).toEqual([
      ['of pour', 'started'],
      ['of late', 'late'],
      ['of slab', 'tomorrow'],
    ])
    expect(hold_points[0]).toMatchObject({ task_name: 'Pour', description: 'Inspection', due: '2026-03-09' })
  })

  test('are open questions that hold up the programme, whenever they are due', () => {
    const rfi = (rfi_number: string, response_required_by: string | null, status = 'Open') => ({
      id: rfi_number,
      rfi_number,
      status,
      response_required_by,
      impact_on_programme: true,
    })
    const { rfis } = due({
      rfis: [
        rfi('RFI-10', null),
        rfi('RFI-2', null),
        rfi('RFI-3', '2026-05-01'),
        rfi('RFI-4', '2026-01-01'),
        rfi('RFI-5', null, 'closed'),
        { ...rfi('RFI-6', null), impact_on_programme: false },
      ],
    })
    expect(rfis.map(({ number, late }) => [number, late])).toEqual([
      ['RFI-4', true],
      ['RFI-3', false],
      ['RFI-2', false],
      ['RFI-10', false],
    ])
    expect(rfis[0]).toMatchObject({ subject: 'RFI', days_late: 67, to: null })
  })
})

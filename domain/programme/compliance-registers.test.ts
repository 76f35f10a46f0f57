import { expect, test } from 'vitest'
import {
  dueForRender,
  isRegisterDocType,
  REGISTER_STALE_EVENT_TYPES,
  type RegisterState,
  registerDocTypesForEvent,
} from '@/domain/programme/compliance-registers'
import { isLockedRevision, seriesChain } from '@/domain/programme/register-revisions'

test('a register is known by its exact word', () => {
  expect(isRegisterDocType('incident_register')).toBe(true)
  for (const value of [null, undefined, '', 'Incident_register']) expect(isRegisterDocType(value)).toBe(false)
})

test.each([
  ['ops.site.signed_in', {}, ['site_signin_register', 'induction_register', 'swms_register']],
  ['ops.site.swms_acknowledged', {}, ['swms_register', 'site_signin_register']],
  ['ops.form.submitted', undefined, ['incident_register']],
  ['ops.form.submitted', { form_type: 'induction' }, ['induction_register']],
  ['ops.form.response_status_changed', { form_type: 'checklist' }, []],
  ['compliance.expired', {}, ['swms_register']],
  ['compliance.identity_changed', {}, []],
  ['project.tender.lost', {}, []],
])('%s of %j makes %j out of date', (type, payload, registers) => {
  expect(registerDocTypesForEvent(type, payload)).toEqual(registers)
})

test('every event that is listened for makes some register out of date', () => {
  expect(REGISTER_STALE_EVENT_TYPES.filter((type) => registerDocTypesForEvent(type).length === 0)).toEqual([])
})

const NOW = new Date('2026-03-10T10:00:00Z')
const ago = (hours: number) => new Date(NOW.getTime() - hours * 3_600_000).toISOString()
const stale = { mode: 'live', cadence: 'day_close', status: 'active', stale_since: ago(17) }

test.each<[RegisterState, boolean, string]>([
  [{ ...stale, status: 'archived', day_closed_at: ago(0) }, false, 'not active'],
  [{ ...stale, mode: 'manual' }, false, 'manual'],
  [{ ...stale, stale_since: ago(20), rendering_at: ago(14 / 60) }, false, 'rendering'],
  [{ ...stale, stale_since: ago(20), rendering_at: ago(-1) }, false, 'rendering'],
  [{ ...stale, stale_since: ago(20), rendering_at: ago(0.25) }, true, 'stale, no day close'],
  [{ mode: 'periodic', cadence: 'weekly', last_rendered_at: ago(6 * 24) }, false, 'periodic, not yet'],
  [{ mode: 'periodic', cadence: 'weekly' }, true, 'periodic weekly'],
  [{ ...stale, stale_since: null }, false, 'current'],
  [{ ...stale, stale_since: 'soon' }, false, 'current'],
  [{ ...stale, cadence: 'hourly', last_rendered_at: ago(59 / 60) }, false, 'stale, rendered within the hour'],
  [{ ...stale, cadence: 'hourly', last_rendered_at: ago(1) }, true, 'stale, hourly'],
  [{ ...stale, cadence: 'weekly', last_rendered_at: ago(24) }, false, 'stale, weekly not yet'],
  [{ ...stale, cadence: 'monthly', last_rendered_at: ago(24) }, true, 'stale, monthly'],
  [stale, false, 'stale, waiting for day close'],
  [{ ...stale, day_closed_at: ago(17.1) }, false, 'stale, waiting for day close'],
  [{ ...stale, status: null, day_closed_at: ago(17) }, true, 'stale, day closed'],
  [{ ...stale, stale_since: ago(18) }, true, 'stale, no day close'],
])('%j: due %s, "%s"', (register, due, reason) => {
  expect(dueForRender(register, NOW)).toEqual({ due, reason })
})

test('revisions stand in the order in which they replaced each other', () => {
  const a = { id: 'a', created_at: ago(3) }
  const b = { id: 'b', supersedes_id: 'a', created_at: ago(2) }
  const c = { id: 'c', supersedes_id: 'b', created_at: ago(1) }
  expect(seriesChain([c, a, b])).toEqual({ ordered: [a, b, c], current: c })

  const deleted = { ...c, deleted_at: ago(0) }
  expect(seriesChain([deleted, a, b])).toEqual({ ordered: [a, b, deleted], current: null })

  const rival = { ...c, id: 'rival', created_at: ago(0.5) }
  const orphan = { id: 'orphan', supersedes_id: 'gone' }
  expect(seriesChain([a, b, rival, c, orphan])).toEqual({ ordered: [orphan, a, b, c, rival], current: rival })

  const loop = [
    { id: 'x', supersedes_id: 'y' },
    { id: 'y', supersedes_id: 'x' },
  ]
  expect(seriesChain(loop)).toEqual({ ordered: loop, current: null })
  expect(seriesChain([])).toEqual({ ordered: [], current: null })
})

test('a revision of a series is locked once it went out', () => {
  const locked = [
    { series_id: 's', status: 'final' },
    { series_id: 's', status: 'sent' },
  ].map(isLockedRevision)
  expect(locked).toEqual([true, true])
  expect([{ status: 'final' }, { series_id: 's', status: 'draft' }].map(isLockedRevision)).toEqual([false, false])
})

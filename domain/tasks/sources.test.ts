import { expect, test } from 'vitest'
import {
  cleanTaskSource,
  clientReviewSources,
  plannerAreaResolutionFor,
  taskResolutionFor,
  taskSourceForEvent,
  taskSourceForSubject,
  taskSourceKey,
} from '@/domain/tasks/sources'

test.each([
  [
    { kind: ' RFI ', id: ' 7 ' },
    { kind: 'rfi', id: '7' },
  ],
  [
    { kind: 'rfi', id: 7 },
    { kind: 'rfi', id: '7' },
  ],
  [
    { kind: `a${'b'.repeat(40)}`, id: '7' },
    { kind: `a${'b'.repeat(40)}`, id: '7' },
  ],
  [{ kind: `a${'b'.repeat(41)}`, id: '7' }, null],
  [{ kind: 'r', id: '7' }, null],
  [{ kind: '1rfi', id: '7' }, null],
  [{ kind: 'rfi', id: 'x'.repeat(201) }, null],
  [{ kind: 'rfi' }, null],
  ['rfi:7', null],
])('the source %j', (given, source) => {
  expect(cleanTaskSource(given)).toEqual(source)
})

test('a source comes from what an event is about, else from its payload', () => {
  expect(taskSourceForSubject('tender_submission', 't1')).toEqual({ kind: 'tender', id: 't1' })
  expect(taskSourceForSubject('constructor', 't1')).toBeNull()
  expect(taskSourceForSubject('rfi', '  ')).toBeNull()
  const payload = { rfi_id: ' ', variation_id: ' v1 ', defect_id: 'd1' }
  expect(taskSourceForEvent({ type: 'x', subject_type: 'lead', subject_id: 'l1', payload })).toEqual({
    kind: 'lead',
    id: 'l1',
  })
  expect(taskSourceForEvent({ type: 'x', subject_type: 'house', subject_id: 'h1', payload })).toEqual({
    kind: 'variation',
    id: 'v1',
  })
  expect(taskSourceForEvent({ type: 'x', payload: null })).toBeNull()
})

test('an event closes the task of what it settles', () => {
  const answered = {
    source: { kind: 'rfi', id: 'r1' },
    status: 'done',
    note: 'Closed by Tarnel: the RFI has its answer.',
  }
  const type = 'project.rfi.responded'
  expect(taskResolutionFor({ type, subject_id: 's1', payload: { rfi_id: 'r1' } })).toEqual(answered)
  expect(taskResolutionFor({ type, subject_id: 'r1', payload: {} })).toEqual(answered)
  expect(taskResolutionFor({ type, payload: {} })).toBeNull()
  expect(taskResolutionFor({ type: 'project.rfi.sent', payload: { rfi_id: 'r1' } })).toBeNull()
  expect(taskResolutionFor({ type: 'project.claim.voided', payload: { claim_id: 'c1' } })?.status).toBe('dismissed')
})

test("an approved scope closes the planner's tasks of that area", () => {
  const type = 'project.scope.approved'
  expect(plannerAreaResolutionFor({ type, payload: { project_id: ' p1 ' } })).toEqual({
    projectId: 'p1',
    area: 'scope',
    status: 'done',
    note: 'Closed by Tarnel: the scope of works is approved.',
  })
  expect(plannerAreaResolutionFor({ type, payload: {} })).toBeNull()
})

test('a client review has three sources', () => {
  expect(clientReviewSources('r1').map(taskSourceKey)).toEqual([
    'client_review:r1',
    'client_review:r1:dlp_end',
    'client_review_ask:r1',
  ])
})

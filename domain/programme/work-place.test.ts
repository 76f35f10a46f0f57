/*
 * Checks the small rules around a programme task: where its work is done, what a glance at the
 * list tells, how a typed party becomes a stored code and is shown again, and how a write carries
 * its maker. Where lateness is tested, today's date is passed in, so the result doesn't depend on
 * the day of the run.
 */
import { describe, expect, test } from 'vitest'
import { glance } from '@/domain/programme/glance'
import {
  IDENTIFIED_BY_CHOICES,
  RESPONSIBLE_CHOICES,
  shownIdentifiedBy,
  shownResponsible,
  storedIdentifiedBy,
  storedResponsible,
} from '@/domain/programme/party-codes'
import { taskWorkPlace } from '@/domain/programme/work-place'
import { isMissingAttributionColumn, withoutWriteSource, withWriteSource } from '@/domain/programme/write-source'

// The order of the word lists decides: "Fabricate and install balustrade" fits both site and
// workshop, and site is tried first. "Windows ordered" and "Reinstall" match no list and fall to
// the default, site. The double space still reads as "design compliance", which keeps it out of
// the office, and "Floating" is no buffer because "float" must be a whole word.
test.each([
  ['Install kitchen', 'site'],
  ['Reinstall', 'site'],
  ['Kitchen manufacture', 'workshop'],
  ['Fabricate and install balustrade', 'site'],
  ['CNC cutting', 'workshop'],
  ['Shop drawings', 'office'],
  ['Order windows', 'office'],
  ['Windows ordered', 'site'],
  ['Design', 'office'],
  ['Design  compliance certificate', 'site'],
  ['O&M manuals', 'office'],
  ['As-builts', 'office'],
  ['Set-out and layout', 'site'],
  ['Float', 'milestone'],
  ['Floating floor', 'site'],
])('%s is work for the %s', (name, place) => expect(taskWorkPlace({ name })).toBe(place))

// The name alone would mean site, so every result shows an earlier rule winning: gate over
// council, council over phase, phase over name.
test('flags, party and phase come before the name', () => {
  const name = 'Install'
  expect(taskWorkPlace({ name, is_gate: true, responsible: 'council' })).toBe('milestone')
  expect(taskWorkPlace({ name, responsible: 'council', phase: 'procurement' })).toBe('others')
  expect(taskWorkPlace({ name, phase: 'joinery_manufacture' })).toBe('workshop')
})

describe('glance', () => {
  const task = (values: object) => ({
    id: 'a',
    name: 'Frame',
    phase: null,
    trade: null,
    responsible: null,
    start_date: null,
    end_date: null,
    status: 'in_progress',
    completion_pct: null,
    duration_days: null,
    is_milestone: null,
    is_gate: null,
    ...values,
  })

  test('what is on now, what comes next, what is late', () => {
    const today = '2026-03-10'
    const tasks = [
      task({ id: 'now', start_date: today }),
      task({ id: 'late', start_date: '2026-03-02', end_date: '2026-03-09' }),
      task({ id: 'late in the workshop', name: 'Manufacture', start_date: '2026-03-02', end_date: '2026-03-09' }),
      task({ id: 'later', start_date: '2026-03-20' }),
      task({ id: 'next', start_date: '2026-03-12' }),
      task({ id: 'as early', start_date: '2026-03-12' }),
      task({ id: 'done', start_date: '2026-03-02', end_date: '2026-03-09', completion_pct: 100 }),
      task({ id: 'undated' }),
      task({ id: 'gate', is_gate: true, end_date: '2026-03-09' }),
    ]
    const seen = glance(tasks, today)
    // The gate is left out, so 8 of the 9 tasks count. Two are unfinished and past their end. One
    // finished task of eight is 12.5 percent, rounded to 13. "next" and "as early" start on the
    // same day, and the first in the list wins.
    expect(seen).toMatchObject({ total: 8, late: 2, next: { id: 'next' }, pct: 13 })
    expect(seen?.now.map(({ id }) => id)).toEqual(['now'])
  })

  test('progress counts by length, and buffers are no work', () => {
    // The task without a length weighs 1 and its 120 is capped at 100: (4 × 50 + 1 × 100) / 5 =
    // 60.
    const work = [task({ duration_days: 4, completion_pct: 50 }), task({ completion_pct: 120 })]
    expect(glance(work)?.pct).toBe(60)
    expect(glance([task({ name: 'Contingency' }), task({ is_milestone: true })])).toBeNull()
  })
})

describe('party codes', () => {
  test('what people write becomes a code', () => {
    // Case and outer spaces don't matter; unknown words, blanks and values that aren't text become
    // null.
    expect([' Own Crew ', 'In-House', 'Council', 'builder', '  ', 7].map(storedResponsible)).toEqual([
      'org_direct',
      'org_direct',
      'council',
      null,
      null,
      null,
    ])
    expect(['Internal', 'own_crew'].map(storedIdentifiedBy)).toEqual(['org_inspection', null])
    // An unknown stored value is shown as it stands, though the same word would not be stored.
    expect([shownResponsible(''), shownResponsible('builder')]).toEqual([null, 'builder'])
  })

  test('each choice comes back as it was picked', () => {
    // A new choice must map both ways, or its wording changes once it has been saved and read
    // back.
    expect(RESPONSIBLE_CHOICES.map((choice) => shownResponsible(storedResponsible(choice)))).toEqual(
      RESPONSIBLE_CHOICES,
    )
    expect(IDENTIFIED_BY_CHOICES.map((choice) => shownIdentifiedBy(storedIdentifiedBy(choice)))).toEqual(
      IDENTIFIED_BY_CHOICES,
    )
  })
})

test('a write says who made it, and can do without', () => {
  const patch = { status: 'done' }
  const attributed = withWriteSource(patch, 'user', { userId: 'kim' })
  expect(attributed).toEqual({ ...patch, updated_source: 'user', updated_source_label: null, updated_by: 'kim' })
  // The user id is dropped because the source isn't a user.
  expect(withWriteSource(patch, 'agent', { label: 'Plan', userId: 'kim' })).toMatchObject({
    updated_source_label: 'Plan',
    updated_by: null,
  })
  expect(withoutWriteSource(attributed)).toEqual(patch)
  expect(isMissingAttributionColumn({ code: '42703', message: 'no updated_by' })).toBe(true)
  expect(isMissingAttributionColumn({ message: "no 'updated_by' in the Schema Cache" })).toBe(true)
  // Another column is missing here, so sending the write again without its attribution would not
  // help.
  expect(isMissingAttributionColumn({ code: '42703', message: 'column "zone" is missing' })).toBe(false)
  expect(isMissingAttributionColumn(null)).toBe(false)
})

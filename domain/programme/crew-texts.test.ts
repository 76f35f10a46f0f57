import { describe, expect, test } from 'vitest'
import { contactActionFor, contactMessage } from '@/domain/programme/contact-actions'
import {
  crewAssignedSummary,
  crewFirstName,
  crewJobPlace,
  crewMyLink,
  crewTomorrowByWorker,
  crewTomorrowPayload,
  crewTomorrowSummary,
  gsmSafe,
} from '@/domain/programme/crew-texts'
import { clockLabel, dayPhrase } from '@/domain/programme/day-phrases'

const today = '2026-03-04'
const day = '2026-03-05'

test.each([
  ['07:00', '7am'],
  ['07:30', '7:30am'],
  ['12:00', '12pm'],
  ['00:15', '12:15am'],
  ['13:05', '1:05pm'],
])('%s is %s', (time, label) => expect(clockLabel(time)).toBe(label))

test.each([
  ['2026-03-04', 'today'],
  ['2026-03-05', 'tomorrow'],
  ['2026-03-03', 'yesterday'],
  ['2026-03-08', 'on Sunday 8 Mar'],
])('%s is %s on 4 March', (date, phrase) => expect(dayPhrase(date, today)).toBe(phrase))

describe('a text to the crew', () => {
  test('has only characters that a phone sends as one', () => {
    expect(gsmSafe('\u2018a\u2019 \u201cb\u201d \u2013\u00a0c\u2026 é')).toBe(`'a' "b" - c... é`)
    expect([crewFirstName('  Mateo  Silva'), crewFirstName(' '), crewFirstName(null)]).toEqual([
      'Mateo',
      'there',
      'there',
    ])
    expect(crewJobPlace(' House ', ' ')).toBe('House')
    expect(crewAssignedSummary({ name: 'House', address: '1 Sea St', siteStart: '06:30' })).toBe(
      "You're on the crew for House (1 Sea St), and our day on site starts at 6:30am. Scan the QR code at the gate to sign in with your PIN.",
    )
    expect(crewMyLink(' ')).toEqual({ my_url: null, my_line: '' })
  })

  const job = (name: string, tasks: string[], address: string | null = null) => ({
    project_id: name,
    name,
    address,
    tasks,
  })
  test.each([
    [[], ''],
    [[job('House', [])], "You're on site at House tomorrow from 7am."],
    [[job('House', ['a', 'b', 'c'])], "You're on site at House tomorrow from 7am: a, b and c."],
    [[job('House', ['a', 'b', 'c', 'd', 'e'])], "You're on site at House tomorrow from 7am: a, b, c and 2 more."],
    [
      [job('House', ['x'.repeat(40), `${'y'.repeat(36)} ${'y'.repeat(4)}`])],
      `You're on site at House tomorrow from 7am: ${'x'.repeat(40)} and ${'y'.repeat(36)}....`,
    ],
    [
      [job('House', ['a'], '1 Sea St'), job('Shop', []), job('Deck', ['b', 'c'])],
      "You're on site tomorrow from 7am at House (1 Sea St): a; Shop; and Deck: b and c.",
    ],
  ])('says where and what: %#', (jobs, text) =>
    expect(crewTomorrowSummary({ crew_member_id: 'sam', jobs }, { day, today, siteStart: '07:00' })).toBe(text),
  )

  test('joins what a person does on each job', () => {
    const party = (who: 'crew' | 'company', crew_ids: string[], ...names: string[]) => ({
      who,
      crew_ids,
      tasks: names.map((name) => ({ name })),
    })
    const workers = crewTomorrowByWorker([
      {
        projectId: '1',
        name: 'House',
        plan: {
          tomorrow: [
            party('company', ['x'], 'Wiring'),
            party('crew', ['a', 'b'], 'Frame'),
            party('crew', ['a'], 'Frame', 'Roof'),
          ],
        },
      },
      { projectId: '2', name: 'Shop', address: '2 Sea St', plan: { tomorrow: [party('crew', ['a'], 'Doors')] } },
    ])
    const house = { project_id: '1', name: 'House', address: null }
    expect(workers).toEqual([
      {
        crew_member_id: 'a',
        jobs: [
          { ...house, tasks: ['Frame', 'Roof'] },
          { project_id: '2', name: 'Shop', address: '2 Sea St', tasks: ['Doors'] },
        ],
      },
      { crew_member_id: 'b', jobs: [{ ...house, tasks: ['Frame'] }] },
    ])
    const [worker] = workers
    if (!worker) throw new Error('Nobody works tomorrow')
    expect(crewTomorrowPayload({ worker, member: { id: 'a', name: 'Mateo Silva' }, day, today })).toMatchObject({
      person_name: 'Mateo',
      person_phone: '',
      org_name: 'your builder',
      project_id: '1',
      project_ids: ['1', '2'],
      day_label: 'Thu 5 Mar',
      site_start: null,
    })
    const idle = crewTomorrowPayload({ worker: { crew_member_id: 'a', jobs: [] }, member: { id: 'a' }, day, today })
    expect(idle).toMatchObject({ project_id: null, project_name: null, summary: '' })
  })
})

describe('a person expected on site', () => {
  test.each([
    [undefined, today, '07:00', '07:29', 'remind'],
    [undefined, today, '07:00', '07:30', 'check_in'],
    [false, today, null, '08:59', 'remind'],
    [false, today, null, '09:00', 'check_in'],
    [true, today, null, '12:00', null],
    [false, '2026-03-03', null, '12:00', 'missed'],
    [undefined, '2026-03-03', null, '12:00', null],
    [false, day, null, '12:00', 'remind'],
  ])('here %s on %s, site start %s, at %s: %s', (here, date, siteStart, nowLocal, action) =>
    expect(contactActionFor({ here }, date, { today, siteStart, nowLocal })).toBe(action),
  )

  test('is asked in a few words', () => {
    const facts = { date: day, today, job: 'House', orgName: 'Harbour Build' }
    const booked = { ...facts, firstName: 'Ana', work: 'tiling', siteStart: '07:00', confirmUrl: 'https://c.test/1' }
    expect(contactMessage('remind', booked)).toEqual({
      subject: "House — confirming you're on site tomorrow",
      body: "Hi Ana, it's Harbour Build. Just confirming we have you on site at House tomorrow from 7am for tiling. Tap to confirm, or tell us if anything has changed: https://c.test/1",
    })
    expect(contactMessage('remind', facts)?.body).toBe(
      "Hi, it's Harbour Build. Just confirming we have you on site at House tomorrow. Reply YES to confirm, or let us know if anything has changed.",
    )
    expect(contactMessage('missed', { ...facts, date: '2026-03-01' })?.subject).toBe(
      'House — did you make it to site on Sunday 1 Mar?',
    )
    expect(contactMessage('call', facts)).toBeUndefined()
  })
})

import { describe, expect, it, test } from 'vitest'
import { describeStep, normaliseSequenceSteps, validateSequence } from '@/domain/crm/sequences/sequence-check'
import {
  exampleMergeValues,
  mergeFieldsUsed,
  mergeValuesFor,
  renderMerge,
  renderStep,
  sequenceParagraphs,
  usesBookingLink,
} from '@/domain/crm/sequences/sequence-fields'
import { SEQUENCE_STARTERS, sequenceStarter } from '@/domain/crm/sequences/sequence-starters'
import {
  isPackChaseTask,
  recipeYieldsToSequence,
  sequenceLocalDate,
  sequenceStartRefusal,
  sequenceStopReason,
  stepDueAt,
  zonedTimeToUtc,
} from '@/domain/crm/sequences/sequence-timing'

const robin = mergeValuesFor({
  contact: { name: ' Robin Hale ' },
  lead: { title: "Deck for $1 and $& 'n $`" },
  orgName: 'Ward Building Co',
})

describe('tokens', () => {
  test.each([
    ['{{first_name|there}}', 'Robin', []],
    ['{{ First_Name }}', 'Robin', []],
    ['{{company|your team }}', 'your team', []],
    ['{{my_phone|}}', '', []],
    ['{{my_phone}} {{my_phone}}', ' ', ['my_phone']],
    ['{{surname}}{{constructor}}', '', ['surname', 'constructor']],
    ['{{first-name}}', '{{first-name}}', []],
    ['{{job}}', "Deck for $1 and $& 'n $`", []],
  ])('%s', (text, filled, missing) => {
    expect(renderMerge(text, robin)).toEqual({ text: filled, missing })
  })

  it('leaves no gaps where nothing was filled in', () => {
    const body = 'Hi {{company}} \t\nCheers,\n{{business_name}} · {{my_phone|}} '
    expect(renderStep({ subject: 'Quote  for \n {{address}} ', body }, robin)).toEqual({
      subject: 'Quote for',
      body: 'Hi\nCheers,\nWard Building Co ·',
      missing: ['address', 'company'],
    })
  })

  it('finds each field once, and a booking link however it is written', () => {
    expect(mergeFieldsUsed('{{JOB}} {{ first_name | a }} {{job}}')).toEqual(['job', 'first_name'])
    expect(usesBookingLink([{ subject: 'Hi' }, { body: 'See {{ booking_link | call me }}' }])).toBe(true)
    expect(usesBookingLink([{ body: '{{Booking_Link}}' }])).toBe(false)
    expect(usesBookingLink([{ subject: 'booking_link' }])).toBe(false)
  })

  it('keeps a single line break within a paragraph', () => {
    expect(sequenceParagraphs('A\n\n\nB\nC\n\n')).toEqual(['A', 'B\nC'])
  })
})

describe('steps', () => {
  it('are cleaned and put in the order of their days', () => {
    const steps = normaliseSequenceSteps([
      { day: 3, title: ' Ring ', details: 'Ask', kind: 'task', mode: 'draft' },
      { subject: 'Hello' },
      { day: 2.5, kind: 'email', mode: 'send', subject: 'Again', body: 'x' },
      null,
    ])
    expect(steps).toEqual([
      { day: 0, kind: 'email', mode: 'draft', subject: 'Hello', body: '' },
      { day: 0, kind: 'email', mode: 'draft', subject: '', body: '' },
      { day: 3, kind: 'task', mode: 'send', subject: 'Ring', body: 'Ask' },
      { day: 3, kind: 'email', mode: 'send', subject: 'Again', body: 'x' },
    ])
    expect(normaliseSequenceSteps({ 0: {} })).toEqual([])
  })

  const ring = { day: '7', kind: 'task', subject: 'Ring' }
  test.each([
    [
      'a task without a text, an e-mail without a mode',
      [ring, { day: 1, kind: 'email', subject: 'Hi', body: 'x' }],
      [],
    ],
    ['a broken day', [{ ...ring, day: 7.5 }], ['Step 1: the day must be a whole number from 0 to 365.']],
    ['no day', [{ ...ring, day: undefined }], ['Step 1: the day must be a whole number from 0 to 365.']],
    ['a long text', [{ ...ring, body: 'x'.repeat(5001) }], ['Step 1: the message is longer than 5,000 characters.']],
    [
      'nothing at all',
      [ring, {}],
      [
        'Step 2: the day must be a whole number from 0 to 365.',
        'Step 2: choose Email or Task.',
        'Step 2: the email needs a subject.',
      ],
    ],
    [
      'an e-mail with an unknown mode and field',
      [ring, { day: 1, kind: 'email', mode: 'later', subject: '{{surname}}' }],
      [
        'Step 2: choose Send by itself or Draft for me.',
        'Step 2: the email needs a message.',
        "Step 2: {{surname}} isn't something Tarnel can fill in. Use one of {{first_name}}, {{full_name}}, {{company}}, {{job}}, {{address}}, {{my_name}}, {{my_first_name}}, {{my_phone}}, {{business_name}}, {{booking_link}}.",
      ],
    ],
  ])('are checked: %s', (_case, steps, problems) => {
    expect(validateSequence({ name: 'Chase', steps })).toEqual(problems)
  })

  it('must be there, and not too many', () => {
    expect(validateSequence({ name: ' ', steps: 'x' })).toEqual([
      'The sequence needs a name.',
      'A sequence needs at least one step.',
    ])
    expect(validateSequence({ name: 'n'.repeat(81), steps: Array(11).fill({ ...ring, day: -1 }) })).toHaveLength(13)
  })

  it('are told in a line', () => {
    expect(describeStep({ day: 0, kind: 'email', mode: 'draft' })).toBe(
      'Straight away · Email, drafted for you to send',
    )
    expect(describeStep({ day: 14, kind: 'task', mode: 'send' })).toBe('Day 14 · Task for you')
  })
})

it('has starters that can run as they are', () => {
  for (const { name, steps } of SEQUENCE_STARTERS) {
    expect(validateSequence({ name, steps })).toEqual([])
    expect(normaliseSequenceSteps(steps)).toEqual(steps)
    expect(steps.flatMap((step) => renderStep(step, exampleMergeValues()).missing)).toEqual([])
  }
  expect(sequenceStarter('  Quote Chase ')).toBe(sequenceStarter('QUOTE_CHASE'))
  expect(sequenceStarter('  ')).toBeNull()
})

describe('time', () => {
  const friday = '2026-03-13T16:30:00+10:00'
  test.each([
    ['at the start, whatever the day', { startedAt: '2026-03-14T23:00:00+10:00', day: 0 }, '2026-03-14T13:00:00.000Z'],
    ['Saturday goes to Monday', { startedAt: friday, day: 1 }, '2026-03-15T22:00:00.000Z'],
    ['Sunday too', { startedAt: friday, day: 2 }, '2026-03-15T22:00:00.000Z'],
    ['Monday stays', { startedAt: friday, day: 3 }, '2026-03-15T22:00:00.000Z'],
    ['at midnight', { startedAt: friday, day: 3, sendHour: 0 }, '2026-03-15T14:00:00.000Z'],
    ['an unknown zone is UTC', { startedAt: friday, day: 4, timeZone: 'Nowhere/Unknown' }, '2026-03-17T08:00:00.000Z'],
    [
      'clocks go back over the weekend',
      { startedAt: '2026-04-03T12:00:00Z', day: 2, timeZone: 'Australia/Sydney' },
      '2026-04-05T22:00:00.000Z',
    ],
  ])('%s', (_case, step, due) => {
    expect(stepDueAt(step).toISOString()).toBe(due)
  })

  it('reads clocks to the minute and refuses what is no day', () => {
    expect(zonedTimeToUtc('2026-03-16', 8, 'Australia/Adelaide', 45).toISOString()).toBe('2026-03-15T22:15:00.000Z')
    expect(() => zonedTimeToUtc('16 March', 8)).toThrow('Not a date: 16 March')
    expect(sequenceLocalDate(new Date('2026-03-15T14:00:00Z'))).toBe('2026-03-16')
    expect(sequenceLocalDate('2026-03-15T14:00:00Z', 'Nowhere/Unknown')).toBe('2026-03-15')
  })
})

describe('a run', () => {
  test.each([
    [{ leadStage: 'won', repliedSinceStart: true }, 'won'],
    [{ leadStage: 'lost', repliedSinceStart: true }, 'lost'],
    [{ leadStage: 'lost', runsOnLost: true, repliedSinceStart: true, bounced: true }, 'replied'],
    [{ leadStage: 'lost', runsOnLost: true, bounced: true }, 'bounced'],
    [{ hasEmailStepsLeft: true, toEmail: 'robin' }, 'no_email'],
    [{ hasEmailStepsLeft: true, toEmail: 'robin@hale.test' }, null],
    [{ leadStage: 'negotiation', hasEmailStepsLeft: false }, null],
  ] as const)('%o stops as %s', (run, reason) => {
    expect(sequenceStopReason(run)).toBe(reason)
  })

  it('starts on open leads, and a check-back also on a lost one', () => {
    expect(sequenceStartRefusal({ leadTitle: ' ', leadStage: 'won' })).toBe(
      '"This lead" is already won. A sequence is for a lead that is still open.',
    )
    expect(sequenceStartRefusal({ leadTitle: 'Deck', leadStage: 'lost', starterKey: 'quote_chase' })).toMatch(
      /^"Deck" is already lost\. Only a check-back/,
    )
    expect(sequenceStartRefusal({ leadStage: 'lost', starterKey: ' REENGAGE_LOST ' })).toBeNull()
    expect(sequenceStartRefusal({ leadStage: 'on_hold' })).toBeNull()
  })

  it('makes the follow-ups of the quote pack step aside', () => {
    expect(recipeYieldsToSequence('quote-follow-ups', 'chase-on-quote-stale')).toBe(true)
    expect(recipeYieldsToSequence('quote-follow-ups', '')).toBe(false)
    expect(
      ['Quote chase — Hale kitchen', ' final follow-up – fit-out', 'Quote chase-Hale', null].map(isPackChaseTask),
    ).toEqual([true, true, false, false])
  })
})

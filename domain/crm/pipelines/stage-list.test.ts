import { describe, expect, test } from 'vitest'
import type { LeadStage } from '@/domain/crm/pipelines/lead-stages'
import {
  normaliseStages,
  type ProposedStage,
  STAGE_PRESETS,
  stageOrderWarnings,
  stagePreset,
  validateStages,
} from '@/domain/crm/pipelines/stage-list'

const stage = (name: string, behaves_like: LeadStage, more: Partial<ProposedStage> = {}): ProposedStage => ({
  name,
  behaves_like,
  ...more,
})

const enquiry = stage('Enquiry', 'enquiry')
const won = stage('Won', 'won')
const lost = stage('Lost', 'lost')
const closing = [won, lost]

const BEHAVIOURS =
  'New enquiry, Meeting or site visit, Pricing, Price with the client, Agreeing terms, Won, Lost, On hold'

describe('checking', () => {
  const thirteen = Array.from({ length: 13 }, (_, place) =>
    stage(`Step ${place}`, 'enquiry', place === 0 ? { phase: 'before' } : {}),
  )

  test.each<[string, unknown, string[]]>([
    ['no list', null, ['A pipeline needs stages.']],
    ['an empty list', [], ['A pipeline needs stages.']],
    [
      'a stage without a name or a behaviour',
      [{ name: ' ', behaves_like: 'offer' }],
      [
        'Stage 1 needs a name.',
        `Stage 1: choose what it behaves like (${BEHAVIOURS}).`,
        'A pipeline needs at least one working stage before Won.',
        'A pipeline needs a Won stage.',
        'A pipeline needs a Lost stage.',
      ],
    ],
    [
      'no stage at all in the list',
      [null, enquiry, ...closing],
      ['Stage 1 needs a name.', `Stage 1: choose what it behaves like (${BEHAVIOURS}).`],
    ],
    [
      'the same name twice',
      [stage('Quote', 'estimating'), stage(' quote ', 'estimating'), ...closing],
      ['Two stages are called "quote". Stage names must differ.'],
    ],
    [
      'too many working stages',
      [...thirteen, ...closing],
      ['A pipeline can have up to 12 working stages; this has 13.'],
    ],
    [
      'customers after the win',
      [
        enquiry,
        ...closing,
        stage('Onboarding', 'won', { phase: 'after_win' }),
        stage('Churned', 'won', { phase: 'after_win', ends_relationship: true }),
      ],
      [],
    ],
    [
      'a second Won stage',
      [enquiry, ...closing, stage('Onboarding', 'won')],
      [
        'A pipeline has one Won stage; this has 2. Stages after the win (Onboarding, Churned) are set to come after it.',
      ],
    ],
    ['two Lost stages', [enquiry, ...closing, stage('Disqualified', 'lost')], []],
    [
      'two On hold stages',
      [enquiry, ...closing, stage('Paused', 'on_hold'), stage('Later', 'on_hold')],
      ['A pipeline has at most one On hold stage.'],
    ],
  ])('%s', (_, list, messages) => {
    expect(validateStages(list)).toEqual(messages)
  })

  test.each<[object, string[]]>([
    [{ name: 'x'.repeat(41) }, [`"${'x'.repeat(41)}" is longer than 40 characters.`]],
    [{ phase: 'later' }, ['"Next": "later" is not before, during or after the win.']],
    [{ role: 'boss' }, ['"Next": "boss" is not a stage role.']],
    [
      { behaves_like: 'lost', phase: 'after_win' },
      ['"Next": a stage after the win counts as Won (the customer\'s win stays a win).'],
    ],
    [
      { behaves_like: 'lost', phase: 'before', response_clock: true },
      [
        '"Next": a stage before the first contact is a working stage.',
        '"Next": the response clock starts when a lead is first in touch, so a stage before that can\'t run it.',
      ],
    ],
    [{ ends_relationship: true }, ['"Next": only a stage after the win can end the relationship.']],
    [{ colour: 'pink' }, ['"Next": "pink" is not a stage colour.']],
    [{ probability_pct: 50.5 }, ['"Next": likelihood must be a whole number from 0 to 100.']],
    [{ probability_pct: '50' }, ['"Next": likelihood must be a whole number from 0 to 100.']],
    [{ rotting_days: 0 }, ['"Next": days before it goes stale must be from 1 to 365, or blank for never.']],
    [{ rotting_days: 366 }, ['"Next": days before it goes stale must be from 1 to 365, or blank for never.']],
    [{ rotting_days: null, probability_pct: 0 }, []],
    [{ guidance: 'x'.repeat(201) }, ['"Next": the guidance line is longer than 200 characters.']],
  ])('a stage with %j', (more, messages) => {
    const next = { ...stage('Next', 'estimating'), ...more }
    expect(validateStages([enquiry, ...closing, next])).toEqual(messages)
  })
})

test('an earlier step after a later one is only a warning', () => {
  const stages = [
    won,
    enquiry,
    stage('Pricing', 'estimating'),
    stage('Visit', 'site_visit'),
    stage('Quote', 'estimating'),
  ]
  expect(stageOrderWarnings(stages)).toEqual([
    '"Visit" behaves like meeting or site visit but comes after "Pricing". The board is fine with that; the Win & loss funnel will count it as an earlier step.',
  ])
})

describe('cleaning', () => {
  test('prospects come first and closed stages last', () => {
    const given = [
      stage('On hold', 'on_hold'),
      stage('Onboarding', 'won', { phase: 'after_win' }),
      won,
      lost,
      stage('Visit', 'site_visit'),
      enquiry,
      stage('Research', 'enquiry', { phase: 'before' }),
    ]
    expect(normaliseStages(given).map(({ position, name }) => `${position} ${name}`)).toEqual([
      '0 Research',
      '1 Visit',
      '2 Enquiry',
      '3 Won',
      '4 Onboarding',
      '5 Lost',
      '6 On hold',
    ])
  })

  test('a new stage as it is stored', () => {
    expect(normaliseStages([stage(' Enquiry ', 'enquiry', { guidance: ' ' })])).toEqual([
      {
        id: null,
        name: 'Enquiry',
        behaves_like: 'enquiry',
        position: 0,
        colour: 'slate',
        probability_pct: null,
        rotting_days: 2,
        guidance: null,
        phase: 'during',
        response_clock: null,
        counts_in_forecast: null,
        show_as_column: null,
        counts_in_hit_rate: null,
        ends_relationship: false,
        role: null,
      },
    ])
  })

  test.each([
    ['never stale is kept', stage('Visit', 'site_visit', { rotting_days: null }), { rotting_days: null }],
    ['won leads never go stale', stage('Won', 'won', { rotting_days: 5 }), { rotting_days: null }],
    [
      'only after the win a relationship can end',
      stage('Won', 'won', { ends_relationship: true }),
      { ends_relationship: false, phase: 'during' },
    ],
    [
      'prospects have no response clock',
      stage('Research', 'enquiry', { phase: 'before', show_as_column: false }),
      { phase: 'before', response_clock: false, show_as_column: false },
    ],
  ])('%s', (_, given, stored) => {
    expect(normaliseStages([given])[0]).toMatchObject(stored)
  })
})

test('ready-made stages fit into a pipeline and are found by key or label', () => {
  expect(validateStages([enquiry, ...closing, ...STAGE_PRESETS.map(({ draft }) => draft)])).toEqual([])
  expect(stagePreset(' Active customer')?.key).toBe('active_customer')
  expect(stagePreset('active-customer')?.key).toBe('active_customer')
  expect(stagePreset('customer')).toBeNull()
})

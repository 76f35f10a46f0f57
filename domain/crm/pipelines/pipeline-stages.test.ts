import { describe, expect, test } from 'vitest'
import {
  boardStages,
  builtInPipeline,
  closedStages,
  defaultPipeline,
  isBuiltInId,
  leadCountsInForecast,
  leadStageName,
  matchPipeline,
  matchPipelineStage,
  nearestStageFor,
  neighbourStage,
  type Pipeline,
  type PipelineStage,
  pipelineOfLead,
  stageOfLead,
  stageRottingLimit,
} from '@/domain/crm/pipelines/pipeline-stages'
import { stageSwitches } from '@/domain/crm/pipelines/stage-vocabulary'

const ARCHIVED = { archived_at: '2026-01-05T00:00:00Z' }

/** Makes a stage whose id is its name in lower case. */
const stage = (name: string, behaves_like: string, more: Partial<PipelineStage> = {}): PipelineStage => ({
  id: name.toLowerCase(),
  pipeline_id: 'sales',
  name,
  behaves_like,
  position: 0,
  colour: 'slate',
  probability_pct: null,
  rotting_days: null,
  guidance: null,
  archived_at: null,
  ...more,
})

const pipeline = (stages: PipelineStage[], more: Partial<Pipeline> = {}): Pipeline => ({
  ...builtInPipeline(),
  id: 'sales',
  stages: stages.map((each, position) => ({ ...each, position })),
  ...more,
})

const names = (stages: PipelineStage[]) => stages.map(({ name }) => name)
const lead = (behaviour: string, pipeline_stage_id: string | null = null, pipeline_id: string | null = null) => ({
  stage: behaviour,
  pipeline_stage_id,
  pipeline_id,
})

const research = stage('Research', 'enquiry', { phase: 'before' })

describe('switches', () => {
  const flagsOf = (given: Parameters<typeof stageSwitches>[0]) => {
    const { responseClock, countsInForecast, showAsColumn, countsInHitRate, endsRelationship } = stageSwitches(given)
    return [responseClock, countsInForecast, showAsColumn, countsInHitRate, endsRelationship].map(Number).join('')
  }

  test.each([
    ['an enquiry by default', { behaves_like: 'enquiry' }, '11110'],
    ['pricing by default', { behaves_like: 'estimating', response_clock: null }, '01110'],
    ['won by default', { behaves_like: 'won' }, '00110'],
    ['lost by default', { behaves_like: 'lost' }, '00010'],
    ['on hold by default', { behaves_like: 'on_hold' }, '00010'],
    ['a word that is no behaviour is a working stage', { behaves_like: 'constructor' }, '01110'],
    ['prospects have no clock, whatever is stored', { ...research, response_clock: true }, '00110'],
    ['prospects in the forecast by choice', { ...research, counts_in_forecast: true }, '01110'],
    ['won is never in the forecast', { behaves_like: 'won', counts_in_forecast: true }, '00110'],
    ['false is a choice', { behaves_like: 'enquiry', response_clock: false, show_as_column: false }, '01010'],
  ])('%s', (_, given, flags) => {
    expect(flagsOf(given)).toBe(flags)
  })

  test('phases and roles that nobody knows are none', () => {
    expect(stageSwitches({ behaves_like: 'won', phase: 'later', role: 'boss' })).toMatchObject({
      phase: 'during',
      role: null,
    })
  })
})

describe("a lead's place", () => {
  const enquiry = stage('Enquiry', 'enquiry')
  const old = stage('Old', 'negotiation', ARCHIVED)
  const terms = stage('Terms', 'negotiation')

  test.each([
    ['its own stage', lead('enquiry', 'research'), [research, enquiry], 'Research'],
    ['the first ordinary stage of its behaviour', lead('enquiry'), [research, enquiry], 'Enquiry'],
    ['a prospect stage where there is no other', lead('enquiry'), [research, terms], 'Research'],
    ['by its behaviour when its stage is archived', lead('negotiation', 'old'), [old, terms], 'Terms'],
    ['nowhere', lead('won'), [research, terms], undefined],
  ])('%s', (_, given, stages, name) => {
    expect(stageOfLead(given, pipeline(stages))?.name).toBe(name)
  })

  test('the pipeline that it names, else the default, else the first', () => {
    const first = pipeline([], { id: 'first', is_default: false, position: 1 })
    const second = pipeline([], { id: 'second', position: 2 })
    const gone = pipeline([], { id: 'gone', ...ARCHIVED })
    const all = [second, gone, first]
    expect(pipelineOfLead(lead('won', null, 'first'), all)).toBe(first)
    expect(pipelineOfLead(lead('won', null, 'gone'), all)).toBe(second)
    expect(defaultPipeline([{ ...second, is_default: false }, first])).toBe(first)
    expect(pipelineOfLead(lead('won'), [gone])).toBeNull()
  })

  test('its stage has a name without any pipeline', () => {
    expect(leadStageName(lead('quote_submitted'), [])).toBe('Quote submitted')
    expect(leadStageName(lead('toString'), [])).toBe('toString')
    expect(leadStageName(lead('negotiation'), [pipeline([terms])])).toBe('Terms')
  })

  test('the forecast takes live leads that are in touch', () => {
    const sales = [pipeline([research, enquiry])]
    expect(leadCountsInForecast(lead('enquiry'))).toBe(true)
    expect(leadCountsInForecast(lead('on_hold'))).toBe(false)
    expect(leadCountsInForecast(lead('enquiry', 'research'), sales)).toBe(false)
    expect(leadCountsInForecast(lead('negotiation'), sales)).toBe(true)
  })

  test.each([
    ['of the stage', stage('Quote', 'quote_submitted', { rotting_days: 30 }), 'quote_submitted', 30],
    ['never on a stage that says so', stage('Quote', 'quote_submitted'), 'quote_submitted', null],
    ['never once won', stage('Won', 'won', { rotting_days: 5 }), 'won', null],
    ['of the behaviour without a stage', null, 'quote_submitted', 10],
    ['never on hold', null, 'on_hold', null],
  ])('days until it goes stale: %s', (_, on, behaviour, days) => {
    expect(stageRottingLimit(on, behaviour)).toBe(days)
  })
})

test.each([
  ['site_visit', ['enquiry', 'estimating'], 'estimating'],
  ['estimating', ['enquiry', 'negotiation'], 'negotiation'],
  ['estimating', ['enquiry', 'site_visit'], 'site_visit'],
  ['estimating', ['negotiation', 'quote_submitted', 'site_visit'], 'quote_submitted'],
  ['won', ['enquiry', 'lost'], undefined],
  ['enquiry', ['won', 'lost'], undefined],
])('%s on a pipeline of %s goes to %s', (behaviour, behaviours, nearest) => {
  const stages = behaviours.map((each) => stage(each, each))
  expect(nearestStageFor(pipeline(stages), behaviour)?.name).toBe(nearest)
})

test('the board has the working stages and Won; its neighbours end at its edges', () => {
  const sales = builtInPipeline()
  sales.stages.reverse()
  expect(names(boardStages(sales))).toEqual([
    'Enquiry',
    'Site visit',
    'Estimating',
    'Quote submitted',
    'Negotiation',
    'Won',
  ])
  expect(names(closedStages(sales))).toEqual(['Lost', 'On hold'])
  expect(neighbourStage(sales, 'builtin:enquiry', 1)?.name).toBe('Site visit')
  expect(neighbourStage(sales, 'builtin:enquiry', -1)).toBeNull()
  expect(neighbourStage(sales, 'builtin:won', 1)).toBeNull()
  expect(neighbourStage(sales, 'builtin:lost', -1)).toBeNull()
})

describe('what somebody typed', () => {
  const stages = [
    stage('Quote sent', 'quote_submitted', { position: 3 }),
    stage('Quote chased', 'quote_submitted', { position: 2 }),
    stage('Contract signing', 'negotiation', { position: 4 }),
    stage('Contract gone', 'negotiation', { position: 1, ...ARCHIVED }),
    stage('Won', 'won', { position: 5 }),
    stage('Won over', 'won', { position: 6 }),
  ]

  test.each([
    ['  quote sent ', 'Quote sent'],
    ['QUOTE_sent', 'Quote sent'],
    ['negotiation', 'Contract signing'],
    ['quote submitted', 'Quote chased'],
    ['quote', undefined],
    ['won', 'Won'],
    ['contract', 'Contract signing'],
    ['signing', 'Contract signing'],
    ['contract gone', undefined],
    ['   ', undefined],
  ])('the stage "%s"', (typed, name) => {
    expect(matchPipelineStage(stages, typed)?.name).toBe(name)
  })

  test('a pipeline by id, name or part of it', () => {
    const all = ['New homes', 'Renovations', 'Show homes'].map((name) => pipeline([], { id: name[0], name }))
    expect(matchPipeline(all, 'R')?.name).toBe('Renovations')
    expect(matchPipeline(all, 'new')?.name).toBe('New homes')
    expect(matchPipeline(all, 'homes')).toBeNull()
    expect(matchPipeline(all, null)).toBeNull()
  })
})

test.each([
  ['builtin', true],
  ['builtin:won', true],
  ['builtins', false],
  ['', false],
  [null, false],
])('%s is an id that is never stored: %s', (id, isBuiltIn) => {
  expect(isBuiltInId(id)).toBe(isBuiltIn)
})

import { expect, test } from 'vitest'
import {
  agentAutomationsToInstall,
  NO_AGENTS,
  PIPELINE_OPTION_DEFAULTS,
  PIPELINE_OPTION_KEYS,
  readPipelineOptions,
  TEMPLATE_OPTION_DEFAULTS,
  validatePipelineOptions,
} from '@/domain/crm/pipelines/pipeline-options'
import { PIPELINE_TEMPLATES } from '@/domain/crm/pipelines/pipeline-template-data'

const read = (settings: unknown) => readPipelineOptions(settings, null)

test('without settings a pipeline has the options of its template', () => {
  expect(readPipelineOptions(null, 'residential_new_build')).toEqual({
    show_fitout_fields: false,
    money_entry: 'inc',
    job_type_groups: ['homes'],
    notify_user_id: null,
    notify_channels: ['push'],
    on_win: 'offer_job',
    win_paperwork: 'push',
    agents: NO_AGENTS,
  })
  expect(readPipelineOptions([], null).show_fitout_fields).toBe(true)
  expect(readPipelineOptions(null, 'constructor')).toEqual(PIPELINE_OPTION_DEFAULTS)
  expect(readPipelineOptions({ on_win: 'nothing' }, 'supplier_trade_accounts')).toMatchObject({
    on_win: 'nothing',
    win_paperwork: 'off',
  })
  expect(Object.keys(TEMPLATE_OPTION_DEFAULTS)).toEqual(PIPELINE_TEMPLATES.map(({ key }) => key))
  expect(Object.keys(PIPELINE_OPTION_DEFAULTS)).toEqual([...PIPELINE_OPTION_KEYS])
})

test('damaged settings read as sound ones', () => {
  const options = read({
    show_fitout_fields: 'false',
    money_entry: 'gross',
    job_type_groups: ['homes', 'boats'],
    notify_user_id: 'ewan',
    notify_channels: ['fax'],
    win_paperwork: 'off',
  })
  expect(options).toMatchObject({
    show_fitout_fields: true,
    money_entry: 'ex',
    job_type_groups: ['homes'],
    notify_user_id: null,
    notify_channels: [],
    win_paperwork: 'off',
  })
  expect(read({ agents: { research: true } }).agents).toEqual(NO_AGENTS)
  expect(read({ agents: [] }).agents).toEqual(NO_AGENTS)
  const agents = { research: true, research_brief: ` ${'a'.repeat(1600)}`, research_cap_aud: 500, research_day: 8 }
  expect(read({ agents: { ...agents, chaser: 1, research_every: 'month' } }).agents).toEqual({
    ...NO_AGENTS,
    research: true,
    research_brief: 'a'.repeat(1500),
    research_cap_aud: 200,
    research_every: 'month',
  })
  expect(read({ agents: { research_cap_aud: 0 } }).agents.research_cap_aud).toBe(1)
})

test('reading never hands out the defaults themselves', () => {
  read(null).notify_channels.pop()
  read(null).agents.chaser = true
  expect(read(null)).toMatchObject({ notify_channels: ['push'], agents: { chaser: false } })
})

test('a change of options is checked key by key', () => {
  expect(validatePipelineOptions({})).toEqual([])
  expect(validatePipelineOptions({ notify_user_id: null, job_type_groups: [], colour: 7 })).toEqual([])
  expect(validatePipelineOptions({ agents: [], money_entry: null, job_type_groups: ['boats'] })).toEqual([
    'Money is typed inc GST or ex GST.',
    'Job types come from: Shop and office fit-outs, Homes, Commercial building, Trades, fabrication and repairs.',
    'The agents are a set of switches.',
  ])
  expect(
    validatePipelineOptions({
      notify_user_id: 'ewan',
      agents: { research: true, research_brief: '  ', research_cap_aud: 201, research_day: 1.5, chaser: null },
    }),
  ).toEqual([
    'Choose a team member to hear about new enquiries, or the business owner.',
    'The chaser agent is on or off.',
    "The research agent's monthly limit is between A$1 and A$200.",
    'The research day is a day of the week, Monday to Sunday.',
    'Say who the research agent should look for before switching it on.',
  ])
})

test('an agent that is switched on brings its automations', () => {
  const { speed_to_lead, chaser, research } = NO_AGENTS
  const off = { speed_to_lead, chaser, research }
  expect(agentAutomationsToInstall(off, { ...off, research: true })).toEqual([
    'default:crm-agent-research',
    'default:crm-agent-research-now',
  ])
  expect(agentAutomationsToInstall({ ...off, chaser: true }, { ...off, speed_to_lead: true })).toEqual([
    'default:crm-agent-first-reply',
  ])
})

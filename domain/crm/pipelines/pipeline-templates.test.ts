import { describe, expect, test } from 'vitest'
import { fieldKeyFromLabel, validateFieldDraft } from '@/domain/crm/pipelines/custom-fields'
import { builtInPipeline } from '@/domain/crm/pipelines/pipeline-stages'
import { PIPELINE_TEMPLATES } from '@/domain/crm/pipelines/pipeline-template-data'
import { pipelineTemplate, quoteDueLabel, templateCatalogue } from '@/domain/crm/pipelines/pipeline-templates'
import { normaliseStages, stageOrderWarnings, validateStages } from '@/domain/crm/pipelines/stage-list'
import { stageSwitches } from '@/domain/crm/pipelines/stage-vocabulary'

const installed = (key: string) => normaliseStages(pipelineTemplate(key)?.stages ?? [])

test.each(PIPELINE_TEMPLATES)('$name can be installed as it is', ({ stages, fields }) => {
  expect(validateStages(stages)).toEqual([])
  expect(stageOrderWarnings(normaliseStages(stages))).toEqual([])
  expect(fields.flatMap(validateFieldDraft)).toEqual([])
  expect(new Set(fields.map(({ label }) => fieldKeyFromLabel(label, new Set()))).size).toBe(fields.length)
})

test.each([
  ['residential_new_build', 'residential_new_build'],
  [' new homes ', 'residential_new_build'],
  ['Sales', 'standard'],
  ['homes', undefined],
  ['', undefined],
  [null, undefined],
])('"%s" finds %s', (text, key) => {
  expect(pipelineTemplate(text)?.key).toBe(key)
})

test.each([
  ['commercial_tender', 'Tender closes'],
  ['subcontractor_to_builders', 'Price due'],
  ['standard', 'Quote due'],
  ['COMMERCIAL_TENDER', 'Quote due'],
  [null, 'Quote due'],
])('the day of the price on a pipeline from %s: %s', (key, label) => {
  expect(quoteDueLabel(key)).toBe(label)
})

describe('installed', () => {
  test('the sales pipeline has the board of the built-in one', () => {
    const board = (stages: { name: string; behaves_like: string; rotting_days: number | null; colour: string }[]) =>
      stages.map(({ name, behaves_like, rotting_days, colour }) => ({ name, behaves_like, rotting_days, colour }))
    expect(board(installed('standard'))).toEqual(board(builtInPipeline().stages))
  })

  test('customers stand straight after Won', () => {
    const listed = templateCatalogue().find(({ key }) => key === 'maintenance_service')
    expect(listed).toEqual({
      key: 'maintenance_service',
      name: 'Maintenance & service',
      suits: 'Repairs, make-goods, insurance and facilities work.',
      stages: [
        'Request',
        'Inspect',
        'Quote',
        'Awaiting approval',
        'Won',
        'Lost',
        'On hold',
        'Regular client',
        'No longer a client',
      ],
      fields: ['Priority', 'Purchase order', 'Site access', 'Insurance claim number'],
    })
    const names = installed('maintenance_service').map(({ name }) => name)
    expect(names.join(', ')).toBe(
      'Request, Inspect, Quote, Awaiting approval, Won, Regular client, No longer a client, Lost, On hold',
    )
  })

  test('prospects wait outside the forecast and never go stale', () => {
    const [research] = installed('software_subscription')
    expect(research).toMatchObject({ name: 'Research', rotting_days: null })
    expect(research && stageSwitches(research)).toMatchObject({
      phase: 'before',
      role: 'research',
      responseClock: false,
      countsInForecast: false,
    })
  })
})

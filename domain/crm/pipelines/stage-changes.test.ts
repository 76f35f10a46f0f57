import { expect, test } from 'vitest'
import { builtInPipeline } from '@/domain/crm/pipelines/pipeline-stages'
import { planStages } from '@/domain/crm/pipelines/stage-changes'
import { normaliseStages, type ProposedStage } from '@/domain/crm/pipelines/stage-list'

const current = builtInPipeline().stages.map((stage) => ({ ...stage, id: stage.behaves_like }))
const kept = (...without: string[]): ProposedStage[] =>
  current.filter(({ id }) => !without.includes(id)).map(({ id, name }) => ({ id, name, behaves_like: id as never }))

const plan = (stages: ProposedStage[], leads: Record<string, number>, moves: Record<string, string> = {}) =>
  planStages(current, normaliseStages(stages), new Map(Object.entries(leads)), moves)

test('a stage is renamed, one added, and an empty one removed', () => {
  const stages = kept('negotiation').map((stage) => (stage.id === 'enquiry' ? { ...stage, name: 'New' } : stage))
  const { errors, changes } = plan([...stages, { name: 'Measure', behaves_like: 'site_visit' }], {})
  expect(errors).toEqual([])
  expect(changes).toEqual({
    stages_added: ['Measure'],
    stages_renamed: [{ from: 'Enquiry', to: 'New' }],
    stages_removed: [{ name: 'Negotiation', leads_moved: 0, moved_to: null }],
  })
})

test.each<[string, string, number, string | undefined, string | null]>([
  ['to a named stage, however it is written', 'estimating', 2, ' SITE visit ', null],
  ['to a stage by its id', 'estimating', 2, 'enquiry', null],
  [
    'nowhere, with one lead',
    'estimating',
    1,
    undefined,
    '"Estimating" has 1 lead. Say which stage it goes to before removing it.',
  ],
  [
    'nowhere, with three',
    'estimating',
    3,
    undefined,
    '"Estimating" has 3 leads. Say which stage they go to before removing it.',
  ],
  [
    'to a stage that is not there',
    'estimating',
    3,
    'constructor',
    'The leads in "Estimating" were to move to "constructor", which is not a stage in this pipeline.',
  ],
  [
    'from on hold to an enquiry',
    'on_hold',
    1,
    'Enquiry',
    'The leads in "On hold" cannot move to "Enquiry": that would change them from On hold to New enquiry.',
  ],
])('the leads of a removed stage go %s', (_, removed, count, move, error) => {
  const { errors, removed: plans } = plan(kept(removed), { [removed]: count }, move ? { [removed]: move } : {})
  expect(errors).toEqual(error ? [error] : [])
  expect(plans[0]?.target === null).toBe(error !== null)
})

test('a stage with leads keeps its behaviour', () => {
  const stages = kept().map((stage) =>
    stage.id === 'estimating' ? { ...stage, name: 'Site check', behaves_like: 'site_visit' as const } : stage,
  )
  expect(plan(stages, { estimating: 0 }).errors).toEqual([])
  expect(plan(stages, { estimating: 1 }).errors).toEqual([
    '"Estimating" has 1 lead in it, so it cannot change from Pricing to Meeting or site visit. ' +
      'Add a new stage and move them instead.',
  ])
})

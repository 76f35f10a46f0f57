import { expect, test } from 'vitest'
import { stageDoneBlockers, stagePhotoOwed, stageStartBlockers } from '@/domain/workshop/stage-blockers'
import type { ProductionRules, StageCheck, StageRule } from '@/domain/workshop/stage-records'

const NOTHING: StageRule = { photo_required: false, min_photos: 0, required_files: [] }
const rules = (rule: Partial<StageRule> = {}): ProductionRules => {
  const each = { ...NOTHING, ...rule }
  return { over_hours_pct: 110, stall_days: 2, stages: { machining: each, assembly: each, finishing: each, qa: each } }
}
const line = (values: Partial<StageCheck>) => ({ stage_id: 's', label: 'Line', ...values }) as StageCheck
const ticked = { done_at: '2026-03-09T01:00:00Z' }
const width = { label: 'Carcass width', measure: { target: 600, tolerance: 2.1, unit: 'mm' }, ...ticked }

const blockersOf = (checks: StageCheck[], rule: Partial<StageRule> = {}, photos = 0, state = 'in_progress') =>
  stageDoneBlockers({
    stage: { id: 's', stage: 'assembly', state },
    checks,
    photos: Array.from({ length: photos }, () => ({ stage_id: 's' })),
    rules: rules(rule),
  }).map(({ message }) => message)

test.each<[string, StageCheck[], string[]]>([
  ['one open line', [line({ required: true, label: 'Square' })], ['1 checklist line to tick: Square']],
  ['open lines', [line({ required: true }), line({ required: true })], ['2 checklist lines to tick']],
  [
    'lines that don’t count',
    [
      line({ required: false }),
      line({ required: true, superseded_at: '2026-03-09' }),
      line({ required: true, stage_id: 't' }),
    ],
    [],
  ],
  ['a measure at its tolerance', [line({ ...width, measured_value: 602.1 })], []],
  ['a measure that wasn’t taken', [line(width)], []],
  [
    'a measure beyond it',
    [line({ ...width, measured_value: 602.5 })],
    ['Carcass width: measured 602.5, needs 600 ± 2.1 mm'],
  ],
  ['a line without its photo', [line({ ...ticked, needs_photo: true })], ['1 ticked line needs its photo']],
])('a stage stays open: %s', (_, checks, messages) => {
  expect(blockersOf(checks)).toEqual(messages)
})

test('a stage stays open until its photos are there', () => {
  expect(blockersOf([], { photo_required: true, min_photos: 3 }, 1)).toEqual(['2 more photos needed'])
  expect(blockersOf([], { photo_required: true, min_photos: 3 }, 2)).toEqual(['1 more photo needed'])
  expect(blockersOf([], { photo_required: true, min_photos: 1 })).toEqual(['A photo of the assembled unit is needed'])
  expect(blockersOf([], { photo_required: true, min_photos: 1 }, 1)).toEqual([])
  expect(blockersOf([line({ required: true })], {}, 0, 'skipped')).toEqual([
    'Assembly was skipped',
    '1 checklist line to tick: Line',
  ])
})

test.each<[StageRule['required_files'], string[], string | undefined]>([
  [['machine_files'], ['cut_list_csv'], 'The machine files (cut list and nest) are not filed yet'],
  [['machine_files'], ['cut_list_csv', 'nest_dxf'], undefined],
  [['machine_files'], ['no_cut_list'], undefined],
  [['assembly_pack'], [], 'The assembly pack is not filed yet'],
  [['approved_drawing', 'assembly_pack'], [], 'The approved drawing and assembly pack are not filed yet'],
  [['approved_drawing', 'assembly_pack'], ['released_before_stages'], undefined],
])('a stage that needs %j, with %j filed', (required_files, kinds, message) => {
  const stage = { stage: 'machining', files: kinds.map((kind) => ({ kind })) }
  expect(stageStartBlockers({ stage, rules: rules({ required_files }) })[0]?.message).toBe(message)
})

test('a stage that was closed at sign-out owes a photo until one is there', () => {
  const stage = { stage: 'qa', state: 'done', override_reason: 'Photo owed — closed at sign-out' }
  const needed = rules({ photo_required: true })
  expect(stagePhotoOwed(stage, 0, needed)).toBe(true)
  expect(stagePhotoOwed(stage, 1, needed)).toBe(false)
  expect(stagePhotoOwed(stage, 1, needed, 1)).toBe(true)
  expect(stagePhotoOwed(stage, 0, rules())).toBe(false)
  expect(stagePhotoOwed({ ...stage, state: 'in_progress' }, 0, needed)).toBe(false)
  expect(stagePhotoOwed({ ...stage, override_reason: 'Closed without its proof: x' }, 0, needed)).toBe(false)
})

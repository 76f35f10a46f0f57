import { beforeEach, describe, expect, test } from 'vitest'
import {
  designCertificationGate,
  loadCertificationPolicy,
  loadCertifications,
  unitDesignForCertification,
} from '@/domain/certification/certification-gate'
import { saveHouseFrame } from '@/domain/frame/store/frame-store'
import type { Tables } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'
import { failingClient } from '@/tests/failing-client'
import { testFirm } from '@/tests/firm'
import { boxPlan } from '@/tests/plans'

const firm = await testFirm()
const { db } = firm.as('manager')
const orgId = firm.id
let projectId: string

const SOUND_STAIR = { kind: 'stair', brief: { total_rise: 2800 } }
const PERGOLA = { kind: 'pergola', brief: { form: 'flat', length: 4000, projection: 3000, site: { windClass: 'N1' } } }

const setPolicy = (required: unknown) =>
  firm.admin
    .from('organisations')
    .update({ settings: { engineering_certification: { required } } })
    .eq('id', orgId)
    .throwOnError()

beforeEach(async () => {
  await setPolicy(true)
  projectId = (await firm.add('projects', { name: 'Beach house' })).id
})

async function unitWith(design_brief: unknown): Promise<string> {
  const unit = { project_id: projectId, unit_tag: newId(), design_brief }
  return (await firm.add('joinery_units', unit)).id
}

async function frameUnit() {
  const plan = await firm.add('floor_plans', { project_id: projectId, plan: boxPlan() })
  const saved = await saveHouseFrame(db, {
    orgId,
    projectId,
    userId: firm.people.manager,
    name: 'House',
    source: 'designer',
    planIds: [plan.id],
    spec: { material: 'timber', roof: { pitchDeg: 15 } },
  })
  if (!saved.ok) throw new Error(saved.error)
  const { frameId } = saved
  return { frameId, planId: plan.id, unitId: await unitWith({ kind: 'house_frame', frame_id: frameId, revision: 1 }) }
}

async function certify(unitId: string, more: Partial<Tables['design_certifications']['Insert']> = {}) {
  const design = await unitDesignForCertification(db, { orgId, unitId })
  if (!design) throw new Error('There is no design.')
  const { kind, designId, fingerprint } = design
  const certificate = { design_kind: kind, design_id: designId, fingerprint, status: 'certified', ...more }
  await firm.add('design_certifications', certificate)
}

const gate = (unitId: string, by = db) => designCertificationGate(by, { orgId, unitId, what: 'raising a work order' })
const sentence = (reason: string) =>
  `Your organisation requires an engineer's certificate before raising a work order — ${reason}. Send it for certification from the design's Certification panel.`

test.each([
  [
    'deck',
    { height: 900, zones: [{ length: 4800, width: 2400, chamfer: { x1z1: 900 } }] },
    [/^Zone A: 2 joists .* single support/],
  ],
  ['stair', { total_rise: 2800, stringer: { type: 'mono' } }, [/^AS 4100/, /^Clear width/]],
])('the stamp of a %s names what its checks do not cover', async (kind, brief, items) => {
  const design = await unitDesignForCertification(db, { orgId, unitId: await unitWith({ kind, brief }) })
  expect(design?.basis.engineer).toEqual(items.map((item) => expect.stringMatching(item)))
})

describe('opens', () => {
  test.each([false, 'true', 1, null])('when the policy says %j', async (required) => {
    await setPolicy(required)
    expect(await gate('no unit is read')).toBeNull()
  })

  test.each([[null], [[]], [{}], [{ kind: 'kitchen', brief: {} }], [{ kind: 'deck' }], [{ kind: 'house_frame' }]])(
    'for a unit whose design is %j',
    async (brief) => {
      expect(await gate(await unitWith(brief))).toBeNull()
    },
  )

  test('for a frame that was deleted', async () => {
    const { frameId, unitId } = await frameUnit()
    await firm.admin.from('house_frames').update({ deleted_at: '2026-03-09' }).eq('id', frameId).throwOnError()
    expect(await gate(unitId)).toBeNull()
  })

  test.each<[string, () => Promise<string>]>([
    ['deck', () => unitWith({ kind: 'deck', brief: { length: 3000 } })],
    ['pergola', () => unitWith(PERGOLA)],
    ['stair that fails', () => unitWith({ kind: 'stair', brief: { total_rise: 2800, headroom_clear: 1900 } })],
    ['house frame', async () => (await frameUnit()).unitId],
  ])('for a certified %s', async (_, add) => {
    const unitId = await add()
    expect(await gate(unitId)).toMatchObject({ code: 'certification_required' })
    await certify(unitId)
    expect(await gate(unitId)).toBeNull()
  })
})

describe('stays shut', () => {
  test('for a design that nobody certified', async () => {
    const unitId = await unitWith(SOUND_STAIR)
    await certify(unitId, { status: 'requested' })
    await certify(await unitWith(SOUND_STAIR)) // its twin
    expect(await gate(unitId)).toEqual({
      code: 'certification_required',
      error: sentence('no engineer has certified it'),
      kind: 'stair',
      design_id: unitId,
      stamp: "FOR ENGINEER'S CERTIFICATION",
    })
    expect((await designCertificationGate(db, { orgId, unitId }))?.error).toContain(
      'before a work order is raised for it — no',
    )
  })

  test('for one that must not be built, and for one that changed since', async () => {
    const unitId = await unitWith({ kind: 'stair', brief: { total_rise: 2800, headroom_clear: 1900 } })
    const stamp = 'NOT FOR CONSTRUCTION'
    expect(await gate(unitId)).toMatchObject({ error: sentence('it is NOT FOR CONSTRUCTION'), stamp })

    await certify(unitId)
    const design_brief = { kind: 'stair', brief: { total_rise: 2810, headroom_clear: 1900 } }
    await firm.admin.from('joinery_units').update({ design_brief }).eq('id', unitId).throwOnError()
    const error = sentence('its certificate is stale — the design changed after the engineer certified it')
    expect(await gate(unitId)).toMatchObject({ error, stamp })
  })
})

describe('stays shut when it could not look', () => {
  const notChecked = {
    code: 'certification_required',
    error: expect.stringContaining('could not be checked ('),
    stamp: null,
  }

  test.each([
    'organisations',
    'joinery_units',
    'house_frames',
    'floor_plans',
    'engineering_table_rows',
    'design_certifications',
  ])('at %s', async (table) => {
    const { unitId } = await frameUnit()
    await certify(unitId)
    expect(await gate(unitId)).toBeNull()
    const refusal = await gate(unitId, await failingClient(firm, `GET ${table}`))
    expect(refusal).toMatchObject(notChecked)
    expect(refusal?.error).toContain('It is broken')
  })

  test.each(['outsider', 'client'] as const)('because the %s may not see it', async (person) => {
    const unitId = await unitWith(SOUND_STAIR)
    expect(await gate(unitId, firm.as(person).db)).toMatchObject({ ...notChecked, kind: null, design_id: null })
  })

  test('because the frame was stored with a spacing that nobody can build', async () => {
    const { frameId, unitId } = await frameUnit()
    const spec = { material: 'timber', roof: {}, ceiling: { spacing: 0 } }
    await firm.admin.from('house_frames').update({ spec }).eq('id', frameId).throwOnError()
    expect((await gate(unitId))?.error).toContain("could not be checked (Ceiling battens can't stand at 0mm centres")
  })

  test('because the unit is gone, the stair too long, the plans deleted or the frame on another project', async () => {
    expect(await gate(firm.id)).toMatchObject(notChecked)

    const endless = await unitWith({ kind: 'stair', brief: { total_rise: 12_000, risers: 201 } })
    expect((await gate(endless))?.error).toBe(
      "Your organisation requires an engineer's certificate before raising a work order — the certificate could not be checked (A stair can have at most 200 risers; this one was given 201).",
    )

    const { unitId, planId } = await frameUnit()
    await firm.admin.from('floor_plans').update({ deleted_at: '2026-03-09' }).eq('id', planId).throwOnError()
    expect(await gate(unitId)).toMatchObject(notChecked)

    const elsewhere = await firm.add('projects', { name: 'Elsewhere' })
    await firm.admin
      .from('house_frames')
      .update({ project_id: elsewhere.id })
      .eq('project_id', projectId)
      .throwOnError()
    expect(await gate(unitId)).toMatchObject(notChecked)
  })
})

test('pages that only show a design miss what could not be read', async () => {
  const unitId = await unitWith(SOUND_STAIR)
  await certify(unitId)
  const read = async (by: typeof db) => ({
    policy: await loadCertificationPolicy(by, orgId),
    design: (await unitDesignForCertification(by, { orgId, unitId }))?.kind ?? null,
    certificates: (await loadCertifications(by, orgId, 'stair', unitId)).length,
  })
  expect(await read(db)).toEqual({ policy: { required: true }, design: 'stair', certificates: 1 })
  expect(await read(firm.as('outsider').db)).toEqual({ policy: { required: false }, design: null, certificates: 0 })

  const cases = { organisations: { policy: { required: false } }, joinery_units: { design: null } }
  for (const [table, missing] of Object.entries({ ...cases, design_certifications: { certificates: 0 } }))
    expect(await read(await failingClient(firm, `GET ${table}`))).toMatchObject(missing)
})

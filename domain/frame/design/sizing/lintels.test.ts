import { describe, expect, test } from 'vitest'
import { designHouseFrame } from '@/domain/frame/design/design-house-frame'
import { reframeStage } from '@/domain/frame/design/pass/reframe-walls'
import { startPass } from '@/domain/frame/design/pass/start-pass'
import { storeyStage } from '@/domain/frame/design/pass/storeys'
import { lintelStage } from '@/domain/frame/design/sizing/lintels'
import type { FrameSpec } from '@/domain/frame/records/house-frame-design'
import type { PlanOpening } from '@/domain/plans/plan-record'
import { linePlan } from '@/tests/plans'

const door = (w: number, more: Partial<PlanOpening> = {}): PlanOpening => ({
  id: 'd',
  wall: 'N',
  offset: 2000,
  w,
  h: 2040,
  sill: 0,
  kind: 'door',
  ...more,
})

/** N carries this much roof and floor. */
function sized(
  opening: PlanOpening,
  spec: Partial<FrameSpec> = {},
  { roof = 0, floor = 0, girderAt = 0, wind = 'N2' } = {},
) {
  const plan = linePlan(
    { N: [0, 0, 5500, 0], E: [5500, 0, 5500, 4000], S: [5500, 4000, 0, 4000], W: [0, 4000, 0, 0] },
    { level: { name: '', ffl: 0, ceilingH: 2400 }, openings: [opening] },
  )
  const pass = startPass([plan], { material: 'timber', site: { windClass: wind as 'N2' }, ...spec }, new Map(), null)
  storeyStage(pass)
  pass.rlw.set('0/N', roof)
  pass.flw.set('0/N', floor)
  if (girderAt) pass.girders.push({ key: '0/N', p: [girderAt, 0], kN: 6.5 })
  lintelStage(pass)
  reframeStage(pass)
  const lintel = pass.checks.find(({ application }) => application === 'lintel')
  const studs = pass.checks.find(({ id }) => id === 'stud:0/N')
  const framed = pass.panels[0]?.parts.find(({ role }) => role === 'lintel')?.material
  return { ...pass, lintel, studs, framed }
}

describe('lintels', () => {
  test.each<[string, PlanOpening, string]>([
    ['a wide one', door(1500), 'lvl-150x45'],
    ['a narrow one', door(900), 'mgp10-90x45'],
  ])('over a wall that carries nothing, %s is not checked', (_, opening, section) => {
    const { lintel, choices } = sized(opening)
    expect([lintel, choices.lintels]).toEqual([undefined, { '0/d': { section, auto: true } }])
  })

  test('grow until one passes, and the wall is framed with it', () => {
    const { lintel, choices, framed, panels } = sized(door(900), {}, { roof: 6000 })
    expect(lintel).toMatchObject({ id: 'lintel:N:1', section: 'lvl-150x45', span: 945, status: 'pass' })
    expect(lintel?.subject).toBe('Lintel — N opening 1 (900 clear, 6000 roof load width)')
    expect(lintel?.detail).toMatch(/^Upsized from MGP10 90×45\. Indicative/)
    expect([choices.lintels['0/d'], framed]).toEqual([{ section: 'lvl-150x45', auto: true }, 'lvl-150x45'])
    expect(panels[0]).toMatchObject({ level: 0, selfKPa: expect.closeTo(0.39, 2) })
    // 13.4 m² of wall, 39 kg each.
    expect(panels[0]?.kg).toBeCloseTo(530, -1)
  })

  test('that a person chose stay, with the section that would pass', () => {
    const overrides = { openings: { d: { lintel: 'mgp10-90x45' } } }
    const { lintel, choices } = sized(door(2400), { overrides }, { roof: 6000 })
    expect(lintel).toMatchObject({ section: 'mgp10-90x45', status: 'fail', suggestion: expect.stringMatching(/^LVL/) })
    expect(lintel?.detail).toMatch(/^Pinned by you\. Indicative/)
    expect(choices.lintels['0/d']).toEqual({ section: 'mgp10-90x45', auto: false })
    const unknown = sized(door(2400), { overrides: { openings: { d: { lintel: 'Oak' } } } }, { roof: 6000 })
    expect([unknown.warnings, unknown.choices.lintels]).toEqual([["Opening d: unknown lintel section 'Oak'."], {}])
  })

  test('carry a girder up to 50 beside the opening', () => {
    const over = sized(door(900), {}, { roof: 3000, girderAt: 2940 })
    expect(over.lintel?.subject).toContain('load width, girder 6.5 kN)')
    expect(over.lintel?.detail).toContain('bending 45% (1.35G: ')
    expect(over.lintel?.detail).toMatch(/ A girder bears over this opening — the lintel wants the engineer's design\.$/)
    expect(sized(door(900), {}, { roof: 3000, girderAt: 2960 }).lintel?.subject).not.toContain('girder')
  })

  test.each<[string, PlanOpening, number, string, string[]]>([
    ['one that was chosen', door(2400, { h: 2250 }), 6000, 'pass', ['LVL E13 200×45 lintel needs 200mm']],
    ['one that fails', door(3000, { h: 2250 }), 15_000, 'fail', ['LVL E13 300×45 lintel needs 300mm']],
    ['not the usual one', door(1500, { h: 2250 }), 3000, 'pass', []],
  ])('deeper than the room over the opening are said: %s', (_, opening, roof, status, said) => {
    const { lintel, warnings } = sized(opening, {}, { roof })
    expect(lintel?.status).toBe(status)
    expect(warnings).toEqual(said.map((text) => expect.stringMatching(`^N: the ${text} but only 100mm fits between`)))
  })
})

describe('studs', () => {
  test('that fail become stronger, then stand closer, and the wall is framed with them', () => {
    const { studs, choices, panels } = sized(door(900), {}, { wind: 'N5' })
    expect(studs).toMatchObject({ status: 'pass', section: 'mgp12-90x45' })
    expect(studs?.detail).toMatch(/^Upsized from MGP10 90×45 at 450\. Indicative/)
    expect(choices.walls['0/N']).toEqual({ member: 'mgp12-90x45', spacing: 450, auto: true })
    expect(panels[0]?.params).toMatchObject({ member: 'mgp12-90x45', spacing: 450 })
  })

  test.each<[string, Partial<FrameSpec>, boolean]>([
    ['a person set their spacing', { overrides: { walls: { N: { spacing: 450 } } } }, false],
    ['studs are not to be changed', { autoStuds: false }, true],
  ])('stay when %s', (_, spec, auto) => {
    const { studs, choices } = sized(door(900), spec, { wind: 'N5' })
    expect(studs).toMatchObject({ status: 'fail', suggestion: 'MGP12 90×45 at 450 passes the same check' })
    expect(choices.walls['0/N']).toEqual({ member: 'mgp10-90x45', spacing: 450, auto })
  })
})

test('steel lintels are those of the wall until they have to be stronger', () => {
  const plan = linePlan(
    { N: [0, 0, 5500, 0], E: [5500, 0, 5500, 4000], S: [5500, 4000, 0, 4000], W: [0, 4000, 0, 0] },
    { level: { name: '', ffl: 0, ceilingH: 2400 }, openings: [door(600, { wall: 'E' }), door(2400, { id: 'wide' })] },
  )
  const { choices } = designHouseFrame(plan, { material: 'steel' })
  expect(choices.lintels).toEqual({
    '0/d': { section: 'lgs-c89-075', auto: true },
    '0/wide': { section: 'lgs-c150-115', auto: true },
  })
})

import { expect, test } from 'vitest'
import { checkBeam } from '@/domain/frame/members/beam-check'
import { type MemberCheckRequest, runCheck } from '@/domain/frame/members/run-check'
import { checkStud, studResult } from '@/domain/frame/members/stud-check'
import { k12 } from '@/domain/frame/members/timber-factors'
import { DEFAULT_LIMITS, roofLiveKPa } from '@/domain/frame/records/design-loads'
import type { SpanRuleRow } from '@/domain/frame/records/frame-settings'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'

function known(key: string): FrameSection {
  const section = sectionByKey(key)
  if (!section) throw new Error(`No section ${key}`)
  return section
}

test('a large roof area carries less live load, and slender timber less of everything', () => {
  expect([0, 10, 20].map((area) => roofLiveKPa(area))).toEqual([0.25, 0.3, 0.25])
  expect([10, 20, 25].map(k12)).toEqual([1, 0.5, 0.32])
})

/** The figures of the next four tests were calculated apart from this code. */
test('a timber joist under a live and a point load', () => {
  const joist = checkBeam(known('lvl-240x45'), 3600, { g: 0.8, q: 2.4, P: 1.8 })
  expect(joist).toMatchObject({ ok: false, basis: 'calc' })
  expect(joist.ratio).toBeCloseTo(15.733699 / 14.4, 6)
  expect(joist.detail).toBe(
    "bending 65% (1.2G+1.5Q: M* 7.51 kNm vs φk1f'bZ 11.61 kNm; φ 0.8, k1 0.8, f'b 42 MPa); " +
      'deflection 109% (long-term 5.5 of 12.0 mm, total 15.7 of 14.4 mm, E 13200 MPa)',
  )
  const inTheTropics = checkBeam(known('lvl-240x45'), 3600, { g: 0.8, q: 2.4 }, { ...DEFAULT_LIMITS, k6: 0.9 })
  expect(inTheTropics.detail).toContain("φk1k6f'bZ 10.45 kNm; φ 0.8, k1 0.8, k6 0.9, f'b 42 MPa")
})

test('a steel beam with a post standing on it', () => {
  const beam = checkBeam(known('lgs-c150-115'), 3000, { g: 0.5, q: 1.5, P: 1.8, Pg: 1.2, a: 1000 })
  expect(beam.basis).toBe('derived')
  expect(beam.ratio).toBeCloseTo(2.155657, 4)
  expect(beam.detail).toContain(
    'bending 108% (1.2G+1.5Q: M* 4.20 kNm vs φMd 3.87 kNm distortional (λd 1.34, basis derived); φMs 4.29 kNm, AS/NZS 4600 effective section at fy 550 MPa;',
  )
  expect(beam.detail).toMatch(/total 25\.9 of 12\.0 mm, E 200000 MPa\); permanent point load 1\.20 kN at 1000 of 3000$/)
})

test('a timber stud', () => {
  const stud = studResult(known('mgp10-90x45'), 450, 2610, 870, { pU: 0.864, pS: 0.365, gLine: 4, qLine: 5 })
  expect(stud.ratio).toBeCloseTo(0.5435541, 6)
  expect(stud.detail).toBe(
    'wind + axial 54% (M* 0.33 kNm vs φMx 0.83; N* 2.2 kN vs φNcx 15.1 / φNcy 33.5; k12 0.26 / 0.57, ρc 0.96); ' +
      'gravity 46% (N* 5.5 kN, 1.2G+1.5Q); wind deflection 21% (3.6 of 17.4 mm at 0.365 kPa serviceability); ' +
      '2610 stud at 450 crs, MGP10 90×45',
  )
})

test('a steel stud', () => {
  const stud = studResult(known('lgs-c89-075'), 600, 2618, 1309, { pU: 0.864, pS: 0.365, gLine: 2, qLine: 1.5 })
  expect(stud.ratio).toBeCloseTo(0.5263605, 6)
  expect(stud.detail).toContain(
    'wind + axial 53% (M* 0.44 kNm vs φMb 1.09; N* 1.4 kN vs φNc 12.1, flexural-torsional over 1309 between noggin rows; AS/NZS 4600 cl 3.5.1); ' +
      'gravity 23% (N* 2.8 kN, 1.2G+1.5Q; fy 495 MPa; G550 below 0.9 mm',
  )
})

/** A second person worked this out from the rules, step by step. */
test('a whole check of a beam in the tropics, with a live and a permanent point load', () => {
  const check = runCheck(
    {
      id: 'beam:0/b1',
      application: 'beam',
      subject: 'Beam b1',
      section: known('lvl-240x45'),
      span: 3600,
      load: { g: 0.9, q: 1.1, P: 1.8, Pg: 3, a: 900 },
    },
    [],
    { ...DEFAULT_LIMITS, k6: 0.9 },
  )
  // With its own weight 0.96145 kN/m. M of the point load 2.025 kNm, of all that stays 3.58255 kNm.
  // Strength: 4.836 / 7.446, 6.972 / 10.451 and 6.729 / 12.280 kNm.
  // Sag: 3.0728 mm of the line, 2.9777 mm of the point load, twice both 12.101 mm; with the live loads 18.1735 mm.
  expect(check.ratio).toBeCloseTo(18.173511 / 14.4, 7)
  expect(check).toMatchObject({ status: 'fail', basis: 'calc', section: 'lvl-240x45', span: 3600 })
  expect(check.detail).toBe(
    "Indicative — bending 67% (1.2G+1.5Q: M* 6.97 kNm vs φk1k6f'bZ 10.45 kNm; φ 0.8, k1 0.8, k6 0.9, f'b 42 MPa); " +
      'deflection 126% (long-term 12.1 of 12.0 mm, total 18.2 of 14.4 mm, E 13200 MPa); ' +
      'permanent point load 3.00 kN at 900 of 3600',
  )
})

test('a whole check of timber studs, and of steel ones whose axial force makes the moment grow', () => {
  const request = { id: 'stud:0/w1', subject: 'Studs — w1', spacing: 600, length: 2400 }
  const wind = { pU: 0.864, pS: 0.365 }
  const timber = checkStud({
    ...request,
    section: known('mgp10-90x35'),
    lay: 1350,
    load: { ...wind, gLine: 4, qLine: 3 },
  })
  // ρc 0.957695, slenderness 25.5385 and 36.9397, k12 0.306646 and 0.14657. Wind 0.7706 and 0.7879, gravity 1.0491.
  expect(timber).toMatchObject({ status: 'fail', basis: 'calc', ratio: expect.closeTo(1.0491252, 7) })
  expect(timber.detail).toBe(
    'Indicative — wind + axial 79% (M* 0.37 kNm vs φMx 0.64; N* 2.9 kN vs φNcx 13.9 / φNcy 6.6; k12 0.31 / 0.15, ρc 0.96); ' +
      'gravity 105% (N* 5.6 kN, 1.2G+1.5Q); wind deflection 28% (4.4 of 16.0 mm at 0.365 kPa serviceability); ' +
      '2400 stud at 600 crs, MGP10 90×35',
  )

  const section = { ...known('lgs-c89-075'), Ix: 186299.07, profile: { web: 89, flange: 41, lip: 12, bmt: 0.75 } }
  const steel = checkStud({ ...request, section, lay: 800, load: { ...wind, gLine: 6, qLine: 4 } })
  // N* 4.32 of φNc 18.6325 kN, a share of 0.2319; the moment of 0.373248 grows by 1 / 0.932335, of φMb 1.185356 kNm
  expect(steel).toMatchObject({ status: 'pass', basis: 'derived', ratio: expect.closeTo(0.5695888, 7) })
  expect(steel.detail).toContain(
    'wind + axial 57% (M* 0.37 kNm vs φMb 1.19 distortional; N* 4.3 kN vs φNc 18.6, flexural-torsional over 800 between noggin rows; AS/NZS 4600 cl 3.5.1; basis derived — a distortional mode governs); gravity 43% (N* 7.9 kN',
  )
})

test('bought-in steel is assessed for deflection alone, and says so', () => {
  const post = known('shs-89x89-35')
  const beam = checkBeam(post, 2000, { g: 1, q: 1, Pg: 1, a: 2000 })
  expect(beam.basis).toBe('deflection-only')
  expect(beam.detail).toMatch(/^deflection .*; strength NOT checked — [^;]*; use the supplier's span tables$/)
  expect(studResult(post, 600, 2600, 1300, { pU: 1, pS: 1, gLine: 50, qLine: 50 }).basis).toBe('deflection-only')
})

// Span tables

const ROW: SpanRuleRow = {
  application: 'floor-joist',
  section: 'mgp10-190x45',
  spacing: 450,
  maxSpan: 3500,
  source: 'Table 24',
  verified: true,
}
const JOIST: MemberCheckRequest = {
  id: 'floor-joist:1',
  application: 'floor-joist',
  subject: 'Joists',
  section: known('mgp10-190x45'),
  span: 3000,
  load: { g: 0.2, q: 0.6 },
  spacing: 450,
}

test.each<[string, Partial<MemberCheckRequest>, Partial<SpanRuleRow>, string]>([
  ['a verified row decides', {}, {}, 'table'],
  ['one that nobody verified does not', {}, { verified: false }, 'calc'],
  ['nor one for closer joists', { spacing: 600 }, {}, 'calc'],
  ['nor one for another cladding', { cladding: 'tile' }, { cladding: 'sheet' }, 'calc'],
  ['nor one without a floor width for a member that carries floor', { floorLoadWidth: 900 }, {}, 'calc'],
  ['a wide enough one does', { floorLoadWidth: 900 }, { floorLoadWidth: 900 }, 'table'],
  ['beams are calculated whatever a table says', { application: 'beam' }, { application: 'beam' }, 'calc'],
])('%s', (_, request, row, basis) => {
  expect(runCheck({ ...JOIST, ...request }, [{ ...ROW, ...row }]).basis).toBe(basis)
})

test('a table decides even against the calculation, both ways', () => {
  const heavy = runCheck({ ...JOIST, load: { g: 9, q: 9 } }, [ROW])
  expect(heavy).toMatchObject({ status: 'pass', ratio: 3000 / 3500 })
  expect(heavy.detail).toMatch(/^Table 24: max 3500 mm\. Cross-check calc: bending \d{3}%/)
  expect(heavy).not.toHaveProperty('suggestion')
  const long = runCheck({ ...JOIST, span: 3501, load: { g: 0, q: 0 } }, [ROW])
  expect(long).toMatchObject({ status: 'fail', span: 3501, suggestion: expect.stringContaining('no stock section') })
})

test('a failing member names the first larger one that passes, by its own row or by calculation', () => {
  const upsizes = [known('mgp10-240x45'), known('lvl-300x45')]
  const failing = { ...JOIST, span: 4200, load: { g: 0.4, q: 1.2 }, upsizes }
  expect(runCheck(failing).suggestion).toBe('LVL E13 300×45 passes the same check')
  const rows = [{ ...ROW, section: 'mgp10-240x45', maxSpan: 4300 }]
  expect(runCheck(failing, rows).suggestion).toBe('MGP10 240×45 passes the same check')
  expect(runCheck({ ...failing, spacing: 600 }, rows).suggestion).toBe('LVL E13 300×45 passes the same check')
})

test('a failing stud names the first closer or larger one that passes', () => {
  const section = known('mgp10-90x35')
  const request = {
    id: 'stud:0/w1',
    subject: 'Studs — w1',
    section,
    spacing: 600,
    length: 3000,
    lay: 1500,
    load: { pU: 1.4, pS: 0.6, gLine: 2, qLine: 1 },
  }
  const upsizes = [450, 300].map((spacing) => ({ section, spacing, label: `MGP10 90×35 at ${spacing}` }))
  expect(checkStud({ ...request, upsizes })).toMatchObject({
    application: 'stud',
    status: 'fail',
    suggestion: 'MGP10 90×35 at 300 passes the same check',
  })
  expect(checkStud(request).suggestion).toContain('add a wind post')
})

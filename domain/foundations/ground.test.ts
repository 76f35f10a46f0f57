import { expect, test } from 'vitest'
import { type GroundRecord, resolveGround } from '@/domain/foundations/ground'

const assumed = (what: string) =>
  `block: The ${what}, not read from a geotechnical report — the foundation stays NOT FOR CONSTRUCTION until it is.`

const issuesOf = (record?: GroundRecord, jurisdiction?: string) =>
  resolveGround(record, jurisdiction).issues.map(({ severity, text }) => `${severity}: ${text}`)

test.each<[string, GroundRecord | undefined, string | undefined, string, string[]]>([
  [
    'nothing is known',
    undefined,
    undefined,
    'not classified — the geotechnical report is outstanding',
    ['block: No AS 2870 site class.'],
  ],
  [
    'a class alone',
    { siteClass: 'M' },
    'AU-NSW',
    'Class M — assumed, NOT CONFIRMED',
    [assumed('site class M is assumed')],
  ],
  [
    'a suggested class',
    { siteClass: 'S', basis: 'suggested' },
    'AU-NSW',
    'Class S — suggested, NOT CONFIRMED',
    [assumed('site class S is a suggestion')],
  ],
  [
    'a report that nobody confirmed',
    { siteClass: 'S', basis: 'geotech', reportRef: 'R-12', confirmedBy: '  ' },
    'AU-NSW',
    'Class S — report R-12, NOT CONFIRMED',
    ['block: The ground record names a report but nobody has confirmed it'],
  ],
  [
    'a confirmed report',
    { siteClass: 'M', basis: 'geotech', confirmedBy: 'Ana', ysMm: 20, bearingKPa: 100 },
    'AU-NSW',
    'Class M, ys 20 mm, 100 kPa — report, confirmed by Ana',
    [],
  ],
  [
    'the UK, where a class says nothing',
    { siteClass: 'E' },
    'UK-ENG',
    'UK site — NHBC volume change potential not recorded, NOT CONFIRMED',
    ['engineer: A UK site:', 'block: No volume change potential recorded', assumed('ground record is assumed')],
  ],
])('%s', (_, record, jurisdiction, summary, beginnings) => {
  expect(resolveGround(record, jurisdiction).summary).toBe(summary)
  const issues = issuesOf(record, jurisdiction)
  expect(issues.map((issue, index) => issue.slice(0, beginnings[index]?.length))).toEqual(beginnings)
})

test.each<[string, GroundRecord, string[]]>([
  ['H1-D within its band', { siteClass: 'H1-D', ysMm: 55 }, ['warn: Class H1-D is outside the Housing Provisions']],
  [
    'S that moves too much',
    { siteClass: 'S', ysMm: 25 },
    ['warn: ys 25 mm is outside the class S band (0–20 mm, AS 2870 Table 2.3) — check the report.'],
  ],
  ['E', { siteClass: 'E', ysMm: 80 }, ['engineer: Class E (extremely reactive']],
  [
    'E-D that moves too little',
    { siteClass: 'E-D', ysMm: 70 },
    ['engineer: Class E-D (extremely', 'warn: ys 70 mm is outside the class E band (75–∞ mm'],
  ],
  ['P, which has no band', { siteClass: 'P', ysMm: 300 }, ['engineer: Class P (problem site']],
  [
    'rolled fill',
    { siteClass: 'A', fill: 'rolled', fillDepthMm: 700 },
    ['engineer: 700 mm of rolled fill is past the 600 mm'],
  ],
  ['controlled fill at its limit', { siteClass: 'A', fill: 'controlled', fillDepthMm: 800 }, []],
  ['a cut past a quarter of Hs', { siteClass: 'A', cutDepthMm: 400, hsM: 1.2 }, ['warn: 400 mm of cut']],
  ['the same cut without Hs', { siteClass: 'A', cutDepthMm: 400 }, []],
  ['ground that bears 50 kPa', { siteClass: 'A', bearingKPa: 50 }, ['warn: 50 kPa is below the 100 kPa pads']],
  ['ground that bears nothing', { siteClass: 'A', bearingKPa: 0 }, ['engineer: 0 kPa allowable bearing']],
  ['mild soil', { siteClass: 'A', exposure: 'A2' }, []],
  ['aggressive soil', { siteClass: 'A', exposure: 'B1' }, ['engineer: Exposure B1:']],
  ['very aggressive soil', { siteClass: 'A', exposure: 'U' }, ['engineer: Aggressive ground']],
])('%s', (_, record, beginnings) => {
  const issues = issuesOf({ ...record, basis: 'geotech', confirmedBy: 'Ana' })
  expect(issues.map((issue, index) => issue.slice(0, beginnings[index]?.length))).toEqual(beginnings)
})

test('what another program stored as null is not known', () => {
  const unknown = { ysMm: null, bearingKPa: null, hsM: null, basis: null } as unknown as GroundRecord
  const known: GroundRecord = { siteClass: 'M', cutDepthMm: 100 }
  expect(resolveGround({ ...known, ...unknown }, 'AU-NSW')).toEqual(resolveGround(known, 'AU-NSW'))
})

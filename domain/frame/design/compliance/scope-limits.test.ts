import { expect, test } from 'vitest'
import {
  assessScope,
  deemedTrussSpacing,
  routeLabel,
  SCOPE_LIMITS,
  type ScopeInput,
} from '@/domain/frame/design/compliance/scope-limits'

const ROOF = { trussed: true, maxSpan: 11000, spacing: 900, cladding: 'sheet' } as const
const HOUSE: ScopeInput = {
  material: 'timber',
  windClass: 'N2',
  windConfirmed: true,
  width: 12000,
  length: 20000,
  roofPitchDeg: 22.5,
  eavesHeight: 5600,
  peakHeight: 8000,
  storeys: 2,
  maxWallHeight: 2700,
  roof: ROOF,
}

test('an ordinary house follows its standard', () => {
  expect(assessScope(HOUSE)).toEqual({
    route: 'AS1684.2',
    routeLabel: 'AS 1684.2:2021 — timber framing, non-cyclonic (DTS)',
    issues: [],
    issuable: true,
    engineerDesign: false,
  })
})

test.each<[Partial<ScopeInput>, issues: string, route?: string]>([
  [{ windConfirmed: false }, 'wind-unconfirmed block', 'AS1684.2'],
  [{ windClass: 'NA' }, 'wind-na engineer'],
  [{ windClass: 'C4' }, 'route engineer'],
  [{ windClass: 'C3' }, '', 'AS1684.3'],
  [{ windClass: 'C3', material: 'steel' }, 'route engineer'],
  [{ windClass: 'N4', material: 'steel' }, '', 'NASH-2'],
  [{ internalPressure: { used: 0.2, cyclonicDefault: 0.7 } }, 'cpi-override block', 'AS1684.2'],
  [{ width: 16000 }, '', 'AS1684.2'],
  [{ width: 16001 }, 'width engineer'],
  [{ width: 4000 }, '', 'AS1684.2'],
  [{ width: 3999 }, 'aspect engineer'],
  [{ width: 0 }, '', 'AS1684.2'],
  [{ roofPitchDeg: 35.0000005 }, '', 'AS1684.2'],
  [{ roofPitchDeg: 45 }, 'pitch engineer'],
  [{ roofPitchDeg: 45.01 }, 'pitch engineer, truss-pitch engineer'],
  [
    { storeys: 3, eavesHeight: 6001, peakHeight: 8501 },
    'eaves-height engineer, peak-height engineer, storeys engineer',
  ],
  [{ maxWallHeight: 3300 }, 'wall-height-extended warn', 'AS1684.2'],
  [{ maxWallHeight: 3700 }, 'wall-height engineer'],
  [{ roof: { ...ROOF, maxSpan: 16001 } }, 'truss-span engineer'],
  [{ roof: { ...ROOF, spacing: 1200 } }, '', 'AS1684.2'],
  [{ roof: { ...ROOF, spacing: 1200 }, windClass: 'N4' }, 'truss-spacing warn', 'AS1684.2'],
  [{ roof: { ...ROOF, spacing: 1250 } }, 'truss-spacing-max block', 'AS1684.2'],
  [{ roof: { ...ROOF, trussed: false, spacing: 1250 } }, '', 'AS1684.2'],
])('%j: %s', (changes, issues, route = 'engineer') => {
  const assessed = assessScope({ ...HOUSE, ...changes })
  expect(assessed.issues.map(({ code, severity }) => `${code} ${severity}`).join(', ')).toBe(issues)
  expect(assessed).toMatchObject({
    route,
    engineerDesign: route === 'engineer',
    issuable: !issues.includes('block'),
  })
})

test('issues say the figures', () => {
  const { issues } = assessScope({ ...HOUSE, material: 'steel', windClass: 'C3', width: 16500.4, roof: { ...ROOF, spacing: 1000 } }) // biome-ignore format: a row
  expect(issues.map(({ message }) => message)).toEqual([
    'Building width 16500 mm exceeds 16000 mm.',
    'Truss spacing 1000 mm is over the 900 mm the standard bracing and connection details allow for a sheet roof at C3 — specific design required.',
    'C3 is beyond NASH Part 2 (N1–N4, C1–C2) — AS/NZS 4600 design by an engineer.',
  ])
})

test('other limits count, but not for the spacing that the standard details cover', () => {
  const limits = { ...SCOPE_LIMITS, maxWidth: 11000, deemedTrussSpacing: 600 }
  expect(assessScope({ ...HOUSE, windClass: 'N4' }, limits).issues.map(({ code }) => code)).toEqual(['width'])
  expect([deemedTrussSpacing('N3', 'sheet'), deemedTrussSpacing('N3', 'tile'), deemedTrussSpacing('C1', 'sheet')]).toEqual([1200, 900, 900]) // biome-ignore format: a row
  expect(routeLabel('constructor')).toBeNull()
})

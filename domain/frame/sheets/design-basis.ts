import { resolveGround } from '@/domain/foundations/ground'
import { mergedLoads, roofOf, TROPICAL_K6, TROPICAL_TIMBER } from '@/domain/frame/design/pass/start-pass'
import type { FrameCheck } from '@/domain/frame/records/frame-check'
import type { FrameSpec, HouseFrameDesign, SpecialRoofLoad } from '@/domain/frame/records/house-frame-design'
import { WIND_SPEEDS } from '@/domain/frame/wind/wind-classes'
import { sum } from '@/domain/shared/numbers'
import { roundTo } from '@/domain/shared/rounding'
import { counted } from '@/domain/shared/texts'

/*
 * What the design of a house frame rests on, in words: its site, wind and loads, the frame itself, the standards and
 * the program, then what stands between the design and its issue and what others have to do. Certifying engineers and
 * truss plants work from it.
 */

export const FRAME_ENGINE_NAME = 'Tarnel house-frame designer'
export const FRAME_ENGINE_VERSION = '2026.09-standards'

export interface BasisRow {
  /** The label may be empty: then the value stands alone. */
  label: string
  value: string
}

export interface BasisSection {
  title: string
  rows: BasisRow[]
}

export interface DesignBasis {
  engine: { name: string; version: string }
  /** The label of the compliance route. */
  route: string
  issuable: boolean
  engineerDesign: boolean
  sections: BasisSection[]
  /** What is left to do before the design may be issued. */
  outstanding: string[]
  exclusions: string[]
}

export interface DesignBasisOptions {
  buildingClass?: string
  siteClass?: string
  operator?: string
}

const NONE = '—'
const NOT_ENTERED = 'not entered'

const row = (label: string, value: string): BasisRow => ({ label, value })

const joined = (values: readonly string[], separator = '; ', none = NONE): string => values.join(separator) || none

const isTimber = ({ spec }: HouseFrameDesign): boolean => spec.material !== 'steel'

// Site and wind

function marineExposure(design: HouseFrameDesign): string {
  if (isTimber(design)) return NONE
  const level = design.durability.marineLevel ?? 'unknown'
  if (level === 'unknown') return NOT_ENTERED
  return `TB-34 ${level === 'no-warranty' ? 'NO WARRANTY (< 300 m)' : `isolation level ${level}`}`
}

function siteRows(design: HouseFrameDesign, options: DesignBasisOptions): BasisRow[] {
  const { jurisdiction, latitudeDeg } = design.spec.site ?? {}
  const edition = jurisdiction === 'AU-NT' ? ' (the NT has not adopted NCC 2025)' : ''
  const ground = () => resolveGround(design.foundationInputs?.groundPlan?.site?.ground, jurisdiction).summary
  return [
    row('Jurisdiction / NCC edition', `${jurisdiction || NOT_ENTERED} / NCC 2022${edition}`),
    row('Building class', options.buildingClass ?? 'Class 1a (assumed)'),
    row('Site classification (AS 2870)', options.siteClass ?? ground()),
    row('Latitude', (latitudeDeg ?? null) === null ? NOT_ENTERED : `${latitudeDeg}°`),
    row('Marine exposure (steel)', marineExposure(design)),
  ]
}

function windRegion({ site }: FrameSpec): string {
  const classification = site?.classification
  if (!classification) {
    return site?.jurisdiction === 'AU-NT' ? 'C (suggested for the NT Top End — confirm)' : NOT_ENTERED
  }
  const { region, coastKm } = classification
  return (coastKm ?? null) === null ? region : `${region}, ${coastKm} km from the coast`
}

function windRows({ spec, wind, tieDown }: HouseFrameDesign): BasisRow[] {
  const { windClass, source, qu, qs, cyclonic, coefficients, upliftGross, racking } = wind
  const { internal, roofUplift, wallPressure } = coefficients
  const { ultimate, serviceability } = WIND_SPEEDS[windClass]
  const surroundings = spec.site?.classification
  const outside = wind.outsideAs4055 ? ' (outside AS 4055 — loads only)' : ''
  return [
    row('Importance level / AEP (ultimate)', 'IL2 — 1 in 500 (Region D in WA: 1 in 1000)'),
    row('Wind region', windRegion(spec)),
    row(
      'Terrain / shielding / topography',
      surroundings ? `${surroundings.terrain} / ${surroundings.shielding} / ${surroundings.topography}` : NOT_ENTERED,
    ),
    row('Regional / site gust speed', source.derived?.steps.join('; ') ?? 'not derived — class entered or suggested'),
    row('Wind class', `${windClass}${outside} — ${source.basis}, ${source.confirmed ? 'confirmed' : 'NOT CONFIRMED'}`),
    row('Design gust V_u / V_s', `${ultimate} / ${serviceability} m/s`),
    row('Dynamic pressure q_u / q_s', `${qu} / ${qs} kPa`),
    row('Cp,i (internal)', `${internal}${cyclonic ? ' — dominant opening assumed (cyclonic)' : ''}`),
    row('Cp,e roof uplift / windward wall / racking', `−${roofUplift} / +${wallPressure} / ${coefficients.racking}`),
    row('Net roof uplift (before dead load)', `${upliftGross} kPa; net of 0.9G: ${tieDown.netUpliftKPa} kPa`),
    row('Racking pressure x / y', `${racking.x} / ${racking.y} kPa (${racking.source})`),
    row(
      'Earthquake',
      'Domestic housing, hazard factor ≤ 0.11 in the populated north — wind governs (AS 1170.4 App A); confirm Z for the site',
    ),
  ]
}

// Loads

function timberK6({ spec, assumptions }: HouseFrameDesign): number {
  return spec.limits?.k6 ?? (assumptions.some((assumption) => assumption.includes(TROPICAL_TIMBER)) ? TROPICAL_K6 : 1)
}

function loadRows(design: HouseFrameDesign): BasisRow[] {
  const { roofG, roofQ, floorG, floorQ, floorQPoint } = mergedLoads(design.spec)
  const cladding = roofOf(design.spec)?.cladding ?? 'sheet'
  return [
    row('Roof dead load', `${roofG[cladding]} kPa (${cladding} roof incl. battens, trusses, ceiling)`),
    row('Roof live load', `max(${roofQ}, 0.12 + 1.8/A) kPa + 1.1–1.4 kN (AS/NZS 1170.1)`),
    row('Floor', `G ${floorG} kPa; Q ${floorQ} kPa + ${floorQPoint} kN`),
    row('Combinations', '1.35G; 1.2G + 1.5Q; 1.2G + Wu + ψcQ; 0.9G + Wu (uplift); serviceability G + ψsQ, Ws'),
    row('Timber k6', isTimber(design) ? `${timberK6(design)}` : NONE),
  ]
}

// The frame

function roofText(design: HouseFrameDesign): string {
  const { spec, roof, trusses } = design
  const settings = roofOf(spec)
  if (!settings) return 'none (by others)'
  const blocks = roof.blocks.map(({ id, kind, pitchDeg }) => `${id} ${kind} ${pitchDeg}°`)
  const fromPlant = spec.trussSupply === 'plant' || isTimber(design)
  const supply = fromPlant ? 'truss manufacturer designs and certifies' : 'rolled in-house — design by the engineer'
  return `${joined(blocks, ', ')}; trusses at ${settings.spacing} crs, ${trusses.placements.length} trusses (${supply})`
}

function roofBracingText({ roofBracing: { blocks, totalMetres, bottomChord } }: HouseFrameDesign): string {
  if (blocks.length === 0) return NONE
  const patterns = blocks.map(({ block, pattern, ply }) => `${block} ${pattern}${ply === 2 ? ' double' : ''}`)
  const needed = bottomChord.needed ? `; bottom-chord bracing needed (${bottomChord.reason ?? ''})` : ''
  return `${patterns.join(', ')}; ${totalMetres} m strap${needed}`
}

function wallBracingText({ bracing }: HouseFrameDesign): string {
  return joined(
    bracing.directions.map(({ level, wind, demandKN, nominalKN, structuralKN, status }) => {
      const capacity = roundTo(nominalKN + structuralKN, 2)
      return `L${level} ${wind}: ${demandKN} kN demand, ${capacity} kN capacity (${status})`
    }),
  )
}

function frameRows(design: HouseFrameDesign): BasisRow[] {
  const { spec, levels, quantities, tieDown, checks } = design
  const under = design.foundationInputs?.masonryUnder?.storeys
  const steel = `Light-gauge steel${spec.machine ? ` on ${spec.machine}` : ''}`
  const fixings = sum(tieDown.anchors.map(({ positions }) => positions.length))
  const count = (status: FrameCheck['status']) => checks.filter((check) => check.status === status).length
  return [
    row('Material', isTimber(design) ? 'Timber (MGP / LVL)' : steel),
    row(
      'Storeys / floor area',
      `${levels.length} / ${quantities.floorAreaM2} m²${under ? `, on ${counted(under, 'storey')} of masonry` : ''}`,
    ),
    row('Roof', roofText(design)),
    row('Roof bracing', roofBracingText(design)),
    row('Wall bracing', wallBracingText(design)),
    row(
      'Tie-down',
      `${tieDown.trussTies.length} truss marks tied; ${fixings} bottom-plate fixings; ${tieDown.holdDowns.length} bracing hold-downs`,
    ),
    row('Checks', `${count('pass')} pass, ${count('fail')} fail, ${count('unchecked')} for the engineer`),
  ]
}

// For the truss plant

const BATTENS = { sheet: '900–1200', tile: '330–380' }
const GRAVITY = 9.81

function ceilingText({ ceiling }: HouseFrameDesign): string {
  if (ceiling.some(({ role }) => role === 'batten')) return 'battened'
  return ceiling.length > 0 ? 'on joists' : 'none'
}

function specialLoadText({ label, kind, kg, at }: SpecialRoofLoad): string {
  const place = at ? ` at (${at.map((along) => Math.round(along) + 0).join(', ')})` : ''
  return `${label || kind} ${kg} kg${place}`
}

function exposureText(design: HouseFrameDesign): string {
  const { marineLevel, items } = design.durability
  if (!isTimber(design)) return `steel frame; marine ${marineLevel ?? 'n/a'}`
  return items.find(({ code }) => code === 'timber-hazard')?.requirement ?? NONE
}

function trussPlantRows(design: HouseFrameDesign): BasisRow[] {
  const { spec, roof, roofBracing, trusses } = design
  const settings = roofOf(spec)
  if (!settings) return [row('Roof', 'none')]
  const { cladding, spacing, overhang } = settings
  const mass = Math.round((mergedLoads(spec).roofG[cladding] * 1000) / GRAVITY)
  const pitches = new Set(roof.blocks.flatMap(({ pitchDeg, endPitchDeg }) => [pitchDeg, endPitchDeg]))
  const girders = trusses.types.flatMap(({ mark, girder }) =>
    girder ? [`${mark} ${girder.loadKN} kN / ${girder.upliftKN ?? NONE} kN`] : [],
  )
  const unrestrained = roofBracing.bottomChord.needed ? ' — NOT sufficient: bottom-chord bracing required' : ''
  return [
    row(
      'Roofing / ceiling',
      `${cladding} roof, ≈ ${mass} kg/m² all-in (battens, ceiling, insulation); ceiling ${ceilingText(design)}`,
    ),
    row('Truss spacing / pitches', `${spacing} crs; ${[...pitches].join(' / ')}°; eaves ${overhang}`),
    row(
      'Top-chord restraint',
      `battens at ≤ ${BATTENS[cladding]} crs (confirm the batten schedule); bottom chords restrained by the ceiling${unrestrained}`,
    ),
    row(
      'Internal supports',
      'trusses clear-span unless a bearing wall is shown on the layout; internal non-load-bearing walls set down with brackets',
    ),
    row('Girders (down / up)', joined(girders, '; ', 'none')),
    row(
      'Special loads',
      joined(
        (spec.specialLoads ?? []).map(specialLoadText),
        '; ',
        'none declared — confirm hot water, solar, A/C and roof anchors before design',
      ),
    ),
    row('Exposure / treatment', exposureText(design)),
  ]
}

// Standards, and what is left to do

function standards(design: HouseFrameDesign): string[] {
  const timber = [
    design.wind.cyclonic
      ? 'AS 1684.3:2021 Residential timber-framed construction — cyclonic'
      : 'AS 1684.2:2021 Residential timber-framed construction — non-cyclonic',
    'AS 1720.1:2022 Timber structures (member calculations)',
    'AS 1720.5 / AS 4440 Nail-plated timber trusses (by the truss manufacturer)',
  ]
  const steel = [
    'NASH Standard: Residential and Low-Rise Steel Framing, Parts 1 and 2',
    'AS/NZS 4600:2018 Cold-formed steel structures (member and screw calculations)',
    'AS 1397 steel sheet and strip (G550, coating class)',
  ]
  return [
    'NCC 2022 Volume Two / ABCB Housing Provisions (Part 2.2, H1D6)',
    'AS/NZS 1170.0:2002, AS/NZS 1170.1:2002, AS/NZS 1170.2:2021',
    'AS 4055:2021 Wind loads for housing',
    ...(isTimber(design) ? timber : steel),
  ]
}

function exclusions({ foundation }: FrameSpec): string[] {
  const designed = foundation?.engineer
  return [
    'Truss member, plate and connection design and the truss design certificate — the truss manufacturer / engineer.',
    designed
      ? `Footings and slab: the engineer's design ${designed.reference} (${designed.engineer}) — the foundation tab carries the loads it was made for.`
      : 'Footings, slab and anchor embedment in concrete — the engineer (AS 2870); the foundation tab carries the loads, the ground record and a preliminary selection.',
    'Distortional buckling and web crippling of light-gauge members; bearing and connection design beyond the listed connectors.',
    'Glazing, cladding and roof sheeting fixings (cyclic-tested proprietary systems in Region C/D).',
    'Every capacity marked "generic" or "unverified" until the maker\'s or the licensed standard\'s figure is entered.',
  ]
}

export function designBasis(design: HouseFrameDesign, options: DesignBasisOptions = {}): DesignBasis {
  const { routeLabel, issuable, engineerDesign, issues } = design.compliance
  return {
    engine: { name: FRAME_ENGINE_NAME, version: FRAME_ENGINE_VERSION },
    route: routeLabel,
    issuable,
    engineerDesign,
    sections: [
      { title: 'Site and building', rows: siteRows(design, options) },
      { title: 'Wind (AS 4055 / AS/NZS 1170.2)', rows: windRows(design) },
      { title: 'Loads', rows: loadRows(design) },
      { title: 'Frame', rows: frameRows(design) },
      { title: 'Truss plant design data', rows: trussPlantRows(design) },
      { title: 'Standards', rows: standards(design).map((standard) => row('', standard)) },
      {
        title: 'Software',
        rows: [
          row('Engine', `${FRAME_ENGINE_NAME} ${FRAME_ENGINE_VERSION}`),
          row('Operator', options.operator ?? NONE),
          row('Compliance route', routeLabel),
        ],
      },
    ],
    outstanding: issues
      .filter(({ severity }) => severity !== 'warn')
      .map(({ severity, message, source }) => {
        const prefix = severity === 'block' ? 'NOT FOR CONSTRUCTION' : 'ENGINEER'
        return `${prefix}: ${message} [${source}]`
      }),
    exclusions: exclusions(design.spec),
  }
}

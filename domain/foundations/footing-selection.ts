import {
  type ConcreteSpec,
  type Construction,
  concreteFor,
  HP_STIFFENED_RAFT,
  HP_STRIP_FOOTINGS,
  type RaftRow,
  type StripRow,
} from '@/domain/foundations/footing-tables'
import { HP_SITE_CLASSES, type SiteGround } from '@/domain/foundations/ground'
import type { ModuleDesign } from '@/domain/foundations/module-design'
import { type Footprint, footprintOf, internalBeams } from '@/domain/foundations/slab-outline'
import type { FoundationLoads, FoundationWallLoad } from '@/domain/frame/foundation-loads'
import type { HouseFrameDesign } from '@/domain/frame/house-frame-design'
import { isOldWall } from '@/domain/plans/building-readers'
import type { FoundationSystem } from '@/domain/plans/building-words'
import { dist } from '@/domain/plans/geometry'
import { isToGo } from '@/domain/plans/plan-readers'
import type { FloorPlan, PlanPoint, PlanRect } from '@/domain/plans/plan-record'
import { groupBy } from '@/domain/shared/lists'
import { sum } from '@/domain/shared/numbers'
import { roundTo } from '@/domain/shared/rounding'

/**
 * The footing under a designed house, far enough for a first price. A slab on the ground comes from the standard
 * designs as long as nothing speaks against them; every reason that does is kept, and sends the footing to the
 * engineer. A raised floor and factory modules stand on points, which are always the engineer's: their sizes here are
 * for quantities.
 *
 * Lengths in mm but for names that say otherwise, forces in kN.
 */

export const CONSTRUCTION_LABEL: Record<Construction, string> = {
  CF: 'Clad frame',
  AMV: 'Articulated masonry veneer',
  MV: 'Masonry veneer',
  AFM: 'Articulated full masonry',
  FM: 'Full masonry',
}

export interface StiffenedRaft extends RaftRow {
  beamWidth: number
  slabMm: number
  /** The places of the internal beams: x of those that run along y, and y of those that run along x. */
  internalLinesX: number[]
  internalLinesY: number[]
}

/** A footing under a support or a post. */
export interface FootingPoint {
  id: string
  label: string
  at: PlanPoint
  serviceKN: number
  upliftKN: number
  /** The side of a square pad; null as long as nobody knows what the ground bears. */
  padMm: number | null
  /** Concrete that holds the uplift by its weight alone. */
  upliftConcreteM3: number
}

export interface FoundationQuantity {
  key: string
  label: string
  qty: number
  unit: 'm3' | 'm' | 'm2' | 'sheet' | 'ea' | 'item'
  basis: string
}

export interface FootingSelection {
  /** The footings come from the standard designs or the engineer, or stand on points, which are the engineer's too. */
  route: 'hp-4.2' | 'engineer' | 'points'
  system: FoundationSystem
  construction: Construction
  source: string | null
  /** Why the engineer designs it. */
  reasons: string[]
  /** Each of these is there only where the house stands on it. */
  strip?: StripRow
  raft?: StiffenedRaft
  points?: FootingPoint[]
  concrete: ConcreteSpec
  notes: string[]
  quantities: FoundationQuantity[]
}

export interface FootingInput {
  house: HouseFrameDesign
  loads: FoundationLoads
  ground: SiteGround
  modules: ModuleDesign
}

const tenth = (value: number): number => roundTo(value, 1)
const hundredth = (value: number): number => roundTo(value, 2)
/** Rounds up to the next whole one, but not for what a sum of fractions leaves behind the last decimals. */
const up = (value: number): number => Math.ceil(roundTo(value, 6)) + 0

const quantity = (
  key: string,
  label: string,
  qty: number,
  unit: FoundationQuantity['unit'],
  basis: string,
): FoundationQuantity => ({ key, label, qty, unit, basis })

const concreteQuantity = ({ grade }: ConcreteSpec, use: string, m3: number, basis: string): FoundationQuantity =>
  quantity(`concrete.${grade.toLowerCase()}`, `Concrete ${grade}, ${use}`, hundredth(m3), 'm3', basis)

// The house on the ground

/** The articulated types are never read from a plan. */
export function constructionType(plan?: FloorPlan | null): Construction {
  const staying = (plan?.walls ?? []).filter((wall) => !isToGo(wall))
  const structures = staying.flatMap(({ structure }) => structure ?? [])
  if (structures.some(({ construction }) => construction === 'cavity-brick' || construction === 'block')) return 'FM'
  const isVeneer = structures.some(
    ({ construction, cladding }) => construction === 'brick-veneer' || cladding === 'brick',
  )
  return isVeneer ? 'MV' : 'CF'
}

/** The number of storeys, with the masonry under the frame. */
export const storeysOf = ({ levels, foundationInputs }: HouseFrameDesign): number =>
  levels.length + (foundationInputs.masonryUnder?.storeys ?? 0)

// Slabs

const LONGEST_SLAB_M = 18

function slabReasons(
  { siteClass }: SiteGround,
  system: FoundationSystem,
  { lengthM, storeys, corners }: { lengthM: number; storeys: number; corners: number },
): string[] {
  const reasons: string[] = []
  if (!siteClass) {
    reasons.push('No site class — the standard design is picked from the geotechnical report.')
  } else if (!HP_SITE_CLASSES.includes(siteClass)) {
    reasons.push(
      `Class ${siteClass} is outside the Housing Provisions standard designs (A, S and M) — AS 2870 Section 3 or an engineered design.`,
    )
  }
  if (lengthM > LONGEST_SLAB_M) {
    reasons.push(
      `The slab is ${tenth(lengthM)} m long — past the ${LONGEST_SLAB_M} m the Housing Provisions allow (H1D4(2)).`,
    )
  }
  if (storeys > 2) {
    reasons.push(`${storeys} storeys — the Housing Provisions footing designs stop at two (H1D4(2)).`)
  }
  if (corners > 1) reasons.push(`${corners} re-entrant corners — the Housing Provisions allow one (H1D4(2)).`)
  if (system !== 'stiffened-raft' && system !== 'strip') {
    const what = system === 'waffle-raft' ? 'A waffle raft' : 'This footing system'
    reasons.push(`${what} has no Housing Provisions standard design loaded here — AS 2870 clause 3.4 or the engineer.`)
  }
  return reasons
}

const isBearing = ({ external, roofWidth, floorWidth, construction }: FoundationWallLoad): boolean =>
  external || roofWidth > 0 || floorWidth > 0 || construction !== 'light'

function stripQuantities({ B, D, Df, reo }: StripRow, concrete: ConcreteSpec, lengthM: number): FoundationQuantity[] {
  const mesh = reo.split(' ')[0] ?? reo
  const volume = (depth: number) => (lengthM * B * depth) / 1_000_000
  return [
    concreteQuantity(
      concrete,
      'strip footings',
      volume(D) * 1.1,
      `${tenth(lengthM)} m of bearing wall × ${B} × ${D} + 10%`,
    ),
    quantity(
      `reo.beam.${mesh.toLowerCase()}`,
      `Trench mesh ${reo}`,
      tenth(lengthM * 2 * 1.1),
      'm',
      'top and bottom strips + 10% laps',
    ),
    quantity('excavation.footings', 'Footing excavation', hundredth(volume(Df)), 'm3', `to Df ${Df}`),
  ]
}

/** The fewest equal bays that are no longer than the spacing. */
function internalLines(from: number, to: number, spacingM: number | null): number[] {
  if (spacingM === null) return []
  const bays = Math.max(1, Math.ceil((to - from) / (spacingM * 1000)))
  return Array.from({ length: bays - 1 }, (_, index) => roundTo(from + ((index + 1) * (to - from)) / bays, 0))
}

const layOutRaft = (row: RaftRow, { x0, y0, x1, y1 }: PlanRect): StiffenedRaft => ({
  ...row,
  beamWidth: 300,
  slabMm: 100,
  internalLinesX: internalLines(x0, x1, row.spacingM),
  internalLinesY: internalLines(y0, y1, row.spacingM),
})

function raftQuantities(
  raft: StiffenedRaft,
  concrete: ConcreteSpec,
  { outline, areaM2, perimeterM, corners }: Footprint,
): FoundationQuantity[] {
  const { D, reo, mesh } = raft
  const beams = perimeterM + sum(internalBeams(outline, raft).map(([a, b]) => dist(a, b))) / 1000
  const beamVolume = (beams * 0.3 * (D - 100)) / 1000
  const area = tenth(areaM2)
  return [
    concreteQuantity(
      concrete,
      'stiffened raft',
      (areaM2 * 0.1 + beamVolume) * 1.05,
      `${area} m² × 100 + ${tenth(beams)} m of beam 300 × ${D - 100} below the slab, +5%`,
    ),
    quantity(
      `reo.mesh.${mesh.toLowerCase()}`,
      `Mesh ${mesh} (6 × 2.4 sheets)`,
      up((areaM2 * 1.15) / 14.4),
      'sheet',
      `${area} m² + 15% laps`,
    ),
    quantity(
      `reo.beam.${reo.replace(/^\d+-/, '').toLowerCase()}`,
      `${reo} in every beam`,
      tenth(beams * 1.1),
      'm',
      'edge + internal beams + 10% laps',
    ),
    quantity('reo.bar-chairs', 'Bar chairs (≤ 800 crs)', up(areaM2 / 0.64), 'ea', 'one per 0.8 × 0.8'),
    quantity(
      'membrane.vapour-barrier',
      '0.2 mm polyethylene underlay, medium impact (AS 2870 cl 5.3.3)',
      up(areaM2 * 1.1 + beams * (D / 1000) * 2),
      'm2',
      'slab + beam sides + 10% laps',
    ),
    quantity('excavation.beams', 'Beam trench excavation', hundredth(beamVolume), 'm3', 'beam volume below the slab'),
    quantity('concrete.pump', 'Concrete pump', 1, 'item', 'one pour'),
    ...(corners > 0
      ? [
          quantity(
            'reo.reentrant',
            'Re-entrant corner bars (2 × 3-L8TM, or 1 × 3-L11TM, or 3-N12, 2 m at 45°)',
            corners,
            'ea',
            'HP 4.2.11(4)',
          ),
        ]
      : []),
  ]
}

function raftNote({ siteClass, D, source, spacingM }: RaftRow): string[] {
  if (spacingM !== null) return []
  const beams = siteClass === 'A' ? 'no internal beams are required' : `internal beam spacing per ${source}`
  return [`Class ${siteClass}: ${beams}; the edge beam is ${D} × 300.`]
}

function slabNotes(
  plan: FloorPlan | null,
  { points }: FoundationLoads,
  { grade, coverMm, slumpMm, aggregateMm }: ConcreteSpec,
): string[] {
  const recesses = (plan?.rooms ?? []).flatMap(({ name, setdownMm = 0 }) =>
    setdownMm > 0 ? `${name} ${setdownMm} mm` : [],
  )
  return [
    ...(recesses.length > 0
      ? [
          `Set-downs: ${recesses.join(', ')} — a recess no deeper than half the slab laps the mesh 400 past it; deeper, top mesh over bottom mesh 400 and two layers of SL72 under it (HP 4.2.22).`,
        ]
      : []),
    ...points
      .filter(({ kind }) => kind === 'post')
      .map(
        ({ label, down }) =>
          `${label}: ${down} kN — a local thickening under it (HP 4.2.20: 450 × 450 × 250 up to 750 × 750 × 400 by the area it carries, SL72, 50 cover).`,
      ),
    `Concrete: ${grade} minimum, ${aggregateMm} mm aggregate, ${slumpMm} mm slump, no water added on site (HP 4.2.10); cover ${coverMm} mm to the ground, 30 to a membrane, 20 internal (HP 4.2.11(5)); laps 500 for mesh and bars ≤ 12, 700 for 12–16; chairs ≤ 800.`,
    'Slab edge 150 mm above finished ground (100 in sandy, well-drained ground; 50 above paving falling away) — HP 3.3.3.',
  ]
}

type Start = Pick<FootingSelection, 'system' | 'construction' | 'concrete' | 'reasons'>

function selectSlab({ house, loads, ground }: FootingInput, start: Start): FootingSelection {
  const { system, construction, concrete } = start
  const { groundPlan } = house.foundationInputs
  const footprint = footprintOf(groundPlan, loads)
  const { box, lengthM, corners } = footprint
  const reasons = [...start.reasons, ...slabReasons(ground, system, { lengthM, storeys: storeysOf(house), corners })]
  const fits = (row: RaftRow | StripRow) => row.siteClass === ground.siteClass && row.type === construction
  const raftRow = HP_STIFFENED_RAFT.find(fits)
  const stripRow = HP_STRIP_FOOTINGS.find(fits)
  const standard = system === 'strip' ? stripRow : raftRow
  const selection: FootingSelection = {
    ...start,
    route: reasons.length === 0 && standard ? 'hp-4.2' : 'engineer',
    source: null,
    reasons,
    notes: [],
    quantities: [],
  }
  if (system === 'strip' && stripRow) {
    const old = new Set(groundPlan?.walls.filter(isOldWall).map(({ id }) => id))
    const bearing = loads.walls.filter((wall) => isBearing(wall) && !old.has(wall.wallId))
    const lengthM = sum(bearing.map((wall) => wall.lengthM))
    const quantities = stripQuantities(stripRow, concrete, lengthM)
    return { ...selection, source: stripRow.source, strip: stripRow, quantities }
  }
  const notes = slabNotes(groundPlan, loads, concrete)
  if (!raftRow || !box) return { ...selection, notes }
  const raft = layOutRaft(raftRow, box)
  return {
    ...selection,
    source: raft.source,
    raft,
    notes: [...raftNote(raftRow), ...notes],
    quantities: raftQuantities(raft, concrete, footprint),
  }
}

// Points

interface CarriedPoint {
  id: string
  label: string
  at: PlanPoint
  service: number
  uplift: number
}

/** A post on the joint of two modules carries both of them on one footing. */
function modulePoints({ modules }: ModuleDesign): CarriedPoint[] {
  const supports = modules.flatMap((module) => module.supports)
  return [...groupBy(supports, ({ id, at }) => `${id} ${at}`).entries()].flatMap(([, together]) => {
    const [first] = together
    if (!first) return []
    return {
      id: first.id,
      label: first.label,
      at: first.at,
      service: roundTo(sum(together.map(({ sls }) => sls)), 6),
      uplift: roundTo(sum(together.map(({ uplift }) => uplift)), 6),
    }
  })
}

const postPoints = ({ foundationInputs: { posts, groundLevel } }: HouseFrameDesign): CarriedPoint[] =>
  posts
    .filter(({ level, role }) => level === groundLevel && (role === 'subfloor' || role === 'support'))
    .map(({ id, label, at, kN }) => ({ id, label, at, service: kN, uplift: 0 }))

const SMALLEST_PAD = 400
const PAD_STEP = 50
const PAD_DEPTH_M = 0.3
/** Nine tenths of the weight of concrete, in kN/m³. */
const HOLDING_KN_M3 = 0.9 * 24

function footingPoint({ id, label, at, service, uplift }: CarriedPoint, bearingKPa: number | undefined): FootingPoint {
  const lift = Math.max(0, uplift)
  const side = bearingKPa ? Math.sqrt((Math.max(0, service) / bearingKPa) * 1_000_000) : null
  return {
    id,
    label,
    at,
    serviceKN: tenth(service),
    upliftKN: tenth(lift),
    padMm: side === null ? null : Math.max(SMALLEST_PAD, up(side / PAD_STEP) * PAD_STEP),
    upliftConcreteM3: hundredth(lift / HOLDING_KN_M3),
  }
}

const PIER_M3 = Math.PI * 0.225 ** 2 * 1.5

function pointQuantities(
  system: FoundationSystem,
  points: readonly FootingPoint[],
  connections: number,
  concrete: ConcreteSpec,
): FoundationQuantity[] {
  const count = points.length
  const supports = `${count} supports`
  const connection = quantity(
    'foundation.support-connection',
    'Support-to-floor connections (min. 2 × M20 or equal, TfNSW TS 04940)',
    connections,
    'ea',
    'one per support',
  )
  if (system === 'piers') {
    const volume = sum(points.map(({ upliftConcreteM3 }) => Math.max(PIER_M3, upliftConcreteM3)))
    return [
      quantity(
        'foundation.piers',
        'Bored piers, 450 dia (preliminary depth 1.5 m or the uplift volume)',
        count,
        'ea',
        supports,
      ),
      concreteQuantity(concrete, 'piers', volume * 1.1, 'pier volume + 10% waste'),
      quantity('reo.pier-cage', 'Pier cages (engineer to detail)', count, 'ea', 'one per pier'),
      connection,
    ]
  }
  if (system === 'screw-piles') {
    const label = 'Screw piles (capacity from installation torque — engineer)'
    return [quantity('foundation.screw-piles', label, count, 'ea', supports), connection]
  }
  const pads = sum(points.map(({ padMm }) => ((padMm ?? 0) / 1000) ** 2 * PAD_DEPTH_M))
  const holding = sum(points.map(({ upliftConcreteM3 }) => upliftConcreteM3))
  return [
    quantity('foundation.pads', 'Pad footings', count, 'ea', supports),
    concreteQuantity(
      concrete,
      'pads (300 deep)',
      Math.max(pads, holding) * 1.1,
      'pad volume (or the uplift volume if larger) + 10%',
    ),
    ...(system === 'pads-and-stumps'
      ? [
          quantity(
            'foundation.stumps',
            'Steel stumps, galvanised, capped (embedment ≥ 30% of height or 450)',
            count,
            'ea',
            'one per pad',
          ),
        ]
      : []),
    connection,
  ]
}

function moduleQuantities({ modules }: ModuleDesign): FoundationQuantity[] {
  const count = modules.length
  const castIns = sum(modules.map((module) => module.castIns.filter(({ kind }) => kind !== 'lift').length))
  const floors = modules.map(
    ({ label, lengthMm, widthMm, floor }) =>
      `${label} ${Math.round(lengthMm)}×${Math.round(widthMm)}×${floor.thickness}`,
  )
  return [
    quantity('precast.module-floor', 'Precast module floors (supplier-designed)', count, 'ea', floors.join('; ')),
    quantity(
      'precast.module-floor-area',
      'Precast module floor area',
      hundredth(sum(modules.map(({ areaM2 }) => areaM2))),
      'm2',
      'sum of module footprints',
    ),
    ...(castIns > 0
      ? [quantity('precast.cast-in', 'Cast-in hold-down ferrules / plates', castIns, 'ea', 'the cast-in schedule')]
      : []),
    quantity(
      'precast.lift-inserts',
      'Lifting inserts (AS 3850.1, rated at the strength at lift)',
      count * 4,
      'ea',
      '4 per module',
    ),
    quantity('crane.module-lift', 'Crane lifts, modules onto supports', count, 'ea', 'one per module'),
    quantity('transport.module', 'Module transport loads', count, 'ea', 'one per module'),
  ]
}

function selectPoints({ house, ground, modules }: FootingInput, start: Start, isModular: boolean): FootingSelection {
  const { system, concrete } = start
  const { bearingKPa } = ground.ground
  const hasModules = modules.modules.length > 0
  const points = (hasModules ? modulePoints(modules) : postPoints(house)).map((point) =>
    footingPoint(point, bearingKPa),
  )
  const connections = hasModules ? sum(modules.modules.map(({ supports }) => supports.length)) : points.length
  return {
    ...start,
    route: 'points',
    source: null,
    reasons: [
      ...start.reasons,
      `Footings under ${isModular ? 'modules' : 'a raised floor'} on points (${system}): the Housing Provisions stump and pad tables (4.2.13) are gravity-only and class A/S only — the engineer designs these from the reaction and uplift tables. The pad sizes below are service reaction ÷ allowable bearing; the uplift column is the concrete that would hold it by weight alone (0.9 × 24 kN/m³), before skin friction or anchors.`,
    ],
    points,
    notes: bearingKPa
      ? []
      : ['No allowable bearing recorded — pad sizes are left blank until the geotechnical report gives one.'],
    quantities: [
      ...pointQuantities(system, points, connections, concrete),
      ...(isModular ? moduleQuantities(modules) : []),
    ],
  }
}

// All of them

export function selectFooting(input: FootingInput): FootingSelection {
  const { house, ground } = input
  const { groundPlan } = house.foundationInputs
  const { cyclonic, windClass } = house.wind
  const subfloor = groundPlan?.level.subfloor ?? 'slab'
  const isModular = subfloor === 'precast-module'
  const isOnPoints = isModular || subfloor === 'bearers-on-stumps' || subfloor === 'posts-and-bearers'
  const usual = isOnPoints ? (cyclonic ? 'piers' : 'pads-and-stumps') : 'stiffened-raft'
  const start: Start = {
    system: groundPlan?.level.foundation?.system ?? usual,
    construction: constructionType(groundPlan),
    concrete: concreteFor(ground.ground.exposure),
    reasons: [
      ...(cyclonic
        ? [
            `Cyclonic site (${windClass}): the standard designs are gravity designs — uplift, shear and overturning govern the footings and their tie-down, so the engineer confirms every footing against the uplift table.`,
          ]
        : []),
      ...ground.issues.filter(({ severity }) => severity === 'engineer').map(({ text }) => text),
    ],
  }
  return isOnPoints ? selectPoints(input, start, isModular) : selectSlab(input, start)
}

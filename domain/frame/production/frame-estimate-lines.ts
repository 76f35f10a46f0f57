import { designFoundation } from '@/domain/foundations/foundation-design'
import { foundationEstimateLines } from '@/domain/foundations/foundation-estimate-lines'
import { boughtGroups, boughtUnit, stockMetres } from '@/domain/frame/production/bought-lengths'
import {
  defaultTrussSupply,
  type FrameProduction,
  frameProduction,
  type TrussSupply,
} from '@/domain/frame/production/frame-production'
import { DEFAULT_LGS_COSTING, LGS_PRICE_ROWS, type LgsPriceKey } from '@/domain/frame/production/lgs-costing'
import type { CutPiece, FrameEstimateLine, FrameHardwareRow } from '@/domain/frame/records/frame-records'
import type { HouseFrameDesign, TakeoffGroup } from '@/domain/frame/records/house-frame-design'
import { roundTo } from '@/domain/shared/rounding'
import { counted } from '@/domain/shared/texts'

/*
 * A designed frame as lines of an estimate, without money: each names the phrase by which the rate book prices it. A
 * frame that the firm rolls is coil, crew hours and costs by the metre; any other is framing by the metre, trusses by
 * the area of the roof and prefabrication by the metre of wall.
 */

export const FRAME_ESTIMATE_SECTIONS = [
  { number: 1, name: 'Frame Supply', codes: ['11-01', '11-02', '11-03'] },
  { number: 2, name: 'Roof Trusses', codes: ['12-01'] },
  { number: 3, name: 'Bracing & Tie-down', codes: ['13-01', '13-02', '13-03'] },
  { number: 4, name: 'Frame Fabrication', codes: ['14-01'] },
  { number: 5, name: 'Frame Erection', codes: ['15-01'] },
  { number: 6, name: 'Foundations', codes: ['16-01', '16-02', '16-03'] },
] as const

export type FrameEstimateSection = (typeof FRAME_ESTIMATE_SECTIONS)[number]

export const frameSectionForCode = (code: string): FrameEstimateSection | null =>
  FRAME_ESTIMATE_SECTIONS.find(({ codes }) => codes.some((own) => own === code)) ?? null

export const LGS_BOOK_AS: Record<LgsPriceKey, string> = {
  coilPerTonne: 'LGS feedstock coil G550 Z275 per tonne',
  labourPerHour: 'LGS roll-forming and frame assembly crew per hour',
  fastenersPerLm: 'LGS frame assembly screws per lm',
  detailingPerLm: 'LGS frame drafting and detailing per lm',
  engineeringPerLm: 'LGS frame engineering compliance and certificate per lm',
  softwarePerLm: 'LGS frame design software per lm',
  machinePerLm: 'LGS roll former running cost per lm',
}

const steelPerMetre = (label: string): string => `${label} light gauge steel per lm`

const perMetre = ({ family, label }: TakeoffGroup): string =>
  family === 'steel' ? steelPerMetre(label) : `${label} structural timber per lm`

// Rolled by the firm

function rolledLines({ spec }: HouseFrameDesign, { machine, result, boughtIn }: FrameProduction): FrameEstimateLine[] {
  const { crew } = spec.costing ?? DEFAULT_LGS_COSTING
  const { coils, byProduct, totals } = result
  const { wall, joist, truss } = byProduct
  const made = `walls ${wall.metres} m, joists ${joist.metres} m, trusses ${truss.metres} m`
  return [
    ...coils.map((coil) => ({
      key: `coil:${coil.bmt.toFixed(2)}:${coil.stripWidth}`,
      code: '11-01',
      description: `LGS coil ${coil.bmt.toFixed(2)} BMT × ${coil.stripWidth} mm strip`,
      qty: coil.tonnes,
      unit: 't',
      basis: `${coil.metres} m rolled, ${coil.coils} coil(s)`,
      book_as: LGS_BOOK_AS.coilPerTonne,
    })),
    {
      key: 'lgs-crew',
      code: '14-01',
      description: `Roll-form and assemble on the ${machine.label} (crew of ${crew})`,
      qty: totals.elapsedHours * crew,
      unit: 'hr',
      basis: `${totals.elapsedHours} h elapsed × ${crew}: ${made}`,
      book_as: LGS_BOOK_AS.labourPerHour,
      labour: 'crew',
    },
    ...LGS_PRICE_ROWS.filter(({ unit }) => unit === 'lm').map(({ key, label }) => ({
      key: `lgs-${key}`,
      code: '14-01',
      description: label,
      qty: totals.metres,
      unit: 'm',
      basis: `${totals.metres} m rolled`,
      book_as: LGS_BOOK_AS[key],
    })),
    ...boughtIn.map(({ section, label, metres }) => ({
      key: `bought:${section}`,
      code: '11-03',
      description: `${label} (bought in)`,
      qty: metres,
      unit: 'm',
      basis: 'not rolled on the machine',
      book_as: steelPerMetre(label),
    })),
  ]
}

// Bought in lengths

const FRAMING: { source: CutPiece['source']; code: string; what: string }[] = [
  { source: 'wall', code: '11-01', what: 'wall framing' },
  { source: 'ceiling', code: '11-03', what: 'ceiling framing' },
  { source: 'floor', code: '11-02', what: 'floor joists' },
  { source: 'roof', code: '11-03', what: 'hip rafters' },
]

const groupsOf = (design: HouseFrameDesign, source: CutPiece['source'], isRolled: boolean): TakeoffGroup[] =>
  boughtGroups(
    design,
    design.cuts.filter((cut) => cut.source === source),
    isRolled,
  )

const orderText = ({ order }: TakeoffGroup): string =>
  order ? `; order ${order.map(({ qty, stockMm }) => `${qty}/${stockMetres(stockMm)}m`).join(' + ')}` : ' from coil'

const framingLines = (design: HouseFrameDesign, isRolled: boolean): FrameEstimateLine[] =>
  FRAMING.flatMap(({ source, code, what }) =>
    groupsOf(design, source, isRolled).map((group) => ({
      key: `${source}:${group.section}`,
      code,
      description: `${group.label} ${what}`,
      qty: group.totalM,
      unit: 'm',
      basis: `${group.pieces} pieces, ${group.totalM} m${orderText(group)}`,
      book_as: perMetre(group),
    })),
  )

function trussLines(design: HouseFrameDesign, supply: TrussSupply, isRolled: boolean): FrameEstimateLine[] {
  const { types, placements } = design.trusses
  const placed = `${placements.length} trusses`
  if (supply === 'in-house') {
    return groupsOf(design, 'truss', isRolled).map((group) => ({
      key: `truss-members:${group.section}`,
      code: '11-01',
      description: `${group.label} truss members`,
      qty: group.totalM,
      unit: 'm',
      basis: `${group.pieces} members across ${placed}`,
      book_as: perMetre(group),
    }))
  }
  if (types.length === 0) return []
  const schedule = types.map(({ mark, qty, role, span }) => `${mark}×${qty} ${role} ${span}`).join(', ')
  return [
    {
      key: 'trusses',
      code: '12-01',
      description: `Roof trusses, supply and deliver (${placed})`,
      qty: design.quantities.roofPlanAreaM2,
      unit: 'm2',
      basis: `Roof plan area incl. eaves; schedule ${schedule}`,
      book_as: `${materialOf(design)} roof trusses supply per m2 of roof plan`,
    },
  ]
}

const materialOf = ({ spec }: HouseFrameDesign): string => (spec.material === 'steel' ? 'Steel' : 'Timber')

// For every frame

const HARDWARE_CODES = new Map<FrameHardwareRow['group'], string>([
  ['bracing', '13-02'],
  ['flooring', '11-02'],
  ['fixings', '13-03'],
])

const hardwareLine = ({ key, label, qty, unit, basis, group }: FrameHardwareRow): FrameEstimateLine => ({
  key: `hw:${key}`,
  code: HARDWARE_CODES.get(group) ?? '13-01',
  description: label,
  qty,
  unit: boughtUnit(unit),
  basis,
  book_as: label,
})

function fabricationLine(design: HouseFrameDesign): FrameEstimateLine {
  const { wallFrameLm } = design.quantities
  return {
    key: 'fabrication',
    code: '14-01',
    description: `Prefabricate wall frames (${design.panels.length} panels)`,
    qty: wallFrameLm,
    unit: 'm',
    basis: `${wallFrameLm} lm of wall frame`,
    book_as: `Prefabricated ${materialOf(design).toLowerCase()} wall frame fabrication per lm`,
    labour: 'fabrication',
  }
}

function erectionLine(design: HouseFrameDesign): FrameEstimateLine {
  const { floorAreaM2 } = design.quantities
  return {
    key: 'erection',
    code: '15-01',
    description: 'Stand frames and trusses on site',
    qty: floorAreaM2,
    unit: 'm2',
    basis: `${floorAreaM2} m² floor area over ${counted(design.levels.length, 'storey')}`,
    book_as: `${materialOf(design)} frame and truss erection per m2 floor area`,
    labour: 'erection',
  }
}

export interface FrameEstimateOptions {
  trusses?: TrussSupply
  fabrication?: boolean
  erection?: boolean
  /** The foundation is priced only when asked for: a house's footings are often priced elsewhere. */
  foundation?: boolean
}

export function frameEstimateLines(
  design: HouseFrameDesign,
  { trusses = defaultTrussSupply(design), fabrication = true, erection = true, foundation }: FrameEstimateOptions = {},
): FrameEstimateLine[] {
  const production = frameProduction(design, trusses)
  const isRolled = production !== null
  const lines = [
    ...(production ? rolledLines(design, production) : []),
    ...framingLines(design, isRolled),
    ...trussLines(design, trusses, isRolled),
    ...design.hardware.map(hardwareLine),
    ...(!production && fabrication ? [fabricationLine(design)] : []),
    ...(erection ? [erectionLine(design)] : []),
    ...(foundation && design.foundationInputs?.groundPlan ? foundationEstimateLines(designFoundation(design)) : []),
  ]
  return lines
    .map((line) => ({ ...line, qty: roundTo(line.qty, line.unit === 't' ? 3 : 1) }))
    .filter(({ qty }) => qty > 0)
}

import { routeLabel } from '@/domain/frame/design/compliance/scope-limits'
import { DEFAULT_LOADS } from '@/domain/frame/records/design-loads'
import { EMPTY_CONNECTIONS } from '@/domain/frame/records/frame-connections'
import type { FrameSpec, HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import type { SiteWind } from '@/domain/frame/wind/resolve-site-wind'

/** The design of a house without a stud wall to frame. */
export const empty = (spec: FrameSpec, wind: SiteWind, warnings: string[]): HouseFrameDesign => ({
  spec,
  levels: [],
  panels: [],
  trusses: { types: [], placements: [], ridgeDir: null, kgEach: {} },
  roof: { blocks: [], loose: [] },
  ceiling: [],
  floors: [],
  structure: { beams: [], posts: [] },
  bracing: { elements: [], directions: [], warnings: [] },
  tieDown: { netUpliftKPa: 0, trussTies: [], anchors: [], holdDowns: [], warnings: [] },
  wind,
  checks: [],
  takeoff: [],
  cuts: [],
  hardware: [],
  quantities: { wallFrameLm: 0, floorAreaM2: 0, roofPlanAreaM2: 0, perLevel: [] },
  weights: { totalKg: 0, wallsKg: 0, trussesKg: 0, ceilingKg: 0, floorsKg: 0, heaviestPanel: null },
  plateLevel: 0,
  choices: { walls: {}, lintels: {} },
  warnings,
  assumptions: [],
  compliance: {
    route: 'engineer',
    routeLabel: routeLabel('engineer'),
    issues: [],
    issuable: false,
    engineerDesign: false,
  },
  roofBracing: { blocks: [], totalMetres: 0, bottomChord: { needed: false }, warnings: [] },
  durability: { items: [], lines: [] },
  planChecks: [],
  connections: EMPTY_CONNECTIONS,
  foundationInputs: {
    groundPlan: null,
    groundLevel: 0,
    loads: DEFAULT_LOADS,
    roofCladding: 'sheet',
    walls: {},
    posts: [],
    girders: [],
  },
})

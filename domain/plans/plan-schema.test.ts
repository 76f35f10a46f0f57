import { expect, test } from 'vitest'
import type { FloorPlan } from '@/domain/plans/plan-record'
import { planSchema } from '@/domain/plans/plan-schema'
import { boxPlan } from '@/tests/plans'

/** Every field there is, each once: one that the check forgets would vanish from stored plans. */
const FULL: FloorPlan = {
  version: 2,
  level: {
    name: 'Ground',
    ffl: 100,
    ceilingH: 2700,
    storey: 1,
    over: 'Basement',
    subfloor: 'slab',
    foundation: { system: 'piers', underfloorMm: 600, enclosure: 'skirted' },
  },
  areaBasis: 'gross',
  nodes: [
    { id: 'a', p: [0, 0] },
    { id: 'b', p: [4000.5, -1] },
  ],
  walls: [
    {
      id: 'w',
      a: 'a',
      b: 'b',
      t: 10,
      type: 'stud',
      h: 2400,
      fireRating: '60/60/60',
      phase: 'new',
      curve: 'arc',
      color: '#AABBCC',
      src: 'hand',
      structure: {
        external: true,
        bearing: 'bearing',
        construction: 'timber-frame',
        cladding: 'sheet',
        raked: { hA: 2400, hB: 3000 },
      },
    },
  ],
  openings: [
    {
      id: 'o',
      wall: 'w',
      offset: 0,
      w: 820,
      h: 2040,
      sill: 0,
      kind: 'door',
      leaf: 770,
      swing: 'left',
      rough: false,
    },
  ],
  rooms: [
    {
      id: 'r',
      name: 'Kitchen',
      number: '',
      seed: [1, 1],
      finishes: { floor: 'Tile', wall: 'Paint', ceiling: 'Paint', skirting: 'None' },
      ceilingH: 2400,
      ceiling: {
        type: 'feature',
        gridOrigin: [0, 0],
        gridRot: 45,
        accessPanels: [{ p: [1, 1], w: 450, d: 450 }],
        luxTarget: { lux: 320, source: 'AS 1680' },
        note: 'Raked',
      },
      use: 'food',
      circulation: false,
      setdownMm: 40,
    },
  ],
  placements: [
    {
      id: 'p',
      kind: 'equipment',
      ref: '',
      p: [1, 1],
      rot: 90,
      footprint: { w: 600, d: 600 },
      shape: 'round',
      label: 'Oven',
      needs: {
        power: { phase: 3, amps: 20, dedicated: true },
        water: 'cold',
        waste: true,
        gas: true,
        condensate: true,
        data: true,
        exhaust: true,
      },
      sweep: { end: [2, 2], through: [1, 2], depth: 600, h: 900, mount: 'floor', benchtop: true },
      light: { fixture: 'spot', color: '#ffffff', intensity: 0, mountH: 2100 },
    },
  ],
  devices: [
    {
      id: 'd',
      layer: 'power',
      type: 'GPO1',
      p: [1, 1],
      rot: 0,
      mount: 'wall',
      mountH: 300,
      host: { wall: 'w', along: 100, face: -1 },
      serves: 'p',
      zone: 'Z1',
      light: { color: '#ffffff', intensity: 1, watts: 8 },
      phase: 'new',
      src: 'model',
      note: 'Beside the door',
    },
    { id: 'e', layer: 'power', type: 'GPO1', p: [1, 1], rot: 0, mount: 'joinery', host: { placement: 'p' } },
  ],
  schedules: {
    types: [
      {
        code: 'X',
        layer: 'lighting',
        kind: 'downlight',
        label: 'Ours',
        mount: 'ceiling',
        mountH: 0,
        watts: 8,
        kelvin: 3000,
        cri: 90,
        emergency: 'maintained',
        sealed: true,
        phase: 1,
        amps: 1,
        dedicated: false,
        assemblyKey: 'K',
        source: 'Schedule',
      },
    ],
  },
  dimensions: [{ id: 'm', kind: 'chain', anchors: ['a', 'b'], offset: -300 }],
  origin: {
    source: 'traced',
    documentId: 'doc',
    page: 1,
    sourceDocumentPath: 'a/b.pdf',
    renderPx: [100, 200],
    mmPerPx: 12.5,
    scale: { how: 'dimensions', samples: 4, spreadPct: 0.3 },
    verified: { by: 'Sam', at: '2026-03-10', note: 'On site' },
  },
  shell: {
    tenancyAreaM2: 120,
    ceilingH: 3000,
    slabToSlab: 4000,
    leaseLine: [[0, 0]],
    shopfrontLine: [[0, 0]],
    setbackMm: 0,
    columns: [{ p: [0, 0], w: 400, d: 400, shape: 'rect', note: 'C1' }],
    services: [{ kind: 'grease-trap', p: [0, 0], note: 'Shared' }],
    egress: [{ openingId: 'o', requiredWidthMm: 1000, note: 'Exit' }],
    constraints: ['No work on Sundays'],
  },
  roof: {
    blocks: [
      {
        id: 'rb',
        rect: { x0: 0, y0: 0, x1: 4000, y1: 3000 },
        form: 'hip',
        ridge: 'x',
        pitchDeg: 22.5,
        endPitchDeg: 30,
        ends: { start: 'gable', end: 'open' },
        highSide: 'start',
        overhang: 450,
        hipSetback: 900,
        bearing: 'walls',
        label: 'Main',
      },
    ],
    cladding: 'sheet',
    pitchDeg: 22.5,
    overhang: 450,
  },
  structure: {
    beams: [{ id: 'b', a: [0, 0], b: [4000, 0], role: 'roof', section: 'x', label: 'B1' }],
    posts: [{ id: 'p', p: [0, 0], role: 'girder', section: 'x', w: 90, d: 90, label: 'P1' }],
    voids: [{ id: 'v', rect: { x0: 0, y0: 0, x1: 1, y1: 1 }, kind: 'stair', label: 'Stair' }],
    modules: [
      {
        id: 'M1',
        rect: { x0: 0, y0: 0, x1: 1, y1: 1 },
        label: 'Module 1',
        floor: {
          type: 'rc-solid',
          thickness: 150,
          edgeBeamMm: 0,
          fcMPa: 40,
          fcLiftMPa: 20,
          supplier: 'Plant',
          frameSetbackMm: 50,
          anchors: 'cast-in',
        },
      },
    ],
  },
  site: {
    northDeg: -30,
    windClass: 'N3',
    wind: { region: 'B', terrain: 'TC2.5', shielding: 'PS', topography: 'T1' },
    classifiedBy: 'Engineer',
    note: 'Hill',
    ground: {
      siteClass: 'H1-D',
      basis: 'geotech',
      reportRef: 'G-1',
      confirmedBy: 'Engineer',
      ysMm: 45,
      hsM: 1.8,
      bearingKPa: 100,
      foundingDepthMm: 600,
      fill: 'controlled',
      fillDepthMm: 300,
      cutDepthMm: 0,
      trees: true,
      groundwater: false,
      rockDepthMm: 5000,
      exposure: 'A2',
      vcp: 'low',
      note: 'Clay',
    },
  },
  annotations: [{ any: null }],
}

test('a plan with every field there is comes through whole', () => {
  expect(planSchema(FULL)).toEqual({ ok: true, value: FULL })
})

test('fields that nobody knows are left out', () => {
  const plan = boxPlan()
  const more = { ...plan, mood: 'good', walls: plan.walls.map((wall) => ({ ...wall, mood: 'bad' })) }
  expect(planSchema(more)).toEqual({ ok: true, value: plan })
})

const level = (more: object) => ({ level: { name: '', ffl: 0, ceilingH: 2700, ...more } })
const wall = (more: object) => ({ walls: [{ id: 'w', a: 'a', b: 'b', t: 92, type: 'stud', ...more }] })
const nodes = (count: number) => ({
  nodes: Array.from({ length: count }, (_, index) => ({ id: `${index}`, p: [0, 0] })),
})
const dimension = (count: number) => ({
  dimensions: [{ id: 'm', kind: 'chain', anchors: Array(count).fill('a'), offset: 0 }],
})

test.each([
  ['no version', { version: undefined }, null],
  ['a later version', { version: 3 }, 'version'],
  ['half a version', { version: 1.5 }, 'version'],
  ['the lowest storey', level({ storey: -5 }), null],
  ['a storey below it', level({ storey: -6 }), 'level.storey'],
  ['a low ceiling', level({ ceilingH: 1499 }), 'level.ceilingH'],
  ['no subfloor, as null', level({ subfloor: null }), 'level.subfloor'],
  ['a thin wall', wall({ t: 9 }), 'walls.0.t'],
  ['a short colour', wall({ color: '#abc' }), 'walls.0.color'],
  ['a colour without its sign', wall({ color: 'aabbcc' }), 'walls.0.color'],
  ['a point in space', { nodes: [{ id: 'a', p: [0, 0, 0] }] }, 'nodes.0.p'],
  ['a point nowhere', { nodes: [{ id: 'a', p: [0, Number.NaN] }] }, 'nodes.0.p.1'],
  ['as many nodes as may be', nodes(4000), null],
  ['one node more', nodes(4001), 'nodes'],
  ['a dimension of one node', dimension(1), 'dimensions.0.anchors'],
  ['a dimension of 65 nodes', dimension(65), 'dimensions.0.anchors'],
])('%s', (_, more, path) => {
  const checked = planSchema({ ...boxPlan(), ...more })
  expect(checked.ok ? null : checked.issues.map((issue) => issue.path.join('.'))).toEqual(path === null ? null : [path])
})

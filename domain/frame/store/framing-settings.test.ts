import { expect, test } from 'vitest'
import { DEFAULT_LGS_COSTING } from '@/domain/frame/production/lgs-costing'
import { DEFAULT_TOOLING } from '@/domain/frame/production/machine-members'
import { parseFrameSpec } from '@/domain/frame/store/frame-spec'
import { parseFramingSettings } from '@/domain/frame/store/framing-settings'
import { FRAMETEC_SFS_CC75_250 as FRAMETEC } from '@/domain/joinery/roll-formers'

const NONE = { spanRules: [], bracingTypes: [], connectors: [], tooling: DEFAULT_TOOLING }
const span = { application: 'rafter', section: '90x45', maxSpan: '2400', note: 'ours' }
const brace = { key: 'b', label: 'Brace', kind: 'strap', unitKNm: 1.5, minLength: 1500 }
const tie = { key: 't', label: 'Tie', use: 'truss', capacityKN: 4 }

test.each<[string, unknown, object]>([
  ['nothing', null, {}],
  ['a text', 'N3', {}],
  ['a list', [{ windClass: 'N3' }], {}],
  ['a wind class', { windClass: 'N3' }, { windClass: 'N3' }],
  ['no wind class', { windClass: 'N9' }, {}],
  [
    'a span typed into a form',
    { spanRules: [span, { ...span, maxSpan: 0 }, { ...span, maxSpan: 'long' }, null] },
    { spanRules: [{ application: 'rafter', section: '90x45', maxSpan: 2400, source: '', verified: false }] },
  ],
  [
    'what only the engineering tables say',
    {
      spanRules: [{ ...span, application: 'beam' }],
      bracingTypes: [
        { ...brace, family: 'steel', strap: {} },
        { ...brace, unitKNm: 21 },
      ],
      connectors: [
        { ...tie, cyclonic: true },
        { ...tie, use: 'plate' },
      ],
    },
    {
      bracingTypes: [{ ...brace, source: '', verified: false }],
      connectors: [{ ...tie, family: 'any', source: '', verified: false }],
    },
  ],
  ['one service hole too many', { tooling: { machine: 'generic', serviceHoles: [1, 2, 3, 4, 5, 6, 7] } }, {}],
  ['tooling in part', { tooling: { machine: 'generic' } }, { tooling: { ...DEFAULT_TOOLING, machine: 'generic' } }],
  ['a machine of nobody', { machine: 'constructor', machineEdits: { constructor: { gauges: [1] } } }, {}],
  [
    'an edited machine',
    { machine: FRAMETEC.key, machineEdits: { [FRAMETEC.key]: { gauges: ['0.95', 6, -1, null], lipDefault: null } } },
    { machine: FRAMETEC.key, machineEdits: { [FRAMETEC.key]: { gauges: [0.95] } } },
  ],
  ['an untouched edit', { machineEdits: { [FRAMETEC.key]: {} } }, { machineEdits: { [FRAMETEC.key]: {} } }],
  ['costing by default', { costing: {} }, { costing: DEFAULT_LGS_COSTING }],
  ['costing without a crew', { costing: { crew: 0, density: 7850 } }, {}],
])('settings of %s', (_, raw, expected) => {
  expect(parseFramingSettings(raw)).toEqual({ ...NONE, ...expected })
})

test('the first 200 sound rows of a longer table', () => {
  const rows = Array.from({ length: 250 }, (_, at) => ({ ...span, maxSpan: at % 25 === 0 ? -1 : at }))
  const { spanRules } = parseFramingSettings({ spanRules: rows })
  expect([spanRules.length, spanRules[0]?.maxSpan, spanRules.at(-1)?.maxSpan]).toEqual([200, 1, 208])
})

test('which briefs can be read', () => {
  const long = (length: number) => ({
    material: 'steel',
    note: 'x'.repeat(length - '{"material":"steel","note":""}'.length),
  })
  const readable = [{ material: 'timber', roof: null, walls: {}, own: 1 }, long(200_000)]
  expect(readable.map(parseFrameSpec)).toEqual(readable)
  const unreadable = [null, [], { material: 'straw' }, { material: 'timber', walls: [] }, long(200_001)]
  expect(unreadable.map(parseFrameSpec)).toEqual(unreadable.map(() => null))
})

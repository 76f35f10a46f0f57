import { expect, test } from 'vitest'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'
import {
  FRAMETEC_SFS_CC75_250 as FRAMETEC,
  gaugeAtLeast,
  machineByKey,
  machineLadder,
  machineSectionKey,
  machineSections,
} from '@/domain/joinery/roll-formers'
import { canRoll, combinedSpeed, machineWallTypes, stripWidth } from '@/domain/joinery/roll-forming'

function known(key: string): FrameSection {
  const section = sectionByKey(key)
  if (!section) throw new Error(`No section ${key}`)
  return section
}

const channel = (web: number, flange: number, lip: number, bmt: number): FrameSection => ({
  ...known('lgs-c89-075'),
  profile: { web, flange, lip, bmt },
})

test("a firm's copy of a machine goes before the built-in one", () => {
  const copy = { ...FRAMETEC, gauges: [1.15] }
  expect(machineByKey(FRAMETEC.key, [copy])).toBe(copy)
  expect(machineByKey(FRAMETEC.key, [])).toBe(FRAMETEC)
  expect(machineByKey('', [{ ...FRAMETEC, key: '' }])).toBeNull()
  expect(machineByKey('FRAMETEC-SFS-CC75-250')).toBeNull()
})

test.each([
  [89, 41.5, 12, 0.75, 190.8],
  [250, 41.5, 12, 2.4, 340.3],
  [75, 37, 12, 2.4, 156.3],
  [89, 41.5, 0, 0.75, 169.4],
  [89, 41, 11, 0.75, 187.8],
])('C%d×%d with a lip of %d in %d is rolled from a strip of %d', (web, flange, lip, bmt, width) => {
  expect(stripWidth(null, web, flange, lip, bmt)).toEqual({ width, source: 'calculated' })
})

test('the strip that the supplier slits is taken when it is for this channel', () => {
  const row = { web: 89, flange: 41.505, lip: 12, bmt: 0.75, width: 191 }
  const widthWith = (stripWidths: (typeof row)[]) => stripWidth({ ...FRAMETEC, stripWidths }, 89, 41.5, 12, 0.75)
  expect(widthWith([row])).toEqual({ width: 191, source: 'supplier' })
  expect(widthWith([{ ...row, flange: 41.4 }])).toEqual({ width: 190.8, source: 'calculated' })
})

test('the built-in machine makes 60 sections, can roll them all, and everybody finds them', () => {
  const sections = machineSections(FRAMETEC)
  const strips = sections.map((section) => section.stripWidth ?? 0)
  expect(sections).toHaveLength(60)
  expect([Math.min(...strips), Math.max(...strips)]).toEqual([156.3, 351.8])
  expect(sections.filter((section) => !canRoll(FRAMETEC, section).ok)).toEqual([])
  expect(sectionByKey('lgs-c89x415-075')).toMatchObject({
    label: 'C89×41.5 0.75 BMT',
    machine: FRAMETEC.key,
    stripWidth: 190.8,
    stripSource: 'calculated',
  })
})

test.each<[string, FrameSection, string[]]>([
  ['timber', known('mgp10-90x45'), ['not a steel section']],
  ['a post', known('shs-89x89-35'), ['not a lipped C (a bought-in section)']],
  ['a flange of 41', known('lgs-c89-075'), ['flange 41 is not 41.5 or 37']],
  [
    'a web of 300',
    channel(300, 41.5, 15, 0.75),
    ["web 300 is not one of the machine's 75 / 89 / 150 / 200 / 250", 'strip 407.8 is outside 146.8–403.6'],
  ],
  ['a plain channel', channel(75, 37, 0, 2.4), ['strip 140.7 is outside 146.8–403.6']],
  ['thick steel', channel(89, 41.5, 7, 3), ['lip 7 is outside 8–15', '3 BMT is outside 0.75–2.5']],
])('it cannot roll %s', (_, section, reasons) => {
  expect(canRoll(FRAMETEC, section)).toEqual({ ok: false, reasons })
})

test.each([
  [0, 12],
  [2, 11],
  [4.5, 8.5],
  [9, 5],
])('with %d operations a metre it rolls %d m a minute', (operations, speed) => {
  expect(combinedSpeed(FRAMETEC, operations)).toBe(speed)
})

test('a member steps up through the gauges, then to the next web', () => {
  const ladder = machineLadder(FRAMETEC, 150)
  expect(ladder).toHaveLength(18)
  expect(ladder.slice(5, 7)).toEqual(['lgs-c150x415-240', 'lgs-c200x415-075'])
  expect(machineLadder(FRAMETEC)).toHaveLength(30)
  expect(machineLadder(FRAMETEC, 0, 37)[0]).toBe('lgs-c75x370-075')
})

test.each([
  [0.95, 0.95],
  [0.9500000001, 0.95],
  [1, 1.15],
  [3, 2.4],
])('steel of at least %d is run in %d', (wanted, gauge) => {
  expect(gaugeAtLeast(FRAMETEC, wanted)).toBe(gauge)
})

test('a thickness that the machine cannot hold exactly still gives its key', () => {
  expect(machineSectionKey(150, 37, 1.15)).toBe('lgs-c150x370-115')
})

test('its walls stand on its own 89 channel', () => {
  const [external, internal] = machineWallTypes(FRAMETEC)
  expect(external).toEqual({
    key: 'frametec-sfs-cc75-250-external-89',
    label: 'External wall — Frametec SFS-CC75-250 C89',
    description:
      'Roll-formed on the Frametec SFS-CC75-250: C89×41.5 at 600, single tracks, wrap + cladding outside, 13mm plasterboard inside.',
    member: 'lgs-c89x415-075',
    t: 89,
    spacing: 600,
    plates: { top: 1, bottom: 1 },
    linings: { a: [{ material: 'cladding-fc-weatherboard', t: 9 }], b: [{ material: 'plasterboard-13', t: 13 }] },
    external: true,
  })
  expect(internal.description).toMatch(/single tracks, 13mm plasterboard both sides\.$/)
  expect(internal).not.toHaveProperty('external')
})

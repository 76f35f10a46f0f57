import { expect, test } from 'vitest'
import {
  type DurabilityInput,
  durabilityFor,
  marineIsolationLevel,
} from '@/domain/frame/design/compliance/frame-durability'

const STEEL: DurabilityInput = {
  material: 'steel',
  cyclonic: false,
  slabPerimeterM: 0,
  metalRoof: false,
  roofAreaM2: 0,
  lightCladWallM2: 0,
}
const NT = { jurisdiction: 'AU-NT' }

const itemsOf = (input: Partial<DurabilityInput>) =>
  durabilityFor({ ...STEEL, ...input }).items.map(({ code, severity }) => `${code} ${severity}`)

test.each([
  [undefined, 'unknown'],
  [{}, 'unknown'],
  [{ surfM: 250 }, 'no-warranty'],
  [{ surfM: 5000, exposedM: 299, calmM: 5000 }, 'no-warranty'],
  [{ exposedM: 300 }, 2],
  [{ surfM: 800 }, 3],
  [{ calmM: 50 }, 3],
  [{ surfM: 5000, exposedM: 5000, calmM: 100 }, 3],
  [{ surfM: 5000, exposedM: 5000, calmM: 101 }, 1],
  [{ surfM: 1500 }, 2],
])('salt water at %j asks for isolation %s', (marine, level) => {
  expect(marineIsolationLevel(marine)).toBe(level)
})

test('what a steel frame needs follows its site and its make', () => {
  const always = ['fasteners note', 'incompatible note', 'earthing note']
  expect(itemsOf({})).toEqual(['marine-unknown note', ...always])
  expect(itemsOf({ cyclonic: true })[0]).toBe('marine-unknown warn')
  const full = { slabPerimeterM: 40, metalRoof: true, roofAreaM2: 187.26, lightCladWallM2: 90 }
  expect(itemsOf({ ...full, site: { ...NT, latitudeDeg: -12.4, marine: { surfM: 250 } } })).toEqual([
    'marine-300 block',
    'dpc warn',
    'fasteners note',
    'incompatible note',
    'thermal-break-roof warn',
    'thermal-break-wall note',
    'earthing note',
    'termite-steel note',
  ])
  const quantities = (site: DurabilityInput['site']) =>
    durabilityFor({ ...STEEL, ...full, site }).lines.map(({ qty, unit }) => `${qty} ${unit}`)
  expect(quantities({ latitudeDeg: -27.5 })).toEqual(['42 m', '187.3 m2', '90 m2'])
  expect(quantities(NT)).toEqual(['42 m', '187.3 m2'])
})

test.each<[Partial<DurabilityInput>, isTropical: boolean]>([
  [{ site: { latitudeDeg: -12.4 } }, true],
  [{ site: { ...NT, latitudeDeg: -23.7 }, cyclonic: true }, false],
  [{ site: NT, cyclonic: true }, true],
  [{ site: NT }, false],
  [{ cyclonic: true }, false],
])('timber at %j is treated for the tropics: %s', (input, isTropical) => {
  const { items, ...others } = durabilityFor({ ...STEEL, ...input, material: 'timber' })
  expect(items.map(({ severity }) => severity)).toEqual([isTropical ? 'warn' : 'note'])
  expect(items[0]?.requirement.includes('"naturally termite-resistant"')).toBe(isTropical && !!input.site?.jurisdiction)
  expect(others).toEqual({ lines: [] })
})

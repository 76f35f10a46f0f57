import { expect, test } from 'vitest'
import { frameScene } from '@/domain/frame/design/result/frame-scene'
import { steelHouse, timberHouse } from '@/tests/frames'

test('each piece of a wall lies between its linings', () => {
  const house = timberHouse()
  const [panel] = house.panels
  const items = frameScene(house).filter(({ ref, kind }) => kind === 'wall' && ref === panel?.label)
  expect(items).toHaveLength(panel?.parts.length ?? 0)
  expect(items[0]?.target).toEqual({ kind: 'wall', level: 0, wallId: panel?.wallId })
  // The frame's own members stand on its centre line.
  const framing = items.filter(({ member }) => member.kind === 'panel' && panel?.parts[member.part]?.role === 'stud')
  expect(new Set(framing.map(({ c }) => c[2]))).toEqual(new Set([panel?.origin[1]]))
  expect(items.some((item) => 'section' in item)).toBe(false)
})

test('bracing: crossed straps or one sheet, and none without its panel', () => {
  const house = steelHouse()
  const [element] = house.bracing.elements
  if (!element) throw new Error('The house has no bracing.')
  const bracingOf = (change: Partial<typeof element>) => {
    house.bracing.elements = [{ ...element, ...change }]
    return frameScene(house).filter(({ kind }) => kind === 'bracing')
  }
  const [up, down, ...more] = bracingOf({ kind: 'strap' })
  expect([up?.roll, more]).toEqual([-(down?.roll ?? 0), []])
  expect(bracingOf({ kind: 'sheet' }).map(({ s }) => s[2])).toEqual([7])
  expect(bracingOf({ panel: 'gone' })).toEqual([])
})

test('trusses of a known type, and posts from the ground', () => {
  const house = timberHouse()
  const [type] = house.trusses.types
  house.trusses.placements = house.trusses.placements.slice(0, 1)
  const [post] = house.structure.posts
  if (post) Object.assign(post, { y: 0, length: 2400 })
  const scene = frameScene(house)
  expect(scene.filter(({ kind }) => kind === 'truss')).toHaveLength(type?.members.length ?? 0)
  expect(scene.find(({ ref }) => ref === 'post')?.c[1]).toBe(1200)
  house.trusses.types = []
  expect(frameScene(house).filter(({ kind }) => kind === 'truss')).toEqual([])
})

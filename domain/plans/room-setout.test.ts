import { expect, test } from 'vitest'
import { resolveRoom, resolveSetoutWall, roomSetout, sideOfInward } from '@/domain/plans/room-setout'
import { boxPlan } from '@/tests/plans'

const seed: [number, number] = [1000, 1000]

test('the sides of a room are named after where they lie', () => {
  const setout = roomSetout(boxPlan(), 'r1')
  expect(setout).toMatchObject({ name: 'Bedroom', areaM2: 11.36, centroid: [2000, 1500] })
  expect(setout?.walls.map(({ wallId, side, length, inward }) => [wallId, side, length, inward])).toEqual([
    ['w1', 'north', 3908, [0, 1]],
    ['w2', 'east', 2908, [-1, 0]],
    ['w3', 'south', 3908, [0, -1]],
    ['w4', 'west', 2908, [1, 0]],
  ])
  expect(sideOfInward([Math.SQRT1_2, Math.SQRT1_2])).toBe('angled')
  expect(roomSetout(boxPlan(), 'r2')).toBeNull()
  expect(roomSetout(boxPlan(), 'r1', [])).toBeNull()
})

test('a room is found by its id, its number, its name, or a part of the name', () => {
  const rooms = [
    { id: 'a', name: 'Main kitchen', number: '1.01', seed },
    { id: 'b', name: 'Kitchenette', number: '1.02', seed },
    { id: 'c', name: 'Store', number: 'a', seed },
  ]
  const found = (reference: unknown) => resolveRoom(boxPlan({ rooms }), reference)?.id ?? null
  expect([' 1.02 ', 'kit', 'KITCHEN', 'itchen', 'a', 'A', 'bath', '  ', null].map(found)).toEqual([
    'b',
    'b',
    'b',
    'a',
    'a',
    'c',
    null,
    null,
    null,
  ])
})

test('a side is found by its place, by the way it lies, or by its wall', () => {
  const setout = roomSetout(boxPlan(), 'r1')
  const found = (reference: unknown) => (setout && resolveSetoutWall(setout, reference)?.wallId) ?? null
  expect(['N', 'west', 'longest', 2, ' 2 ', 'w3', 'W3', 4, '', undefined].map(found)).toEqual([
    'w1',
    'w4',
    'w1',
    'w3',
    'w3',
    'w3',
    null,
    null,
    null,
    null,
  ])
})

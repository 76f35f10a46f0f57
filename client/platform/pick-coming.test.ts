import { expect, test, vi } from 'vitest'
import { awaitPick, pickComing, stopWaitingForPick } from '@/client/platform/pick-coming'

vi.mock('react-native', () => ({ Platform: { OS: 'ios' } }))

test('a photo that nobody waited for ends no wait for the next one', async () => {
  let give = (_: string[]) => {}
  const first = awaitPick('photos', () => new Promise<string[]>((resolve) => (give = resolve)))
  stopWaitingForPick()
  awaitPick('photo', () => new Promise<string[]>(() => {}))
  give(['late'])
  expect(await first).toEqual(['late'])
  expect(pickComing()).toBe('photo')
})

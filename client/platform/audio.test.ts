import { afterEach, beforeEach, expect, test, vi } from 'vitest'

interface Said {
  onDone: () => void
}
const said: Said[] = []
vi.mock('expo-speech', () => ({ speak: (_: string, options: Said) => void said.push(options) }))
vi.mock('expo-audio', () => ({}))

// The phone's file: without the ending, the browser's would come.
const { audio } = await vi.importActual<typeof import('@/client/platform/audio')>('./audio.ts')

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('a sentence is over when it was said, and some time later on a phone without a voice', async () => {
  const over: string[] = []
  audio.say('One.').then(() => over.push('One.'))
  said[0]?.onDone()
  await vi.advanceTimersByTimeAsync(0)
  audio.say('Two.').then(() => over.push('Two.'))
  await vi.advanceTimersByTimeAsync(5_000)
  expect(over).toEqual(['One.'])
  await vi.advanceTimersByTimeAsync(1_000)
  expect(over).toEqual(['One.', 'Two.'])
})

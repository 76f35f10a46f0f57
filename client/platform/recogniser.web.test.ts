import { afterEach, expect, test, vi } from 'vitest'
import { recogniser } from '@/client/platform/recogniser.web'

afterEach(() => {
  vi.unstubAllGlobals()
})

test('what a stopped recogniser still hears belongs to its own turn', () => {
  const made: { onend: () => void; onresult: (event: object) => void }[] = []
  vi.stubGlobal(
    'SpeechRecognition',
    class {
      onend = () => undefined
      onresult = () => undefined
      start = () => void made.push(this)
    },
  )
  const told: string[] = []
  const begin = (name: string) => {
    const leave = recogniser.subscribe({
      onResult: (words, isFinal) => told.push(`${name}: ${words} ${isFinal}`),
      onError: () => undefined,
      onEnd: () => {
        told.push(`${name} ends`)
        leave()
      },
    })
    recogniser.start([])
  }
  begin('first')
  begin('second')
  made[0]?.onresult({ resultIndex: 1, results: [{}, { 0: { transcript: 'Hi' }, isFinal: true }] })
  made[0]?.onend()
  made[0]?.onend()
  made[1]?.onresult({ resultIndex: 0, results: [{ 0: { transcript: 'So' }, isFinal: false }] })
  expect(told).toEqual(['first: Hi true', 'first ends', 'second: So false'])
})

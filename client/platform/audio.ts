/** What the phone says: clips, and its own voice. Nothing here fails: what can't be played is over at once. */
import { createAudioPlayer, setAudioModeAsync } from 'expo-audio'
import { speak, stop } from 'expo-speech'

export interface Playing {
  /** When the clip has ended, was stopped, or could not be played. */
  done: Promise<void>
  stop: () => void
}

/** An iPhone gives its sound back a moment after a clip, also when a microphone has been opened since. */
const GIVES_BACK_MS = 150
let givenBack: Promise<void> = Promise.resolve()

/** A phone without a voice, or one that a call has silenced, never tells that it ended. */
const longest = (text: string) => 5000 + text.length * 150

export const audio = {
  /** Heard with the phone on silent too, and other apps become quieter meanwhile. */
  prepare: (): Promise<void> =>
    setAudioModeAsync({ playsInSilentMode: true, interruptionMode: 'duckOthers' }).catch(() => undefined),

  play: (address: string): Playing => {
    let end = () => {}
    const done = new Promise<void>((resolve) => {
      end = resolve
    })
    let release = end
    try {
      const player = createAudioPlayer({ uri: address })
      release = () => {
        try {
          player.removeAllListeners('playbackStatusUpdate')
          player.pause()
          player.remove()
        } catch {
          // It was released already.
        }
        givenBack = new Promise((resolve) => setTimeout(resolve, GIVES_BACK_MS))
        end()
      }
      player.addListener('playbackStatusUpdate', ({ didJustFinish, error }) => {
        if (didJustFinish || error) release()
      })
      player.play()
    } catch {
      release()
    }
    return { done, stop: release }
  },

  /** Settles when a microphone can be opened. */
  isFree: (): Promise<void> => givenBack,

  /** Settles when it was said, stopped or failed. */
  say: (text: string): Promise<void> =>
    new Promise((resolve) => {
      const timer = setTimeout(resolve, longest(text))
      const end = () => {
        clearTimeout(timer)
        resolve()
      }
      try {
        speak(text, { language: 'en-AU', onDone: end, onStopped: end, onError: end })
      } catch {
        end()
      }
    }),

  stopSaying: (): void => {
    stop().catch(() => undefined)
  },
}

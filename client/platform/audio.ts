/** What the phone says: clips, and its own voice. Nothing here fails: what can't be played is over at once. */
import { createAudioPlayer, setAudioModeAsync } from 'expo-audio'
import { speak, stop } from 'expo-speech'

export interface Playing {
  /** When the clip has ended, was stopped, or could not be played. */
  done: Promise<void>
  stop: () => void
}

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

  /** Settles when it was said, stopped or failed. */
  say: (text: string): Promise<void> =>
    new Promise((resolve) => {
      try {
        speak(text, { language: 'en-AU', onDone: resolve, onStopped: resolve, onError: () => resolve() })
      } catch {
        resolve()
      }
    }),

  stopSaying: (): void => {
    stop().catch(() => undefined)
  },
}

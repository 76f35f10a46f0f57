import type { Backend } from '@/backend/services'

const running = new WeakMap<Backend, Map<string, Promise<unknown>>>()

/** What has the same key runs one after the other, so that the second sees what the first has saved. */
export async function inTurn<Result>(backend: Backend, key: string, run: () => Promise<Result>): Promise<Result> {
  const turns = running.get(backend) ?? new Map<string, Promise<unknown>>()
  running.set(backend, turns)
  const mine = (turns.get(key) ?? Promise.resolve()).then(run, run)
  turns.set(key, mine)
  try {
    return await mine
  } finally {
    if (turns.get(key) === mine) turns.delete(key)
  }
}

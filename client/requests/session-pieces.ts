/**
 * The signed-in session in the device's secure store, which takes short values only: a longer one is cut into pieces
 * under "<key>_0", "<key>_1" …, and "<key>_count" tells how many there are. The count is written last and deleted
 * first, so a write that was cut off leaves no session rather than one joined from old and new pieces.
 *
 * The backend client reads its session for each request, also while it stores a renewed one. Everything takes its turn
 * here: half-way through a write a reader would find nobody signed in.
 */

export interface TextStore {
  getItem(key: string): Promise<string | null>
  setItem(key: string, value: string): Promise<void>
  removeItem(key: string): Promise<void>
}

const PIECE = 1_800

const countKey = (key: string) => `${key}_count`
const pieceKey = (key: string, index: number) => `${key}_${index}`
const ignored = () => undefined

export function sessionStorageIn(store: TextStore): TextStore {
  const { getItem, setItem, removeItem } = inPieces(store)
  let last: Promise<unknown> = Promise.resolve()
  const inTurn = <Answer>(work: () => Promise<Answer>): Promise<Answer> => {
    const mine = last.then(work)
    last = mine.catch(ignored)
    return mine
  }
  /**
   * Reads that are under way, or wait for their turn. Whoever asks meanwhile gets the same answer, until a change is on
   * its way.
   */
  const reads = new Map<string, Promise<string | null>>()
  const read = (key: string): Promise<string | null> => {
    const mine = inTurn(() => getItem(key)).finally(() => {
      if (reads.get(key) === mine) reads.delete(key)
    })
    reads.set(key, mine)
    return mine
  }
  const change = (work: () => Promise<void>): Promise<void> => {
    reads.clear()
    return inTurn(work)
  }
  return {
    getItem: (key) => reads.get(key) ?? read(key),
    setItem: (key, value) => change(() => setItem(key, value)),
    removeItem: (key) => change(() => removeItem(key)),
  }
}

const inPieces = (store: TextStore): TextStore => ({
  async getItem(key) {
    const count = await store.getItem(countKey(key))
    if (!count) return store.getItem(key)
    const pieces = Number.parseInt(count, 10)
    if (!(pieces > 0)) return ''
    let text = ''
    for (let index = 0; index < pieces; index++) {
      const piece = await store.getItem(pieceKey(key, index))
      if (piece === null) return null
      text += piece
    }
    return text
  },

  async setItem(key, value) {
    if (value.length <= PIECE) {
      await store.setItem(key, value)
      await store.removeItem(countKey(key)).catch(ignored)
      return
    }
    await store.removeItem(countKey(key))
    await store.removeItem(key)
    const pieces = Math.ceil(value.length / PIECE)
    for (let index = 0; index < pieces; index++) {
      await store.setItem(pieceKey(key, index), value.slice(index * PIECE, (index + 1) * PIECE))
    }
    await store.setItem(countKey(key), String(pieces))
  },

  async removeItem(key) {
    const count = await store.getItem(countKey(key))
    if (count) {
      const pieces = Number.parseInt(count, 10)
      for (let index = 0; index < pieces; index++) await store.removeItem(pieceKey(key, index))
      await store.removeItem(countKey(key))
    }
    await store.removeItem(key).catch(ignored)
  },
})

/**
 * QR codes for addresses. Of the standard's forty sizes this makes one: 37 × 37 squares, for up to 106 bytes, with the
 * lowest of the four levels of repair. That is enough for a screen, and all of it is then a single block.
 */

const SIZE = 37
const DATA = 108
const REPAIR = 26
export const LONGEST_TEXT = 106

/** The level of repair and the mask, with bits of their own that repair them. */
const FORMAT = 0b111011111000100

/** Bytes are multiplied as polynomials whose remainder by this one is kept. */
const FIELD = 0x11d

function times(one: number, other: number): number {
  let product = 0
  for (let bit = 7; bit >= 0; bit--) {
    product = (product << 1) ^ ((product >>> 7) * FIELD)
    if ((other >>> bit) & 1) product ^= one
  }
  return product
}

/** The product of (x − 2⁰) (x − 2¹) …, without its leading 1. */
function divisor(): number[] {
  const factors = new Array<number>(REPAIR).fill(0).with(-1, 1)
  let root = 1
  for (let step = 0; step < REPAIR; step++) {
    for (let at = 0; at < REPAIR; at++) {
      factors[at] = times(factors[at] as number, root) ^ (factors[at + 1] ?? 0)
    }
    root = times(root, 2)
  }
  return factors
}
const DIVISOR = divisor()

/** The remainder of the data, by which a reader finds and mends what it misread. */
function repairBytes(data: readonly number[]): number[] {
  let rest = new Array<number>(REPAIR).fill(0)
  for (const byte of data) {
    const factor = byte ^ (rest[0] as number)
    rest = [...rest.slice(1), 0].map((value, at) => value ^ times(DIVISOR[at] as number, factor))
  }
  return rest
}

/** "Bytes", how many, the bytes themselves, an end, and what fills the rest. */
function dataBytes(text: string): number[] {
  const bytes = [...new TextEncoder().encode(text)]
  if (bytes.length > LONGEST_TEXT) throw new Error(`A QR code takes ${LONGEST_TEXT} bytes at most.`)
  const halves = [4, bytes.length >> 4, bytes.length & 15, ...bytes.flatMap((byte) => [byte >> 4, byte & 15]), 0]
  const data = Array.from(
    { length: halves.length / 2 },
    (_, at) => ((halves[2 * at] ?? 0) << 4) | (halves[2 * at + 1] ?? 0),
  )
  return [...data, ...Array.from({ length: DATA - data.length }, (_, at) => (at % 2 === 0 ? 0xec : 0x11))]
}

type Squares = (boolean | undefined)[][]

/** What every code of this size has: three large eyes, a small one, two dotted lines, and the format twice. */
function frame(): Squares {
  const squares: Squares = Array.from({ length: SIZE }, () => new Array(SIZE).fill(undefined))
  const set = (x: number, y: number, dark: boolean) => {
    const row = squares[y]
    if (row && x >= 0 && x < SIZE) row[x] = dark
  }
  for (let at = 0; at < SIZE; at++) {
    set(6, at, at % 2 === 0)
    set(at, 6, at % 2 === 0)
  }
  const eye = (x: number, y: number, reach: number) => {
    for (let down = -reach; down <= reach; down++) {
      for (let across = -reach; across <= reach; across++) {
        const ring = Math.max(Math.abs(down), Math.abs(across))
        set(x + across, y + down, ring !== 4 && ring !== (reach === 4 ? 2 : 1))
      }
    }
  }
  for (const [x, y] of [
    [3, 3],
    [SIZE - 4, 3],
    [3, SIZE - 4],
  ] as const) {
    eye(x, y, 4)
  }
  eye(SIZE - 7, SIZE - 7, 2)
  for (let bit = 0; bit < 15; bit++) {
    const dark = ((FORMAT >>> bit) & 1) === 1
    if (bit < 8) {
      set(8, bit < 6 ? bit : bit + 1, dark)
      set(SIZE - 1 - bit, 8, dark)
    } else {
      set(bit === 8 ? 7 : 14 - bit, 8, dark)
      set(8, SIZE - 15 + bit, dark)
    }
  }
  set(8, SIZE - 8, true)
  return squares
}

/** The squares of a code, row by row; true is dark. */
export function qrCode(text: string): boolean[][] {
  const data = dataBytes(text)
  const bytes = [...data, ...repairBytes(data)]
  const squares = frame()
  let bit = 0
  // In columns of two, up and down from the right, around the dotted line.
  for (let right = SIZE - 1; right > 0; right -= 2) {
    if (right === 6) right = 5
    const isUpward = ((right + 1) & 2) === 0
    for (let step = 0; step < SIZE; step++) {
      const y = isUpward ? SIZE - 1 - step : step
      const row = squares[y] as (boolean | undefined)[]
      for (const x of [right, right - 1]) {
        if (row[x] !== undefined) continue
        const dark = (((bytes[bit >> 3] ?? 0) >>> (7 - (bit & 7))) & 1) === 1
        // The mask, a chessboard, keeps large areas from being all dark or all light.
        row[x] = dark !== ((x + y) % 2 === 0)
        bit += 1
      }
    }
  }
  return squares as boolean[][]
}

/** The code as a picture, with the light margin that readers need. */
export function qrPicture(text: string): string {
  const dark = qrCode(text).flatMap((row, y) =>
    row.flatMap((isDark, x) => (isDark ? [`M${x + 4} ${y + 4}h1v1h-1z`] : [])),
  )
  const side = SIZE + 8
  return `<svg viewBox="0 0 ${side} ${side}" shape-rendering="crispEdges" aria-hidden="true"><path fill="#fff" d="M0 0h${side}v${side}H0z"/><path d="${dark.join('')}"/></svg>`
}

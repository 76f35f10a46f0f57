import type { FastenerLine } from '@/domain/frame/records/fasteners'

/** What a fastener's text can do without on a sketch, in this order: "10g-16×16 wafer-head …, Class 3" is "… wafer". */
const SHORTER: readonly [RegExp, string][] = [
  [/,? Class 3.*/is, ''],
  [/,.*/s, ''],
  [/ self-drilling screw/i, ''],
  [/hex-head/i, 'hex'],
  [/wafer-head/i, 'wafer'],
  [/galvanised /i, ''],
  [/ (?:framing|connector) nail/i, ' nail'],
  [/\(.*?\)/gs, ''],
  [/ with /i, ' + '],
  [/\s+/g, ' '],
]

const shortSpec = (spec: string) => SHORTER.reduce((text, [long, short]) => text.replace(long, short), spec).trim()

/** The fasteners in few words: "2×10g-16×16 wafer · 1×Framing anchor". */
export const compactFasteners = (lines: readonly FastenerLine[]): string =>
  lines
    .filter((line) => line.qty > 0)
    .map((line) => `${line.qty}×${shortSpec(line.spec)}`)
    .join(' · ')

import { type } from '@/components/ui/theme'

/*
 * How large the figures of a ledger are. They share one size, so it can't be left to each of them: it follows from the room
 * and from the number of letters, which are all equally wide.
 */

const LARGEST = type.numeralLg.fontSize
/**
 * The smallest size for one row. Where even this leaves too little room, the figures stand in several, as large as
 * ever.
 */
const SMALLEST = 16
/** The width of a digit, as a share of the font's size. */
const DIGIT_WIDTH = 0.6
const LABEL_LETTER_WIDTH = type.eyebrow.fontSize * DIGIT_WIDTH + type.eyebrow.letterSpacing
const GAP = 12

export interface LedgerColumns {
  fontSize: number
  /** The columns are all equally wide. */
  isEven: boolean
}

export function columnsFor(
  figures: readonly { label: string; text: string }[],
  room: number,
  textScale: number,
): LedgerColumns {
  const free = room - GAP * (figures.length - 1)
  const widthsAt = (fontSize: number) =>
    figures.map(
      ({ label, text }) =>
        textScale * Math.max(label.length * LABEL_LETTER_WIDTH, text.length * fontSize * DIGIT_WIDTH),
    )
  for (let fontSize = LARGEST; fontSize >= SMALLEST; fontSize--) {
    const widths = widthsAt(fontSize)
    if (widths.reduce((sum, width) => sum + width, 0) > free) continue
    return { fontSize, isEven: Math.max(...widths) <= free / figures.length }
  }
  // No amount is ever cut, so the longest one decides.
  const widest = Math.max(...widthsAt(LARGEST))
  return { fontSize: Math.min(LARGEST, Math.floor((LARGEST * room) / widest)), isEven: false }
}

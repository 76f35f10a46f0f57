/*
 * A scope of works says what is done, never what it costs: the prices stand in the estimate, and a tenderer must not
 * see them. An allowance is the exception, for its amount is part of what is asked for.
 */

const MONEY_FIGURE = /(?:\$\s?|\baud\s{0,2})\d/i
const ALLOWANCE = /\b(?:pc|p\.c\.|prime cost|provisional|allowance)(?![a-z])/i

/**
 * The figure with what belongs to it: the bracket or sign before it, the rate unit and the bracket after it. A unit
 * counts only as a whole word, or "$45 per square" would lose half of "square". The look-behinds, here and below, start
 * a match only at the first of several blanks or signs, which keeps long runs of them fast.
 */
const FIGURE_WITH_SIGNS =
  /(?<![ \t])(?:[ \t]*[([])?(?:[ \t]*[-–—:;,@=])?[ \t]*(?:\$|\baud\s?)[ \t]?\d[\d,]*(?:\.\d+)?(?:[ \t]*(?:\/|per(?![a-z]))[ \t]*[a-z²³]{1,4}\d?(?![a-z\dÀ-ÿ²³]))?[)\]]?/gi

const isPricingLine = (line: string): boolean => MONEY_FIGURE.test(line) && !ALLOWANCE.test(line)

/** The lines that show a price, trimmed. None means that the text may go out. */
export function pricingLinesInScope(text: string | null | undefined): string[] {
  return (text ?? '')
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(isPricingLine)
}

function withoutFigures(line: string): string {
  const indent = /^[ \t]*/.exec(line)?.[0] ?? ''
  const left = line
    .slice(indent.length)
    .replace(FIGURE_WITH_SIGNS, '')
    .replace(/\([ \t]*\)/g, '')
    .replace(/(?<![ \t])[ \t]*[@=][ \t]*$/, '')
    .replace(/(?<![ \t])[ \t]*(?<![-–—:;,])[-–—:;,]+[ \t]*$/, '')
    .trimEnd()
  return /[a-z0-9]/i.test(left) ? indent + left : ''
}

export interface StrippedScope {
  text: string
  changed: boolean
  /** An edit for each line with a price; `after` is empty where nothing was left of the line. */
  edits: { before: string; after: string }[]
  /** The lines that still show a price. */
  remaining: string[]
}

export function stripPricingFromScope(scope: string | null | undefined): StrippedScope {
  const edits: StrippedScope['edits'] = []
  let text = ''
  for (const [whole, line = '', lineBreak = ''] of (scope ?? '').matchAll(/([^\r\n]*)(\r\n?|\n|$)/g)) {
    const before = line.trim()
    if (!isPricingLine(before)) {
      text += whole
      continue
    }
    const after = withoutFigures(line)
    edits.push({ before, after: after.trim() })
    if (after) text += after + lineBreak
  }
  return { text, changed: edits.length > 0, edits, remaining: pricingLinesInScope(text) }
}

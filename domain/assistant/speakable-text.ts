import { parseMessage, withoutHalfTag } from '@/domain/assistant/reply-grammar'

/** What of a reply is read aloud, and where a sentence ends while the rest is still being written. */

/** "<min 90 mm. Then > 5" holds a sentence, so it is none. */
const TAG = /<[/!a-z](?:(?![.!?]\s)[^<>\n])*>/gi

/**
 * The reply's words alone: no thinking, cards or tags, and no marks of markdown. While the reply grows, its end is held
 * back as long as it may still turn into less text: a sentence is found by its place, so what was given must not shrink.
 */
export function speakableText(reply: string, isGrowing = false): string {
  const written = parseMessage(isGrowing ? reply : withoutHalfTag(reply), isGrowing)
    .flatMap((block) => (block.type === 'text' ? block.text : []))
    .join('\n')
  return (isGrowing ? withoutOpenEnd(written) : written)
    .replace(/```[\s\S]*?(?:```|$)/g, ' ')
    .replaceAll('`', '')
    .replace(/!\[[^\]\n]*\]\([^)\n]*\)/g, '')
    .replace(/\[([^\]\n]*)\]\([^)\n]*\)/g, '$1')
    .replace(TAG, ' ')
    .replace(/^\s{0,3}#{1,6}\s+/gm, '')
    .replace(/^\s*[-*+]\s+/gm, '')
    .replace(/^\d+\.\s+/gm, '')
    .replace(/^> ?/gm, '')
    .replaceAll('|', ', ')
    .replace(/[*_~]/g, '')
    .replace(/[ \t]+/g, ' ')
}

const MARK_ALONE = /^\s*(?:\d+\.?|[-*+]|#{1,6}|>)$/
const OPEN_LINK_OR_TAG = /!?\[[^\]\n]*(?:\](?:\([^)\n]*)?)?$|<(?:[/!a-z][^<>\n]*)?$/i

/** Without the white space, the mark of a list, the link or the tag that the text ends in. */
function withoutOpenEnd(text: string): string {
  const whole = text.trimEnd()
  const lineStart = whole.lastIndexOf('\n') + 1
  const line = whole.slice(lineStart)
  if (MARK_ALONE.test(line)) return whole.slice(0, lineStart).trimEnd()
  return whole.slice(0, lineStart) + line.replace(OPEN_LINK_OR_TAG, '')
}

const SENTENCE_END = /[.!?]+["')\]]?|\n+/g
const ENDS = '.!?\n'

const isSpoken = (sentence: string) => sentence.length > 1

/**
 * The whole sentences from a position on, and the position after them. `final`: nothing more will come, so what is left
 * is a sentence too.
 */
export function takeSentences(text: string, from: number, final: boolean): { sentences: string[]; next: number } {
  const sentences: string[] = []
  let next = from
  for (;;) {
    let start = next
    while (start < text.length && ENDS.includes(text.charAt(start))) start++
    SENTENCE_END.lastIndex = start
    if (!SENTENCE_END.test(text)) break
    next = SENTENCE_END.lastIndex
    sentences.push(text.slice(start, next).trim())
  }
  if (final) {
    sentences.push(text.slice(next).trim())
    next = text.length
  }
  return { sentences: sentences.filter(isSpoken), next }
}

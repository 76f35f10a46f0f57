import { parseMessage } from '@/domain/assistant/reply-grammar'

/** What of a reply is read aloud, and where a sentence ends while the rest is still being written. */

/** The reply's words alone: no thinking, cards or tags, and no marks of markdown. */
export const speakableText = (reply: string): string =>
  parseMessage(reply, true)
    .flatMap((block) => (block.type === 'text' ? block.text : []))
    .join('\n')
    .replace(/```[\s\S]*?(?:```|$)/g, ' ')
    .replaceAll('`', '')
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/<[^>]*>/g, ' ')
    .replace(/^\s{0,3}#{1,6}\s+/gm, '')
    .replace(/^\s*[-*+]\s+/gm, '')
    .replace(/^\d+\.\s+/gm, '')
    .replace(/^> ?/gm, '')
    .replaceAll('|', ', ')
    .replace(/[*_~]/g, '')
    .replace(/[ \t]+/g, ' ')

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

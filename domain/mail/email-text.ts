import { type EmailBlock, greeting, hasHead } from '@/domain/mail/email-blocks'
import type { EmailShellOptions } from '@/domain/mail/email-shell'
import { isAbsent } from '@/domain/shared/numbers'
import { asText, type MaybeText } from '@/domain/shared/texts'

/** What of an e-mail is plain text: its subject, and the twin of its HTML, made from the same record. */

/** A line break in a name would end the subject, and what follows it would be read as a header of the message. */
export const emailSubject = (subject: string): string => subject.replace(/\s*[\r\n]\s*/g, ' ')

const LINK = /<a\b[^>]*\shref="([^"]*)"[^>]*>([\s\S]*?)<\/a>/gi
const TAG = /<[^>]*>/g

const atMostOneBlankLine = (text: string): string => text.replace(/\n{3,}/g, '\n\n')

export function htmlToPlainText(html: unknown): string {
  const text = asText(html)
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/<\/(?:p|div|tr|li|h[1-6])>/gi, '\n')
    .replace(/<li[^>]*>/gi, '- ')
    .replace(LINK, (_, href: string, content: string) => {
      const address = href.trim()
      const label = content.replace(TAG, '').trim()
      return label === address ? address : `${label} (${address})`
    })
    .replace(TAG, '')
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&amp;', '&')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&#8203;', '')
    .replace(/[ \t]+\n/g, '\n')
  return atMostOneBlankLine(text).trim()
}

const labelled = (label: MaybeText, text: string): string => (label ? `${label.toUpperCase()}\n${text}` : text)

const rowText = (cells: readonly MaybeText[]): string => cells.map(htmlToPlainText).filter(Boolean).join(': ')

export function blockText(block: EmailBlock): string {
  switch (block.kind) {
    case 'text':
      return htmlToPlainText(block.html)
    case 'heading':
      return asText(block.text).toUpperCase()
    case 'details':
      return block.rows
        .filter(({ value }) => !isAbsent(value))
        .map(({ label, value }) => `${label ?? ''}: ${htmlToPlainText(value)}`)
        .join('\n')
    case 'table':
      return [...(hasHead(block) ? [block.head ?? []] : []), ...block.rows].map(rowText).join('\n')
    case 'cta': {
      const link = `${block.label ?? ''}: ${block.url ?? ''}`
      return block.note ? `${link}\n${htmlToPlainText(block.note)}` : link
    }
    case 'panel':
      return labelled(block.label, htmlToPlainText(block.html))
    case 'list':
      return block.items.map((item, at) => `${block.ordered ? `${at + 1}.` : '-'} ${htmlToPlainText(item)}`).join('\n')
    case 'code':
      return asText(block.value)
    case 'pre':
      return labelled(block.label, asText(block.text))
    case 'divider':
      return '---'
    case 'raw':
      return block.text ?? htmlToPlainText(block.html)
    default:
      return ''
  }
}

export function emailShellText({ greetingName, blocks, footerNote, brand }: EmailShellOptions): string {
  const parts = [
    greeting(greetingName),
    ...blocks.map((block) => blockText(block).trim()),
    htmlToPlainText(footerNote),
    brand?.orgName ? `— ${brand.orgName}` : '',
  ]
  return atMostOneBlankLine(parts.filter(Boolean).join('\n\n')).trim()
}

import type { EmailBlock, EmailHtml } from '@/domain/mail/email-blocks'
import { type EmailBrand, type EmailShellOptions, emailShell } from '@/domain/mail/email-shell'
import { emailShellText, htmlToPlainText } from '@/domain/mail/email-text'
import type { MaybeText } from '@/domain/shared/texts'

/** The plain invitation to open a link: a heading, a few paragraphs, a button. */
export interface PortalInviteContent {
  heading: EmailHtml
  paragraphs?: readonly EmailHtml[]
  ctaLabel?: MaybeText
  ctaUrl?: MaybeText
  /** The line that an inbox shows after the subject. Left out, it is the heading. */
  preheader?: MaybeText
  footerNote?: EmailHtml
  greetingName?: string | null
  branding?: EmailBrand
}

function shellOptions(content: PortalInviteContent): EmailShellOptions {
  const { heading, paragraphs = [], ctaLabel, ctaUrl } = content
  const body = paragraphs.filter(Boolean).map((html): EmailBlock => ({ kind: 'text', html }))
  return {
    blocks: [
      { kind: 'text', tone: 'lead', html: heading },
      ...body,
      ...(ctaLabel && ctaUrl ? [{ kind: 'cta' as const, label: ctaLabel, url: ctaUrl }] : []),
    ],
    preheader: content.preheader || htmlToPlainText(heading),
    greetingName: content.greetingName ?? null,
    brand: content.branding,
    footerNote: content.footerNote || 'No account needed — this link is unique to you.',
  }
}

export const portalInviteHtml = (content: PortalInviteContent): string => emailShell(shellOptions(content))

export const portalInviteText = (content: PortalInviteContent): string => emailShellText(shellOptions(content))

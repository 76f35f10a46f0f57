import type { MailMessage, MailResult, SendMail } from '@/domain/shared/mail-facilities'

/**
 * A mail facility for tests that keeps what it is given:
 *
 *   const outbox = testOutbox()
 *   outbox.failNext({ ok: false, error: 'Mailbox full.' }) // an Error is thrown instead
 *   await issue({ ...firm.as('manager'), sendMail: outbox.sendMail })
 *   expect(outbox.sent[0]?.subject).toBe('…')
 */
export function testOutbox() {
  const sent: MailMessage[] = []
  const failures: (MailResult | Error)[] = []
  const sendMail: SendMail = async (message) => {
    const failure = failures.shift()
    if (failure instanceof Error) throw failure
    if (failure) return failure
    sent.push(message)
    return { ok: true, sent_via: 'outbox' }
  }
  return { sent, sendMail, failNext: (...next: (MailResult | Error)[]) => void failures.push(...next) }
}

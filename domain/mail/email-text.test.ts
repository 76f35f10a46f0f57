import { expect, test } from 'vitest'
import { blockText, type EmailBlock } from '@/domain/mail/email-blocks'
import { emailShellText, emailSubject, htmlToPlainText } from '@/domain/mail/email-text'
import { portalInviteHtml, portalInviteText } from '@/domain/mail/portal-invite-body'

test.each([
  ['One<BR />two', 'One\ntwo'],
  ['<p>One </p>\t\n\n\n<p>two</p>', 'One\n\ntwo'],
  ['<ul><li class="a">One</li><li>Two</li></ul>', '- One\n- Two'],
  ['<a href="https://a.test"><b>https://a.test</b></a>', 'https://a.test'],
  [
    'See <a class="x" href="https://a.test">the\nplan</a>, <abbr title="x">ok</abbr>',
    'See the\nplan (https://a.test), ok',
  ],
  ['5&nbsp;m &amp;lt; 6&#8203; &quot;m&quot; &#39;', '5 m < 6 "m" &#39;'],
  [null, ''],
])('%j as text', (html, text) => expect(htmlToPlainText(html)).toBe(text))

test('a line break in a name ends no subject', () => {
  expect(emailSubject('Tender  outcome · Elm St \r\nBcc: all@evil.test\n [Ref A]')).toBe(
    'Tender  outcome · Elm St Bcc: all@evil.test [Ref A]',
  )
})

test.each<[EmailBlock, string]>([
  [{ kind: 'heading', text: 'Next steps' }, 'NEXT STEPS'],
  [
    {
      kind: 'details',
      rows: [
        { label: 'Site', value: '1 &amp; 2 Elm St' },
        { label: 'Due', value: '' },
      ],
    },
    'Site: 1 & 2 Elm St',
  ],
  [{ kind: 'table', head: ['Item', 'Qty'], rows: [['Doors', '', '4']] }, 'Item: Qty\nDoors: 4'],
  [{ kind: 'table', head: ['Item'], rows: [] }, 'Item'],
  [{ kind: 'cta', label: 'Write', url: 'mailto:a@b.test', note: '<b>Soon</b>' }, 'Write: mailto:a@b.test\nSoon'],
  [{ kind: 'panel', label: 'Reason given', html: 'Late' }, 'REASON GIVEN\nLate'],
  [{ kind: 'list', ordered: true, items: ['a', 'b'] }, '1. a\n2. b'],
  [{ kind: 'list', items: ['a'] }, '- a'],
  [{ kind: 'list' }, ''],
  [{ kind: 'pre', text: 'a <b>' }, 'a <b>'],
  [{ kind: 'raw', html: '<b>x</b>' }, 'x'],
  [{ kind: 'raw', html: '<b>x</b>', text: '' }, ''],
  [{ kind: 'constructor' } as never, ''],
])('block %j', (block, text) => expect(blockText(block)).toBe(text))

test('the twin of an e-mail', () => {
  const blocks: EmailBlock[] = [{ kind: 'text', html: 'One' }, { kind: 'raw' }, { kind: 'divider' }]
  const brand = { orgName: 'Smith & Sons' }
  const twin = emailShellText({
    greetingName: 'Jo',
    preheader: 'hidden',
    blocks,
    brand,
    footerNote: 'Bye &amp; thanks',
  })
  expect(twin).toBe('Hi Jo,\n\nOne\n\n---\n\nBye & thanks\n\n— Smith & Sons')
  expect(emailShellText({ greetingName: null, blocks: [] })).toBe('Hi,')
  expect(emailShellText({ blocks: [] })).toBe('')
})

test('an invitation to open a link', () => {
  const content = { heading: 'Smith &amp; Sons has work', paragraphs: ['First.', '', 'Second.'], ctaLabel: 'Open' }
  expect(portalInviteText({ ...content, branding: { orgName: 'Smith & Sons' } })).toBe(
    [
      'Hi,',
      'Smith & Sons has work',
      'First.',
      'Second.',
      'No account needed — this link is unique to you.',
      '— Smith & Sons',
    ].join('\n\n'),
  )
  expect(portalInviteHtml(content)).toContain('color:#f0f0f3;">Smith &amp; Sons has work&#8203;')
  expect(portalInviteText({ ...content, ctaUrl: 'https://a.test' })).toContain('Open: https://a.test')
})

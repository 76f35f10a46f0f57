import { expect, test } from 'vitest'
import {
  assessWinEvidence,
  type FiledDocument,
  isClientPaper,
  type WinEvidenceInput,
  type WinQuoteVersion,
} from '@/domain/crm/winning/win-evidence'
import {
  cleanSkipReason,
  paperworkSkippedLine,
  paperworkSkippedTask,
  parseSkipPaperwork,
  winPaperworkRefusal,
} from '@/domain/crm/winning/win-paperwork'

const paper = (values: Partial<FiledDocument> = {}): FiledDocument => ({
  id: 'd1',
  name: 'Contract.pdf',
  type: 'Contract',
  ...values,
})

test.each<[boolean, string, Partial<FiledDocument>]>([
  [true, 'a contract', {}],
  [true, 'a letter', { type: 'LOE' }],
  [true, 'a signed copy of our own contract', { source_type: 'signed_copy', doc_number: 'C-1' }],
  [false, 'a contract of our own making', { doc_number: 'C-1' }],
  [false, 'a work order that went out', { source_type: 'work_order_send' }],
  [false, 'a subcontract', { name: 'Subcontract Acme.pdf' }],
  [false, 'a subcontract by its file name', { name: 'Acme_sub-contract.pdf' }],
  [false, 'a trade contract', { name: 'Trade  contract.pdf' }],
  [false, 'a signed quote', { type: 'Quote', source_type: 'signed_copy' }],
  [false, 'a deleted contract', { deleted_at: '2026-01-01' }],
])('%s: %s is paper of the client', (expected, _, values) => {
  expect(isClientPaper(paper(values))).toBe(expected)
})

const version = (values: Partial<WinQuoteVersion> = {}): WinQuoteVersion => ({
  id: 'v1',
  status: 'accepted',
  revision: 'B',
  kind: 'contract',
  contract_value: 1000,
  document_id: null,
  accepted_method: 'office',
  accepted_by_name: null,
  accepted_at: null,
  sent_at: null,
  declined_at: null,
  declined_reason: null,
  created_at: '2026-03-01T00:00:00Z',
  ...values,
})
type Filed = Partial<Omit<WinEvidenceInput, 'ladder'>> & { ladder?: Partial<WinEvidenceInput['ladder']> }
const assess = ({ ladder, ...input }: Filed) =>
  assessWinEvidence({ documents: [], hasJob: true, ...input, ladder: { today: '2026-03-10', ...ladder } })

const signedDocument = { completed_at: '2026-03-01', document_id: 'q1' }
const signed = { version_id: 'v1', document_name: 'Quote B.pdf', signed_by: ['Jo', 'Al'] }

test.each<[string, Filed, object]>([
  [
    'a contract',
    { documents: [paper({ on: 'lead' })] },
    { basis: 'paper', detail: 'Contract.pdf is filed on the lead.' },
  ],
  [
    'any paper that somebody named',
    { documents: [paper(), paper({ id: 'd2', name: 'PO.pdf', type: 'Other' })], paperDocumentId: 'd2' },
    { basis: 'paper', document: { id: 'd2', name: 'PO.pdf' }, candidates: [{ id: 'd1', on: 'job' }] },
  ],
  [
    "the client's signature on the job's quote",
    { ladder: { jobQuote: { signed }, versions: [version()] } },
    { basis: 'signed_quote', detail: 'Quote B.pdf is signed by Jo and Al and on the job.' },
  ],
  [
    'an e-signature',
    { ladder: { versions: [version({ accepted_method: 'esign', accepted_by_name: 'Jo' })] } },
    { basis: 'esign', headline: 'Quote B is e-signed by the client.', detail: 'Jo signed it through Tarnel.' },
  ],
  [
    'a signed document of no version',
    { ladder: { signedQuoteDocument: signedDocument } },
    { basis: 'esign', headline: 'The quote is e-signed by the client.' },
  ],
  [
    'an acceptance on the portal',
    { ladder: { versions: [version({ accepted_method: 'portal' })] } },
    { basis: 'portal', detail: 'The client accepted it under their own name.' },
  ],
])('%s wins the job', (_, input, expected) => {
  expect(assess(input)).toMatchObject({ allowed: true, missing: null, task: null, ...expected })
})

test.each<[string, Filed, string]>([
  [
    'a countersignature is due',
    { ladder: { jobQuote: { signed: { ...signed, countersign_pending: true } } } },
    'The client has signed; your countersignature is still to go on.',
  ],
  [
    'a preliminary quote was signed',
    { ladder: { jobQuote: { signed }, versions: [version({ kind: ' Preliminary' })] } },
    'Only a preliminary quote has been accepted.',
  ],
  [
    'the signed document is a preliminary quote',
    {
      ladder: {
        signedQuoteDocument: signedDocument,
        versions: [version({ kind: 'preliminary', document_id: 'q1' })],
      },
    },
    'Only a preliminary quote has been accepted.',
  ],
  ['the office said yes', { ladder: { versions: [version()] } }, 'The acceptance was only recorded in the office.'],
  [
    'there is only a date',
    { ladder: { contractSignedDate: '2026-02-01T00:00:00Z' } },
    'The contract is marked signed on 2026-02-01, but no signed copy is on file.',
  ],
  ['there is nothing', {}, 'No signed contract or quote yet.'],
  [
    'a quote went out',
    { ladder: { versions: [version({ status: 'submitted', sent_at: '2026-03-09' })] } },
    'No signed quote from the client.',
  ],
])('no win while %s', (_, input, headline) => {
  const evidence = assess(input)
  expect(evidence).toMatchObject({ allowed: false, basis: null, headline })
  expect(evidence.detail).not.toContain('Winning it here')
})

test('what a win without paperwork is told and leaves behind', () => {
  const evidence = assess({ hasJob: false })
  expect(evidence.task).toMatchObject({ title: 'Get the signed contract', due_date: '2026-03-12' })
  expect(winPaperworkRefusal(evidence)).toBe(
    'Not moved to Won yet. No signed contract or quote yet. A job is won, and its estimate locks, only once a signed contract is filed or the client has signed the quote. Upload the signed contract or quote to the lead, or get the quote signed through Tarnel.',
  )
  expect(paperworkSkippedTask(evidence)?.details).toMatch(/^Won without the signed paperwork\. No signed contract/)
  expect(cleanSkipReason(`a \n b${'x'.repeat(400)}`)).toHaveLength(300)
  expect(paperworkSkippedLine(' he  rang ')).toContain('on file (he rang). A follow-up')
  expect([' TRUE ', 1, true].map(parseSkipPaperwork)).toEqual([true, true, true])
  expect(['yes', 'false', 0, null, {}].map(parseSkipPaperwork)).toEqual([false, false, false, false, false])
})

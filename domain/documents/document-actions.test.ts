import { describe, expect, it } from 'vitest'
import {
  actionsFor,
  DOCUMENT_ACTION_IDS,
  isDocumentActionId,
  isRateBookAction,
  type JobStage,
  jobStage,
  proposedActionFor,
  recordEntryLabel,
} from '@/domain/documents/document-actions'
import { DOCUMENT_DOORS, doorFromSourceType, isInteractiveDoor } from '@/domain/documents/document-doors'
import { DOCUMENT_KINDS, type DocumentKind } from '@/domain/documents/document-kinds'
import { agentHandoffPrompt } from '@/domain/documents/handoff-prompt'

describe('the door of a document', () => {
  it.each([
    ['progress_claim', 'generated'],
    ['defect', 'site_capture'],
    ['drawing', 'drawing_register'],
    ['subcontractor_claim', 'subbie_claim'],
    ['email_body', 'email_body'],
    ['Email_Attachment', 'other'],
    ['toString', 'other'],
    [undefined, 'other'],
  ])('for the source type %s is %s', (sourceType, door) => {
    expect(doorFromSourceType(sourceType)).toBe(door)
  })

  it('has a person at it only where they file it themselves', () => {
    expect(DOCUMENT_DOORS).toHaveLength(18)
    expect(DOCUMENT_DOORS.filter(isInteractiveDoor)).toEqual(['documents_tab', 'chat', 'job_costs'])
  })
})

describe('what to do with a document', () => {
  it.each([
    [null, null, 'none'],
    [null, { id: 'lead' }, 'lead'],
    [{ status: 'on_hold' }, { id: 'lead' }, 'quoting'],
    [{}, null, 'quoting'],
    [{ status: 'pre-construction' }, null, 'won'],
    [{ status: 'awarded' }, null, 'won'],
    [{ status: 'archived' }, null, 'closed'],
  ])('a job %j with the lead %j stands at %s', (project, lead, stage) => {
    expect(jobStage(project, lead)).toBe(stage)
  })

  it.each<[string, JobStage, string[]]>([
    [
      'supplier_invoice',
      'won',
      ['record_supplier_invoice', 'record_entry', 'update_supplier_prices_from_quote', 'store'],
    ],
    ['client_acceptance', 'quoting', ['mark_won', 'record_entry', 'store']],
    ['boq', 'won', ['store']],
    ['boq', 'lead', ['start_estimate', 'store']],
    ['receipt', 'quoting', ['record_entry', 'store']],
    ['receipt', 'lead', ['ask_ai', 'store']],
    ['compliance', 'none', ['record_entry', 'store']],
    ['price_list', 'none', ['update_rate_book_from_price_list', 'store']],
    ['contract', 'lead', ['store']],
    ['unknown', 'won', ['store']],
    ['constructor', 'won', ['store']],
  ])('%s at the stage %s', (kind, stage, ids) => {
    expect(actionsFor(kind, stage).map((action) => action.id)).toEqual(ids)
  })

  it('words an action for its kind and stage', () => {
    const [record, enter, prices] = actionsFor('supplier_invoice', 'won')
    expect(record?.hint).toBe('Read the invoice into job costs for approval, matched to its order.')
    expect(enter).toEqual({
      id: 'record_entry',
      label: 'Record the bill',
      hint: 'Read it into the bill form; check the supplier, amount and job line, then save.',
      run: 'form',
    })
    expect(prices?.hint).toContain('from what they charged')
    // The wording of one list must not leak into the next.
    expect(actionsFor('supplier_quote', 'won')[2]?.hint).toContain('Compare each priced line')
    expect(actionsFor('supplier_statement', 'none')[0]?.label).toBe('Record the supplier statement')
  })

  it('leaves only the shelf once the job is closed', () => {
    for (const kind of DOCUMENT_KINDS) expect(actionsFor(kind, 'closed').map((action) => action.id)).toEqual(['store'])
  })

  it.each<[string, JobStage, string | undefined]>([
    ['drawing', 'none', 'start_estimate'],
    ['receipt', 'won', 'record_entry'],
    ['shop_drawing', 'won', undefined],
    ['site_photo', 'quoting', undefined],
    ['supplier_quote', 'lead', undefined],
  ])('proposes for %s at the stage %s: %s', (kind, stage, id) => {
    expect(proposedActionFor(kind, stage)?.id).toBe(id)
  })

  it.each<[DocumentKind, string]>([
    ['security', 'Record the bank guarantee'],
    ['payment_schedule', 'Record the payment schedule'],
    ['deposit_invoice', 'Record the deposit'],
    ['minutes', 'Record the minutes and actions'],
  ])('labels the entry of %s', (kind, label) => {
    expect(recordEntryLabel(kind)).toBe(label)
  })

  it('knows its actions', () => {
    expect(DOCUMENT_ACTION_IDS).toHaveLength(20)
    expect([isDocumentActionId('store'), isDocumentActionId('toString'), isDocumentActionId(null)]).toEqual([
      true,
      false,
      false,
    ])
    expect(DOCUMENT_ACTION_IDS.filter(isRateBookAction)).toHaveLength(2)
    expect(isRateBookAction(null)).toBe(false)
  })
})

describe('the instruction for the assistant', () => {
  const paper = { id: 'd1', name: 'Quote 7.pdf', kindLabel: 'Supplier / subbie quote' }

  it('names the document, and the project as far as it is known', () => {
    expect(agentHandoffPrompt('store', paper)).toContain('"Quote 7.pdf" (document_id d1)')
    expect(agentHandoffPrompt('store', paper, { id: 'p1' })).toContain('"Quote 7.pdf" (document_id d1 on project p1)')
    expect(agentHandoffPrompt('store', paper, { id: 'p1', name: 'Hill House' })).toContain(
      '(document_id d1 on project "Hill House" p1)',
    )
    expect(agentHandoffPrompt('constructor', paper)).toBeUndefined()
  })

  it('has the paper read first, but where the action brings its own reader', () => {
    const without = DOCUMENT_ACTION_IDS.filter(
      (id) => !agentHandoffPrompt(id, paper)?.includes('read_project_document'),
    )
    expect(without).toEqual([
      'store',
      'drawing_revision_check',
      'update_rate_book_from_price_list',
      'update_supplier_prices_from_quote',
      'record_entry',
    ])
  })
})

import { describe, expect, it } from 'vitest'
import {
  DOCUMENT_KIND_DEFS,
  DOCUMENT_KINDS,
  DOCUMENT_TYPES_ADDED_20261291,
  documentKindLabel,
  fallbackTypeForKind,
  isDocumentKind,
  isDocumentTypeCheckError,
  isTypeAdded20261291,
  kindAffectsSubcontractors,
  kindFromLegacyType,
  legacyTypeForKind,
} from '@/domain/documents/document-kinds'
import { isImageUpload, kindFromFilename, legacyTypeFromFilename } from '@/domain/documents/kind-from-filename'

describe('document kinds', () => {
  it('knows its kinds, and only those', () => {
    expect(DOCUMENT_KINDS).toHaveLength(34)
    expect(DOCUMENT_KIND_DEFS.levy_notice).toMatchObject({ kind: 'levy_notice', label: 'Levy / authority fee' })
    expect(isDocumentKind('receipt')).toBe(true)
    for (const value of ['unknown', 'constructor', '', null, 7]) expect(isDocumentKind(value)).toBe(false)
  })

  it.each([null, undefined, '', 'unknown', 'memo', 'toString'])(
    'has a label and a type for %s, which is no kind',
    (kind) => {
      expect(documentKindLabel(kind)).toBe('Unsure what this is')
      expect(legacyTypeForKind(kind)).toBe('Other')
      expect(fallbackTypeForKind(kind)).toBe('Other')
    },
  )

  it('falls back to a type that older databases accept', () => {
    expect(fallbackTypeForKind('receipt')).toBe('Invoice')
    expect(fallbackTypeForKind('drawing')).toBe('Drawing')
    expect(DOCUMENT_TYPES_ADDED_20261291).toHaveLength(18)
    for (const kind of DOCUMENT_KINDS) expect(isTypeAdded20261291(fallbackTypeForKind(kind))).toBe(false)
    expect(isTypeAdded20261291('Receipt')).toBe(true)
    expect(isTypeAdded20261291('receipt')).toBe(false)
    expect(isTypeAdded20261291(null)).toBe(false)
  })

  it('tells a refused type from other errors', () => {
    expect(isDocumentTypeCheckError({ code: '23514' })).toBe(true)
    expect(isDocumentTypeCheckError({ message: 'violates check constraint "documents_type_check"' })).toBe(true)
    expect(isDocumentTypeCheckError({ code: '23505', message: 'duplicate key' })).toBe(false)
    expect(isDocumentTypeCheckError(null)).toBe(false)
  })

  it.each([
    [' Invoice ', 'supplier_invoice'],
    ['invoice', null],
    ['Other', null],
    [null, null],
    ['FDA Drawings', 'drawing'],
    ['Workshop Files', 'shop_drawing'],
    ['Finishes Schedule', 'specification'],
    ['SWMS', 'compliance'],
    ['LOE', 'client_acceptance'],
    ['Handover', 'handover_doc'],
  ])('reads the stored type %j as %s', (type, kind) => {
    expect(kindFromLegacyType(type)).toBe(kind)
  })

  it('holds back from subcontractors only what is known not to concern them', () => {
    for (const kind of ['approval', 'boq', 'unknown', '', null]) expect(kindAffectsSubcontractors(kind)).toBe(true)
    for (const kind of ['supplier_invoice', 'certificate', 'memo']) expect(kindAffectsSubcontractors(kind)).toBe(false)
  })
})

describe('a kind from the file name', () => {
  it.each([
    ['Receipt 14-03.jpg', 'image/jpeg', 'receipt'],
    ['IMG_2044.JPG', null, 'site_photo'],
    ['photo_of_invoice.png', null, 'site_photo'],
    ['photo-of-invoice.png', null, 'supplier_invoice'],
    ['S101 floor plan rev C.pdf', 'application/pdf', 'drawing'],
    ['S101 floor plan rev C.docx', 'application/msword', null],
    ['ar-1002.pdf', null, 'drawing'],
    ['GA.pdf', null, 'drawing'],
    ['garage.pdf', null, null],
    ['Statement-0324.pdf', null, 'supplier_statement'],
    ['bank statement.pdf', null, null],
    ['statement_0324.pdf', null, null],
    ['Tax Invoice 00123.pdf', null, 'supplier_invoice'],
    ['Progress claim 4 - tax invoice.pdf', null, 'subbie_claim'],
    ['inv7.pdf', null, 'supplier_invoice'],
    ['inv12.docx', null, null],
    ['bill 4.pdf', null, 'supplier_invoice'],
    ['Bill of quantities.xlsx', null, 'boq'],
    ['bill_of_quantities.xlsx', null, 'boq'],
    ['bill for the bill of quantities.xlsx', null, 'supplier_invoice'],
    ['purchase order bill of quantities.pdf', null, 'supplier_order'],
    ['Signed quote.pdf', null, 'client_acceptance'],
    ['signed_quote.pdf', null, 'client_acceptance'],
    ['unsigned quote.pdf', null, 'supplier_quote'],
    ['signed quote for quote 12.pdf', null, 'supplier_quote'],
    ['Quote 2231.pdf', null, 'supplier_quote'],
    ['PO-4411.pdf', null, 'supplier_order'],
    ['p.o. 45.pdf', null, 'supplier_order'],
    ['Order confirmation.pdf', null, null],
    ['security deposit.pdf', null, 'security'],
    ['permit fee.pdf', null, 'levy_notice'],
    ['certificate of currency.pdf', null, 'compliance'],
    ['daywork dockets.pdf', null, 'daywork_docket'],
    ['DA 7.txt', null, 'approval'],
    ['O&M.docx', null, 'handover_doc'],
    ['o_and_m.docx', null, 'handover_doc'],
    ['oandm.docx', null, null],
    ['notes.txt', null, null],
    [null, null, null],
  ])('%s (%s) is %s', (name, mimeType, kind) => {
    expect(kindFromFilename(name, mimeType)).toBe(kind)
  })

  it('gives a type that every database accepts', () => {
    expect(legacyTypeFromFilename('receipt.jpg')).toBe('Invoice')
    expect(legacyTypeFromFilename('notes.txt')).toBe('Other')
  })

  it('knows an image by its type or its name', () => {
    expect(isImageUpload('image/heic', null)).toBe(true)
    expect(isImageUpload(null, 'a.HEIF')).toBe(true)
    expect(isImageUpload('application/pdf', 'jpg.pdf')).toBe(false)
  })
})

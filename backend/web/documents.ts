import { isId, oneOf, text } from '@/backend/web/bodies'
import { readPaper } from '@/backend/web/paper-reader'
import { demand } from '@/backend/web/permissions'
import { type FirmCall, forFirm, type Route } from '@/backend/web/route'
import { isDocumentKind, legacyTypeForKind } from '@/domain/documents/document-kinds'
import { isCaptureEntryKind } from '@/domain/documents/entry-state'
import { refuse } from '@/domain/shared/refusals'

/** What a filed document is, and what stands on it. */

const NO_DOCUMENT = refuse(404, 'This document is not here any more.')

async function findDocument({ context }: FirmCall, documentId: string) {
  if (!isId(documentId)) return NO_DOCUMENT
  const { data, error } = await context.db
    .from('documents')
    .select('id, name, project_id')
    .eq('id', documentId)
    .is('deleted_at', null)
    .maybeSingle()
  if (error) return refuse(500, error.message)
  return data ?? NO_DOCUMENT
}

const setKind = forFirm('PUT /api/documents/:id/intent/kind', async (call) => {
  demand(call, 'documents.edit')
  const { kind } = await call.json({ kind: text })
  if (!isDocumentKind(kind)) return refuse(400, `"${kind}" is no kind of document.`)
  const document = await findDocument(call, call.params.id)
  if ('ok' in document) return document
  const { error } = await call.context.db
    .from('documents')
    .update({ type: legacyTypeForKind(kind) })
    .eq('id', document.id)
  return error ? refuse(500, error.message) : { kind }
})

/** Only to keep it: nothing further happens to a document here. */
const chooseAction = forFirm('POST /api/documents/:id/intent/action', async (call) => {
  demand(call, 'documents.edit')
  const { action } = await call.json({ action: oneOf('store') })
  const document = await findDocument(call, call.params.id)
  return 'ok' in document ? document : { action }
})

const extract = forFirm('POST /api/documents/:id/extract', async (call) => {
  demand(call, 'documents.view')
  const { kind } = await call.json({ kind: text })
  if (!isCaptureEntryKind(kind)) return refuse(400, "The local backend can't read this kind of paper.")
  const document = await findDocument(call, call.params.id)
  if ('ok' in document) return document
  const orders = document.project_id
    ? await call.context.db.from('work_orders').select('id, po_number').eq('project_id', document.project_id)
    : { data: [], error: null }
  if (orders.error) return refuse(500, orders.error.message)
  return readPaper(kind, document.name ?? '', orders.data)
})

export const routes: Route[] = [setKind, chooseAction, extract]

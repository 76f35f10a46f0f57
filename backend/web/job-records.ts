import { isId, oneOf, optional, text } from '@/backend/web/bodies'
import { demand } from '@/backend/web/permissions'
import { type FirmCall, forFirm, type Route } from '@/backend/web/route'
import { linksTo, storeDocument } from '@/backend/web/stored-documents'
import { DEFECT_NEXT, DEFECT_STATUS_LABEL, DEFECT_STATUSES } from '@/domain/projects/defect-statuses'
import { pageAll } from '@/domain/shared/paged-reads'
import { type Refusal, refuse } from '@/domain/shared/refusals'

/** A job's defects and its documents. */

const NO_JOB = refuse(404, 'This job is not here any more.')
const NO_DEFECT = refuse(404, 'This defect is not here any more.')

/** Whether the caller's firm has this job. */
export async function findJob({ context }: FirmCall, projectId: string): Promise<Refusal | null> {
  if (!isId(projectId)) return NO_JOB
  const { data, error } = await context.db
    .from('projects')
    .select('id')
    .eq('organisation_id', context.orgId)
    .eq('id', projectId)
    .maybeSingle()
  if (error) return refuse(500, error.message)
  return data ? null : NO_JOB
}

// Defects ------------------------------------------------------------------------------------------------------------

/** The phase stands in the folder of the photo. */
const PHASES = ['before', 'after'] as const

/** The company that a defect was assigned to, by the defect. */
async function companiesOfDefects({ backend, context }: FirmCall, projectId: string) {
  const { rows } = await backend.asService((sql) =>
    sql.query<{ id: string; name: string | null }>(
      `select defect.id, company.name from platform.defect_companies assigned
       join defect_items defect on defect.id = assigned.defect_id
       join companies company on company.id = assigned.company_id
       where defect.project_id = $1 and company.organisation_id = $2`,
      [projectId, context.orgId],
    ),
  )
  return new Map(rows.map(({ id, name }) => [id, { name }]))
}

const listDefects = forFirm('GET /api/projects/:id/defects', async (call) => {
  demand(call, 'defects.view')
  const { context, params } = call
  const missing = await findJob(call, params.id)
  if (missing) return missing
  const [defects, photos] = await Promise.all([
    pageAll((first, last) =>
      context.db
        .from('defect_items')
        .select('*')
        .eq('project_id', params.id)
        .order('created_at', { ascending: false })
        .order('id')
        .range(first, last),
    ),
    pageAll((first, last) =>
      context.db
        .from('documents')
        .select('id, file_path, folder, source_id')
        .eq('project_id', params.id)
        .eq('source_type', 'defect_item')
        .is('deleted_at', null)
        .order('created_at')
        .order('id')
        .range(first, last),
    ),
  ])
  if (defects.error) return refuse(500, defects.error.message)
  if (photos.error) return refuse(500, photos.error.message)
  const links = await linksTo(
    call,
    photos.data.map((photo) => photo.file_path),
  )
  const companies = await companiesOfDefects(call, params.id)
  const photosOf = new Map<string, { id: string; url: string | null }[]>()
  for (const { id, source_id, folder, file_path } of photos.data) {
    const place = `${source_id} ${folder}`
    const taken = photosOf.get(place) ?? []
    taken.push({ id, url: links.get(file_path ?? '') ?? null })
    photosOf.set(place, taken)
  }
  return defects.data.map((defect) => ({
    ...defect,
    companies: companies.get(defect.id) ?? null,
    photo_set: {
      before: photosOf.get(`${defect.id} Defects/before`) ?? [],
      after: photosOf.get(`${defect.id} Defects/after`) ?? [],
    },
  }))
})

const createDefect = forFirm('POST /api/projects/:id/defects', async (call) => {
  demand(call, 'defects.edit')
  const { context, params, json } = call
  const { description, location, trade, severity } = await json({
    description: text,
    location: optional(text),
    trade: optional(text),
    severity: optional(oneOf('minor', 'major', 'critical')),
  })
  if (!description.trim()) return refuse(400, 'Describe the defect first.')
  const missing = await findJob(call, params.id)
  if (missing) return missing
  const { data, error } = await context.db
    .from('defect_items')
    .insert({
      project_id: params.id,
      status: 'open',
      description: description.trim(),
      location: location?.trim() || null,
      trade: trade?.trim() || null,
      severity: severity ?? null,
      created_at: context.now().toISOString(),
    })
    .select('*')
    .single()
  return error ? refuse(500, error.message) : data
})

/** One step at a time: a phone whose list is old must not take back what somebody has verified since. */
const changeDefect = forFirm('PATCH /api/projects/:id/defects', async (call) => {
  demand(call, 'defects.edit')
  const { context, params, json } = call
  const { id, status } = await json({ id: text, status: oneOf(...DEFECT_STATUSES) })
  if (!isId(id) || !isId(params.id)) return NO_DEFECT
  // The step that it has just made may be asked for again, when the first answer was lost.
  const before = DEFECT_STATUSES.filter((one) => one === status || DEFECT_NEXT[one] === status)
  const { data, error } = await context.db
    .from('defect_items')
    .update({ status })
    .eq('project_id', params.id)
    .eq('id', id)
    .in('status', before)
    .select('*')
    .maybeSingle()
  if (error) return refuse(500, error.message)
  if (data) return data
  const now = await context.db
    .from('defect_items')
    .select('status')
    .eq('project_id', params.id)
    .eq('id', id)
    .maybeSingle()
  if (now.error) return refuse(500, now.error.message)
  if (!now.data) return NO_DEFECT
  const label = DEFECT_STATUS_LABEL[now.data.status] ?? now.data.status
  return refuse(409, `This defect is ${label.toLowerCase()} by now. Load the list again to see it.`, 'moved_on')
})

const addDefectPhotos = forFirm('POST /api/projects/:id/defects/photos', async (call) => {
  demand(call, 'defects.edit')
  const { context, params } = call
  const form = await call.form()
  const defectId = form.text('defect_id')
  const phase = PHASES.find((one) => one === form.text('phase'))
  if (!phase) return refuse(400, '"phase" must be before or after.')
  if (!isId(defectId) || !isId(params.id)) return NO_DEFECT
  const { data: defect, error } = await context.db
    .from('defect_items')
    .select('id')
    .eq('project_id', params.id)
    .eq('id', defectId)
    .maybeSingle()
  if (error) return refuse(500, error.message)
  if (!defect) return NO_DEFECT
  const photos = form.files('photo')
  if (photos.length === 0) return refuse(400, 'There is no photo in this.')
  const ids: string[] = []
  for (const photo of photos) {
    const about = { project_id: params.id, type: 'Site Photos', source_type: 'defect_item', source_id: defectId }
    ids.push((await storeDocument(call, photo, { ...about, folder: `Defects/${phase}` })).id)
  }
  return { ids }
})

// Documents ----------------------------------------------------------------------------------------------------------

const addDocuments = forFirm('POST /api/projects/:id/documents', async (call) => {
  demand(call, 'documents.edit')
  const { params } = call
  const missing = await findJob(call, params.id)
  if (missing) return missing
  const form = await call.form()
  const files = form.files('file')
  if (files.length === 0) return refuse(400, 'There is no file in this.')
  const about = {
    project_id: params.id,
    type: form.text('doc_type') || 'Other',
    folder: form.text('folder') || null,
    source_type: 'document_upload',
  }
  const ids: string[] = []
  for (const one of files) ids.push((await storeDocument(call, one, about)).id)
  return { id: ids[0], ids }
})

const signedUrl = forFirm('POST /api/documents/signed-url', async (call) => {
  const { path } = await call.json({ path: text })
  const url = (await linksTo(call, [path])).get(path)
  return url ? { url } : refuse(404, 'This file is not here any more.')
})

export const routes: Route[] = [listDefects, createDefect, changeDefect, addDefectPhotos, addDocuments, signedUrl]

import { BadRequest, id, maybe } from '@/backend/web/bodies'
import { checked } from '@/backend/web/firm-data'
import { demand } from '@/backend/web/permissions'
import { type FirmCall, forFirm, type Route } from '@/backend/web/route'
import { storeDocument } from '@/backend/web/stored-documents'
import { refuse } from '@/domain/shared/refusals'
import { flag, number, oneOf, text } from '@/domain/shared/schema'
import { isId } from '@/domain/shared/tokens'
import { NOTE_KIND_WORDS, type NoteKind, SCAN_WORDS, type ScanAction } from '@/domain/workshop/label-words'

/**
 * What is done with a printed label. Whoever reaches this address works for the firm and acts as themself, so no PIN
 * and no pass is asked for.
 */

interface Label {
  token: string
  unit_id: string | null
  crate_id: string | null
  project_id: string | null
}

async function labelOf(call: FirmCall): Promise<Label> {
  const { backend, context, params } = call
  demand(call, 'joinery.view', 'workshop.view')
  const { rows } = await backend.asService((sql) =>
    sql.query<Label>(
      `select token, unit_id, crate_id, coalesce(unit.project_id, crate.project_id) as project_id
       from platform.labels label
       left join joinery_units unit on unit.id = label.unit_id
       left join joinery_crates crate on crate.id = label.crate_id
       where label.organisation_id = $1 and token = $2`,
      [context.orgId, (params as { token?: string }).token],
    ),
  )
  if (rows[0]) return rows[0]
  throw new BadRequest('This label is not one of yours.', 404, 'no_label')
}

/** What is done on site with a finished unit is for joiners and for the workshop. */
const demandWork = (call: FirmCall) => demand(call, 'joinery.edit', 'workshop.edit')

const unitOf = ({ unit_id }: Label): string => {
  if (unit_id) return unit_id
  throw new BadRequest('This label is not on a joinery unit.', 409)
}

/** False when it was recorded before, for what happens once. */
async function keep(call: FirmCall, { token }: Label, action: string, copy = 0, note?: string | null) {
  const { affectedRows } = await call.backend.asService((sql) =>
    sql.query(
      `insert into platform.label_records (token, action, copy, note, recorded_by, created_at)
       values ($1, $2, $3, $4, $5, $6) on conflict do nothing`,
      [token, action, copy, note?.trim() || null, call.context.userId, call.context.now()],
    ),
  )
  return Boolean(affectedRows)
}

/** The photos are kept before the rest: were they lost after it, trying again would record it twice, or say it is done. */
async function keepPhotos(call: FirmCall, label: Label, photos: readonly File[], folder: string): Promise<string[]> {
  const about = { project_id: label.project_id, type: 'Workshop Photos', folder, source_type: 'label' }
  const ids: string[] = []
  for (const photo of photos) ids.push((await storeDocument(call, photo, { ...about, source_id: label.token })).id)
  return ids
}

const copyFrom = (value: string | undefined): number => Number.parseInt(value ?? '', 10) || 0

// Reading ------------------------------------------------------------------------------------------------------------

const read = forFirm('GET /api/q/:token', async (call) => {
  const { backend, context, person, query } = call
  const label = await labelOf(call)
  const [unit, stages, crate, records] = await Promise.all([
    label.unit_id ? context.db.from('joinery_units').select('*').eq('id', label.unit_id).maybeSingle() : null,
    label.unit_id ? context.db.from('joinery_unit_stages').select('*').eq('unit_id', label.unit_id).order('seq') : null,
    label.crate_id ? context.db.from('joinery_crates').select('*').eq('id', label.crate_id).maybeSingle() : null,
    backend.asService((sql) =>
      sql.query(
        `select action, copy, note, created_at from platform.label_records where token = $1
         order by created_at desc, id limit 20`,
        [label.token],
      ),
    ),
  ])
  const error = unit?.error ?? stages?.error ?? crate?.error
  if (error) throw new Error(error.message)
  const copy = copyFrom(query.get('c') ?? undefined) || null
  return {
    tag: {
      token: label.token,
      copy,
      unit: unit?.data ?? null,
      stages: stages?.data ?? [],
      crate: crate?.data ?? null,
      scans: records.rows,
    },
    member: { id: person.id, name: person.name },
  }
})

const session = forFirm('POST /api/q/:token/session', async (call) => {
  await labelOf(call)
  return { member: { id: call.person.id, name: call.person.name } }
})

const notes = forFirm('GET /api/q/:token/notes', async (call) => {
  const { token } = await labelOf(call)
  const { rows } = await call.backend.asService((sql) =>
    sql.query(
      `select id, parent_id, kind, body, spot, author_name, created_at from platform.label_notes
       where token = $1 order by created_at, id`,
      [token],
    ),
  )
  return { notes: rows }
})

// Recording ----------------------------------------------------------------------------------------------------------

const scan = forFirm('POST /api/q/:token', async (call) => {
  const label = await labelOf(call)
  const { action, note } = await call.json({
    action: oneOf(Object.keys(SCAN_WORDS) as ScanAction[]),
    note: maybe(text()),
  })
  if (action !== 'viewed') demand(call, 'workshop.edit')
  await keep(call, label, action, 0, note)
  return {}
})

const STAGE_REFUSALS = new Map([
  ['40001', 409],
  ['23514', 409],
  ['22023', 400],
  ['P0002', 404],
])

const stage = forFirm('POST /api/q/:token/stage', async (call) => {
  demand(call, 'workshop.edit')
  const { context } = call
  const change = await call.json({ stage: text(), action: text(), reason: maybe(text()) })
  const { data, error } = await context.db.rpc('joinery_stage_act', {
    p_org: context.orgId,
    p_unit: unitOf(await labelOf(call)),
    p_stage: change.stage,
    p_action: change.action,
    p_actor_profile: context.userId,
    p_reason: change.reason ?? undefined,
    p_source: 'label',
  })
  if (error) {
    const sentence = error.message.replace(/^\w+: /, '')
    return refuse(STAGE_REFUSALS.get(error.code) ?? 500, `${sentence.charAt(0).toUpperCase()}${sentence.slice(1)}.`)
  }
  const { moved, unit_status } = data as { moved: boolean; unit_status: string }
  return { moved, unit_status, unit_moved_to: moved ? unit_status : null }
})

const check = forFirm('POST /api/q/:token/check', async (call) => {
  demand(call, 'workshop.edit')
  const { context } = call
  const { check_id, done, measured_value } = await call.json({
    check_id: id,
    done: flag,
    measured_value: maybe(number()),
  })
  const changed = checked(
    await context.db
      .from('joinery_stage_checks')
      .update({ done_at: done ? context.now().toISOString() : null, measured_value: measured_value ?? null })
      .eq('unit_id', unitOf(await labelOf(call)))
      .eq('id', check_id)
      .select('id')
      .maybeSingle(),
  )
  return changed ? { ok: true } : refuse(404, 'This line is not on the list any more.')
})

const photo = forFirm('POST /api/q/:token/photo', async (call) => {
  demand(call, 'workshop.edit')
  const label = await labelOf(call)
  const unitId = unitOf(label)
  const form = await call.form()
  const [stageId, checkId] = [form.text('stage_id'), form.text('check_id')]
  const files = form.files('file')
  if (!isId(stageId) || (checkId && !isId(checkId))) return refuse(400, 'A photo belongs to a stage.')
  if (files.length === 0) return refuse(400, 'There is no photo in this.')
  const { db } = call.context
  const found = checked(
    await db.from('joinery_unit_stages').select('stage').eq('unit_id', unitId).eq('id', stageId).maybeSingle(),
  )
  if (!found) return refuse(404, 'This stage is not on the unit any more.')
  const line = () => db.from('joinery_stage_checks')
  if (checkId && !checked(await line().select('id').eq('stage_id', stageId).eq('id', checkId).maybeSingle())) {
    return refuse(404, 'This line is not on the list any more.')
  }
  const [documentId] = await keepPhotos(call, label, files, `Workshop/${found.stage}`)
  if (checkId) {
    checked(await line().update({ photo_document_id: documentId }).eq('stage_id', stageId).eq('id', checkId))
  }
  return { id: documentId }
})

const NO_NOTE = refuse(404, 'The note you are answering is not here any more.')

const note = forFirm('POST /api/q/:token/note', async (call) => {
  demandWork(call)
  const label = await labelOf(call)
  const form = await call.form()
  const kind = form.text('kind') ?? 'note'
  const body = form.text('body')?.trim()
  if (!Object.hasOwn(NOTE_KIND_WORDS, kind as NoteKind)) return refuse(400, 'This is no kind of note.')
  if (!body) return refuse(400, 'Write the note first.')
  const parent = form.text('parent_id') || null
  if (parent && !isId(parent)) return NO_NOTE
  await keepPhotos(call, label, form.files('photo'), 'Label notes')
  const { rows } = await call.backend.asService((sql) =>
    sql.query<{ id: string }>(
      `insert into platform.label_notes (token, parent_id, kind, body, spot, author_name, created_at)
       select $1, $2::uuid, $3, $4, $5, $6, $7
       where $2::uuid is null or exists (select from platform.label_notes where token = $1 and id = $2::uuid)
       returning id`,
      [
        label.token,
        parent,
        kind,
        body,
        copyFrom(form.text('spot')) || null,
        form.text('guest_name') || call.person.name,
        call.context.now(),
      ],
    ),
  )
  return rows[0] ?? NO_NOTE
})

const arrived = forFirm('POST /api/q/:token/arrived', async (call) => {
  demandWork(call)
  const { copy } = await call.json({ copy: maybe(number()) })
  return { repeat: !(await keep(call, await labelOf(call), 'arrived', copy ?? 0)) }
})

const complete = forFirm('POST /api/q/:token/complete', async (call) => {
  demandWork(call)
  const label = await labelOf(call)
  const form = await call.form()
  const { rows: earlier } = await call.backend.asService((sql) =>
    sql.query("select from platform.label_records where token = $1 and action = 'complete'", [label.token]),
  )
  if (earlier.length > 0) return { repeat: true }
  await keepPhotos(call, label, form.files('photo'), 'Install')
  return { repeat: !(await keep(call, label, 'complete', 0, form.text('note'))) }
})

const install = forFirm('POST /api/q/:token/install', async (call) => {
  demandWork(call)
  const label = await labelOf(call)
  const form = await call.form()
  const outcome = form.text('outcome') ?? ''
  if (!['installed', 'requires_rework', 'defect_logged'].includes(outcome)) return refuse(400, 'Say how it went.')
  const description = outcome === 'defect_logged' ? form.text('defect_description')?.trim() : null
  if (description === undefined || description === '') return refuse(400, 'Describe the defect first.')
  if (description && !label.project_id) return refuse(409, 'This label belongs to no job.')
  await keepPhotos(call, label, form.files('photo'), 'Install')
  if (description && label.project_id) {
    const defect = { project_id: label.project_id, status: 'open', description, trade: 'Joinery' }
    checked(await call.context.db.from('defect_items').insert(defect))
  }
  await keep(call, label, outcome, copyFrom(form.text('spot')), form.text('note'))
  return { ok: true }
})

const crate = forFirm('POST /api/q/:token/crate', async (call) => {
  demand(call, 'workshop.edit')
  const label = await labelOf(call)
  if (!label.crate_id) return refuse(409, 'This label is not on a crate.')
  const form = await call.form()
  const action = (['packed', 'dispatched', 'delivered'] as const).find((one) => one === form.text('action'))
  if (!action) return refuse(400, '"action" must be packed, dispatched or delivered.')
  await keepPhotos(call, label, [...form.files('signature'), ...form.files('photo')], 'Deliveries')
  const now = call.context.now().toISOString()
  const times = { packed: { packed_at: now }, dispatched: { dispatched_at: now }, delivered: { delivered_at: now } }
  checked(await call.context.db.from('joinery_crates').update(times[action]).eq('id', label.crate_id))
  await keep(call, label, action, 0, form.text('received_by_name'))
  return { ok: true }
})

export const routes: Route[] = [
  read,
  session,
  notes,
  scan,
  stage,
  check,
  photo,
  note,
  arrived,
  complete,
  install,
  crate,
]

import { BadRequest, id, maybe } from '@/backend/web/bodies'
import { checked } from '@/backend/web/firm-data'
import { demand } from '@/backend/web/permissions'
import { type FirmCall, forFirm, type Route } from '@/backend/web/route'
import { storeDocument } from '@/backend/web/stored-documents'
import { refuse } from '@/domain/shared/refusals'
import { flag, number, oneOf, text } from '@/domain/shared/schema'
import type { Row } from '@/domain/shared/tables'
import { isId } from '@/domain/shared/tokens'
import type { LabelCheck, LabelCrate, LabelInstall, LabelTag, TaggedItem } from '@/domain/workshop/label-tag'
import { NOTE_KIND_WORDS, type NoteKind, SCAN_WORDS, type ScanAction } from '@/domain/workshop/label-words'
import { loadUnitStages } from '@/domain/workshop/load-unit-stages'
import { stageDoneBlockers, stageStartBlockers } from '@/domain/workshop/stage-blockers'
import type { ProductionRules } from '@/domain/workshop/stage-records'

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
async function keepPhotos(
  call: FirmCall,
  label: Label,
  photos: readonly File[],
  folder: string,
  source = { source_type: 'label', source_id: label.token },
): Promise<string[]> {
  const about = { project_id: label.project_id, type: 'Workshop Photos', folder, ...source }
  const ids: string[] = []
  for (const photo of photos) ids.push((await storeDocument(call, photo, about)).id)
  return ids
}

const copyFrom = (value: string | undefined): number => Number.parseInt(value ?? '', 10) || 0

// Reading ------------------------------------------------------------------------------------------------------------

interface LabelRecord {
  action: string
  copy: number
  created_at: Date
}

/** What the firm asks of its stages, until it has settings of its own. */
const RULES: ProductionRules = {
  over_hours_pct: 10,
  stall_days: 3,
  stages: {
    machining: { photo_required: false, min_photos: 0, required_files: ['machine_files'] },
    assembly: { photo_required: true, min_photos: 1, required_files: ['assembly_pack'] },
    finishing: { photo_required: false, min_photos: 0, required_files: [] },
    qa: { photo_required: true, min_photos: 1, required_files: [] },
  },
}

async function stagesOf({ context }: FirmCall, unitId: string): Promise<TaggedItem['stages']> {
  const loaded = await loadUnitStages(context.db, { orgId: context.orgId, unitId })
  if (!loaded.ready) return { ready: false, stages: [] }
  const { stages, checks, photos } = loaded
  return {
    ready: true,
    stages: stages.map((stage) => ({
      ...stage,
      checks: checks as LabelCheck[],
      photos: photos.filter(({ stage_id }) => stage_id === stage.id),
      start_blockers: stageStartBlockers({ stage, rules: RULES }),
      done_blockers: stageDoneBlockers({ stage, checks, photos, rules: RULES }),
    })),
  }
}

const OUTCOMES = ['installed', 'requires_rework', 'defect_logged']

/** `records`: the newest first. What was logged last about a copy counts; one that needs rework is to be installed again. */
function installOf(unit: Row<'joinery_units'>, records: readonly LabelRecord[], copy: number | null): LabelInstall {
  const logged = records.filter(({ action }) => OUTCOMES.includes(action))
  const timeOf = (action: string) => records.find((one) => one.action === action)?.created_at.toISOString() ?? null
  const numbers = Array.from({ length: unit.qty ?? 1 }, (_, at) => at + 1)
  const isIn = (one: number) => {
    const last = logged.find((record) => (record.copy || 1) === one)
    return !!last && last.action !== 'requires_rework'
  }
  const open = numbers.filter((one) => !isIn(one))
  return {
    location: unit.location,
    qty: numbers.length,
    copy,
    progress: {
      done: numbers.length - open.length,
      of: numbers.length,
      open,
      spots: numbers.filter(isIn).map((spot) => ({ spot })),
      complete: open.length === 0,
    },
    arrived_at: timeOf('arrived'),
    installed: logged[0] ? { status: logged[0].action, at: logged[0].created_at.toISOString() } : null,
    signoff_requested_at: timeOf('complete'),
  }
}

async function crateOf({ context }: FirmCall, crateId: string): Promise<LabelCrate> {
  const crate = checked(await context.db.from('joinery_crates').select('*').eq('id', crateId).single())
  const packed = checked(await context.db.from('joinery_crate_units').select('unit_id').eq('crate_id', crateId))
  const ids = packed.map(({ unit_id }) => unit_id)
  const units = checked(await context.db.from('joinery_units').select('*').in('id', ids).order('unit_tag'))
  return {
    ...crate,
    number: crate.crate_number ?? '',
    address: crate.delivery_address,
    units: units.map(taggedUnit),
  }
}

const taggedUnit = (unit: Row<'joinery_units'>) => ({
  tag: unit.unit_tag,
  name: unit.name,
  location: unit.location,
  status: unit.production_status,
})

const ON_SITE = ['dispatched', 'installed']

const read = forFirm('GET /api/q/:token', async (call): Promise<LabelTag> => {
  const { backend, context, person, query } = call
  const label = await labelOf(call)
  const unit = label.unit_id
    ? checked(await context.db.from('joinery_units').select('*').eq('id', label.unit_id).single())
    : null
  const { rows: records } = await backend.asService((sql) =>
    sql.query<LabelRecord>(
      'select action, copy, created_at from platform.label_records where token = $1 order by created_at desc, id',
      [label.token],
    ),
  )
  const project = label.project_id
    ? checked(await context.db.from('projects').select('name').eq('id', label.project_id).single())
    : null
  const isOnSite = query.get('view') === 'install' || ON_SITE.includes(unit?.production_status ?? '')
  const view = unit && isOnSite ? 'install' : unit?.production_status === 'complete' ? 'care' : 'workshop'
  const isMaking = view === 'workshop' && unit
  return {
    member: { id: person.id, name: person.name },
    actions: isMaking ? ['cut', 'edged', 'machined', 'assembled', 'sprayed', 'issue'] : unit ? ['issue'] : [],
    tag: {
      view,
      projectName: project?.name,
      unit: unit && taggedUnit(unit),
      stages: isMaking ? await stagesOf(call, unit.id) : null,
      install:
        view === 'install' && unit ? installOf(unit, records, copyFrom(query.get('c') ?? undefined) || null) : null,
      crate: label.crate_id ? await crateOf(call, label.crate_id) : null,
      care:
        view === 'care' ? { lines: ['Wipe with a damp cloth, and dry it.', 'Tighten the hinges once a year.'] } : null,
      scans: records
        .filter(({ action }) => Object.hasOwn(SCAN_WORDS, action))
        .slice(0, 10)
        .map(({ action, created_at }) => ({ action, at: created_at.toISOString() })),
    },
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
  const [documentId] = await keepPhotos(call, label, files, `Workshop/${found.stage}`, {
    source_type: 'joinery_unit_stage',
    source_id: stageId,
  })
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

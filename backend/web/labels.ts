import type { Sql } from '@/backend/services'
import { BadRequest, id, maybe } from '@/backend/web/bodies'
import { givePass } from '@/backend/web/crew-sign-on'
import { checked } from '@/backend/web/firm-data'
import { inTurn } from '@/backend/web/in-turn'
import {
  type Actor,
  actorAt,
  demandActor,
  isOnJob,
  keepPhotos,
  type Label,
  labelOf,
  memberAt,
  unitOf,
} from '@/backend/web/label-access'
import { installEntries, isLeftOnSite, labelTag, loadUnit, unitNotes } from '@/backend/web/label-view'
import { PRODUCTION_RULES } from '@/backend/web/production-rules'
import { forSignedIn, type Route, type SignedInCall } from '@/backend/web/route'
import { refuse } from '@/domain/shared/refusals'
import { flag, number, oneOf, text } from '@/domain/shared/schema'
import { isId } from '@/domain/shared/tokens'
import { advanceCrateUnitsOnDispatch } from '@/domain/workshop/crate-dispatch'
import { applyInstallOutcome } from '@/domain/workshop/install-outcome'
import { copiesOf, type InstallEntry, installProgress, installRound } from '@/domain/workshop/install-progress'
import { NOTE_KIND_WORDS, type NoteKind, SCAN_WORDS, type ScanAction } from '@/domain/workshop/label-words'
import { loadUnitStages, reworkStage } from '@/domain/workshop/load-unit-stages'
import { stageOfScan, stepOfScan } from '@/domain/workshop/scan-step'
import { actOnStage, STATE_OF_BUTTON } from '@/domain/workshop/stage-actions'
import { CLOSED_STATUSES } from '@/domain/workshop/station-rules'

/** What is read and recorded on a printed label. Who may do which is in `label-access.ts`. */

interface Entry {
  action: string
  /** 0 for the label as a whole. */
  copy?: number
  round?: number
  note?: string | null
}

/**
 * False when somebody was faster with what happens once. What `and` writes is kept together with the record, or neither
 * is.
 */
async function keep(
  { backend }: SignedInCall,
  label: Label,
  actor: Actor,
  entry: Entry,
  and?: (sql: Sql) => Promise<unknown>,
): Promise<boolean> {
  const { action, copy = 0, round = 0, note } = entry
  return backend.asService(async (sql) => {
    const { rows } = await sql.query(
      `insert into platform.label_records
         (token, unit_id, action, copy, round, note, recorded_by, crew_member_id, created_at)
       values ($1, $2, $3, $4, $5, $6, $7, $8, $9) on conflict do nothing returning id`,
      [
        label.token,
        label.unit_id,
        action,
        copy,
        round,
        note?.trim() || null,
        actor.profileId,
        actor.crewId,
        backend.now(),
      ],
    )
    if (rows.length > 0) await and?.(sql)
    return rows.length > 0
  })
}

const copyFrom = (value: string | null | undefined): number | null => Number.parseInt(value ?? '', 10) || null

// Reading ------------------------------------------------------------------------------------------------------------

const read = forSignedIn('GET /api/q/:token', async (call) =>
  labelTag(call, await labelOf(call), { view: call.query.get('view'), copy: copyFrom(call.query.get('c')) }),
)

/** A PIN, once, for a pass that stands for the day. */
const session = forSignedIn('POST /api/q/:token/session', async (call) => {
  const label = await labelOf(call)
  if (await memberAt(call, label, 'site')) return { member: true }
  const { pin } = await call.json({ pin: text() })
  const { crewId, name } = await demandActor(call, label, 'site', pin)
  if (!crewId) return { member: true }
  const pass = await givePass(call, 'site', label.organisation_id, crewId)
  return { ...pass, on_job: await isOnJob(call, label, crewId), crew: { name } }
})

const notes = forSignedIn('GET /api/q/:token/notes', async (call) => {
  const label = await labelOf(call)
  await demandActor(call, label, 'site')
  return { notes: await unitNotes(call, unitOf(label)) }
})

// In the workshop ----------------------------------------------------------------------------------------------------

/** How many parts the unit has labels for, and on how many each action was recorded. */
async function floorOf({ backend }: SignedInCall, { unit_id, thing }: Label) {
  const [kind] = Object.keys(thing)
  const { rows } = await backend.asService((sql) =>
    sql.query<{ action: string | null; count: number }>(
      `select action, count(distinct label.token)::int as count
       from platform.labels label left join platform.label_records record on record.token = label.token
       where label.unit_id = $1 and label.thing ? $2 and label.thing -> $2 ->> 'superseded' is distinct from 'true'
       group by grouping sets ((action), ())`,
      [unit_id, kind],
    ),
  )
  const done = Object.fromEntries(rows.flatMap(({ action, count }) => (action ? [[action, count]] : [])))
  return { parts: Math.max(0, ...rows.map(({ count }) => count)), done }
}

/** Whatever is recorded on a stage shows that somebody is working on it. */
async function noteWork({ admin, backend }: SignedInCall, label: Label, stage: { id: string } | { stage: string }) {
  const change = { last_activity_at: backend.now().toISOString() }
  checked(await admin.from('joinery_unit_stages').update(change).eq('unit_id', unitOf(label)).match(stage))
}

/** The unit's stage begins or ends with what was scanned. The scan counts, whether or not the unit can move. */
async function moveByScan({ admin }: SignedInCall, label: Label, action: ScanAction, actor: Actor) {
  const unit = { orgId: label.organisation_id, unitId: unitOf(label) }
  const loaded = await loadUnitStages(admin, unit)
  const step = loaded.ready && stepOfScan(action, Object.keys(label.thing).length === 0, loaded.stages)
  if (!step) return {}
  const moved = await actOnStage(
    admin,
    {
      ...unit,
      stage: step.stage,
      action: step.action,
      // Several people may scan the first parts at once, and all of them have begun.
      expectedStatus: step.action === 'start' ? null : step.from,
      actorProfile: actor.profileId,
      actorCrew: actor.crewId,
      source: 'scan',
    },
    { rules: PRODUCTION_RULES },
  )
  if (!moved.ok) return { move_refused: `${moved.error.replace(/\.$/, '')}.` }
  return {
    ...(step.action !== 'start' && { stage_done: step.stage }),
    ...(moved.moved && { unit_moved_to: moved.unit_status }),
  }
}

/** What is logged on site, with its photos. */
const LOGGED_ON_SITE: readonly string[] = ['installed', 'delivered']

const scan = forSignedIn('POST /api/q/:token', async (call) => {
  const label = await labelOf(call)
  const asked = await call.json({
    action: oneOf(Object.keys(SCAN_WORDS) as ScanAction[]),
    note: maybe(text()),
    pin: maybe(text()),
  })
  const { action } = asked
  const note = action === 'issue' ? asked.note?.trim() : null
  const actor = await demandActor(call, label, 'workshop', asked.pin)
  if (note === '' || note === undefined) return refuse(400, 'Say what is wrong with it.')
  const { part, cabinet, equipment } = label.thing
  const context = {
    kind: label.crate_id ? 'crate' : (Object.keys(label.thing)[0] ?? 'unit'),
    project: label.project_id && { id: label.project_id, name: label.project_name },
    unit: label.unit_id && { tag: (await loadUnit(call, label))?.unit_tag },
    label: part?.label ?? (cabinet ? `Cabinet ${cabinet.key}` : equipment?.description) ?? null,
  }
  // Nobody would see it there.
  if (action === 'issue' && !label.unit_id) return refuse(409, 'Scan the part or its unit, then report what is wrong.')
  // Crates are packed and sent in a way of their own.
  if (label.crate_id) return { context }
  if (label.unit_id && LOGGED_ON_SITE.includes(action)) {
    return refuse(409, 'Open the label to log this on site.')
  }
  await keep(call, label, actor, { action, note })
  if (!label.unit_id || action === 'issue') return { context }
  const stage = stageOfScan(action)
  if (stage) await noteWork(call, label, { stage })
  const floor = part || cabinet ? await floorOf(call, label) : null
  return {
    context: { ...context, floor },
    ...(floor && floor.done[action] === floor.parts && { step: { state: 'done' } }),
    ...(await moveByScan(call, label, action, actor)),
  }
})

const stage = forSignedIn('POST /api/q/:token/stage', async (call) => {
  const { admin } = call
  const label = await labelOf(call)
  const asked = await call.json({ stage: text(), action: text(), reason: maybe(text()), pin: maybe(text()) })
  const actor = await demandActor(call, label, 'workshop', asked.pin)
  const unit = { orgId: label.organisation_id, unitId: unitOf(label) }
  const expectedStatus = STATE_OF_BUTTON.get(asked.action)
  if (!expectedStatus) return refuse(400, 'A label has no such button.')
  const loaded = asked.action === 'qa_fail' ? await loadUnitStages(admin, unit) : null
  const answer = await actOnStage(
    admin,
    {
      ...unit,
      stage: asked.stage,
      action: asked.action,
      reason: asked.reason,
      expectedStatus,
      backTo: loaded?.ready ? reworkStage(loaded.stages) : null,
      actorProfile: actor.profileId,
      actorCrew: actor.crewId,
      source: 'label',
    },
    { rules: PRODUCTION_RULES },
  )
  if (!answer.ok) return answer
  const { moved, unit_status } = answer
  return { moved, unit_status, unit_moved_to: moved ? unit_status : null }
})

const check = forSignedIn('POST /api/q/:token/check', async (call) => {
  const label = await labelOf(call)
  const { check_id, done, measured_value, pin } = await call.json({
    check_id: id,
    done: flag,
    measured_value: maybe(number()),
    pin: maybe(text()),
  })
  await demandActor(call, label, 'workshop', pin)
  // Somebody may have ticked it since this screen was drawn: what they measured stays, unless it was measured again.
  const { rows } = await call.backend.asService((sql) =>
    sql.query<{ stage_id: string }>(
      `update joinery_stage_checks set
         measured_value = coalesce($5::numeric, case when $4 and done_at is not null then measured_value end),
         done_at = case when $4 then coalesce(done_at, $6) end
       where organisation_id = $1 and unit_id = $2 and id = $3 and superseded_at is null returning stage_id`,
      [label.organisation_id, unitOf(label), check_id, done, measured_value ?? null, call.backend.now()],
    ),
  )
  if (!rows[0]) return refuse(404, 'This line is not on the list any more.')
  await noteWork(call, label, { id: rows[0].stage_id })
  return { ok: true }
})

const photo = forSignedIn('POST /api/q/:token/photo', async (call) => {
  const { admin } = call
  const label = await labelOf(call)
  const form = await call.form()
  await demandActor(call, label, 'workshop', form.text('pin'))
  const unitId = unitOf(label)
  const [stageId, checkId] = [form.text('stage_id'), form.text('check_id')]
  const files = form.files('file')
  if (!isId(stageId) || (checkId && !isId(checkId))) return refuse(400, 'A photo belongs to a stage.')
  if (files.length === 0) return refuse(400, 'There is no photo in this.')
  const found = checked(
    await admin.from('joinery_unit_stages').select('stage').eq('unit_id', unitId).eq('id', stageId).maybeSingle(),
  )
  if (!found) return refuse(404, 'This stage is not on the unit any more.')
  const line = () => admin.from('joinery_stage_checks')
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
  await noteWork(call, label, { id: stageId })
  return { id: documentId }
})

const CRATE_TIMES = { packed: 'packed_at', dispatched: 'dispatched_at', delivered: 'delivered_at' } as const
type CrateMove = keyof typeof CRATE_TIMES
const CRATE_MOVES = Object.keys(CRATE_TIMES) as CrateMove[]

const crate = forSignedIn('POST /api/q/:token/crate', async (call) => {
  const { admin } = call
  const label = await labelOf(call)
  const form = await call.form()
  const actor = await demandActor(call, label, 'workshop', form.text('pin'))
  const { crate_id: crateId, project_id: projectId } = label
  if (!crateId || !projectId) return refuse(409, 'This label is not on a crate.')
  const action = CRATE_MOVES.find((one) => one === form.text('action'))
  if (!action) return refuse(400, 'A crate is packed, dispatched or delivered.')
  const [signatures, photos] = [form.files('signature'), form.files('photo')]
  const receivedBy = form.text('received_by_name')?.trim()
  if (action === 'delivered' && photos.length === 0 && !(signatures.length > 0 && receivedBy)) {
    return refuse(400, 'Who took it has to sign with their name, or the signed docket needs a photo.')
  }

  const times = checked(
    await admin.from('joinery_crates').select('packed_at, dispatched_at, delivered_at').eq('id', crateId).single(),
  )
  const next = CRATE_MOVES.find((one) => !times[CRATE_TIMES[one]])
  const done = new BadRequest(`Somebody has marked this crate ${action} already.`, 409, 'stale')
  if (times[CRATE_TIMES[action]]) throw done
  if (action !== next) return refuse(409, `This crate has not been ${next} yet.`)

  await keepPhotos(call, label, [...signatures, ...photos], 'Deliveries')
  // The units go first: doing it again moves none of them twice, and a crate that has left is not dispatched again.
  const units =
    action === 'dispatched'
      ? await advanceCrateUnitsOnDispatch(admin, { crateId, projectId, orgId: label.organisation_id })
      : null
  await keep(call, label, actor, { action, note: receivedBy }, async (sql) => {
    const at = CRATE_TIMES[action]
    const { rows } = await sql.query(
      `update joinery_crates set ${at} = $2 where id = $1 and ${at} is null returning id`,
      [crateId, call.backend.now()],
    )
    if (rows.length === 0) throw done
  })
  return { ok: true, not_advanced: units?.not_advanced ?? [] }
})

// On site ------------------------------------------------------------------------------------------------------------

/** Somebody of the job's crew, or of the office. */
async function demandInstaller(call: SignedInCall, label: Label, pin?: string | null): Promise<Actor> {
  const actor = await demandActor(call, label, 'site', pin)
  if (!actor.crewId || (await isOnJob(call, label, actor.crewId))) return actor
  throw new BadRequest('You are not on this job’s crew. Ask the site manager to add you.', 403, 'not_on_job')
}

/** What needs rework is the workshop's until its unit is dispatched again. A screen on site may be older than that. */
async function demandOnSite(call: SignedInCall, label: Label, entries: readonly InstallEntry[], copy: number | null) {
  if (installRound(entries, copy) === 0) return
  const unit = await loadUnit(call, label)
  if (CLOSED_STATUSES.has(unit?.production_status ?? '') || (await isLeftOnSite(call, unit, copy))) return
  const what = copy && copiesOf(unit?.qty) > 1 ? `Copy ${copy}` : 'This'
  throw new BadRequest(`${what} has gone back to the workshop for rework.`, 409, 'stale')
}

const entriesOf = ({ backend }: SignedInCall, label: Label) =>
  backend.asService((sql) => installEntries(sql, unitOf(label)))

/** One after the other for each unit: who comes second sees where the first has sent it. */
const onSite = <Answer>({ backend }: SignedInCall, label: Label, log: () => Promise<Answer>): Promise<Answer> =>
  inTurn(backend, `on site ${unitOf(label)}`, log)

const arrived = forSignedIn('POST /api/q/:token/arrived', async (call) => {
  const label = await labelOf(call)
  const { copy, pin } = await call.json({ copy: maybe(number()), pin: maybe(text()) })
  const actor = await demandInstaller(call, label, pin)
  return onSite(call, label, async () => {
    const entries = await entriesOf(call, label)
    if (installProgress(entries, null, copy ?? null).arrived_at) return { repeat: true }
    await demandOnSite(call, label, entries, copy ?? null)
    const round = installRound(entries, copy ?? null)
    return { repeat: !(await keep(call, label, actor, { action: 'arrived', copy: copy ?? 0, round })) }
  })
})

const complete = forSignedIn('POST /api/q/:token/complete', async (call) => {
  const label = await labelOf(call)
  const form = await call.form()
  const actor = await demandInstaller(call, label, form.text('pin'))
  const entries = await entriesOf(call, label)
  if (installProgress(entries, null, null).signoff_requested_at) return { repeat: true }
  await keepPhotos(call, label, form.files('photo'), 'Install')
  const round = installRound(entries, null)
  return { repeat: !(await keep(call, label, actor, { action: 'complete', round, note: form.text('note') })) }
})

const install = forSignedIn('POST /api/q/:token/install', async (call) => {
  const label = await labelOf(call)
  const form = await call.form()
  const actor = await demandInstaller(call, label, form.text('pin'))
  const [outcome = '', note] = [form.text('outcome'), form.text('note')]
  if (!['installed', 'requires_rework', 'defect_logged'].includes(outcome)) return refuse(400, 'Say how it went.')
  const defect = outcome === 'defect_logged' ? form.text('defect_description')?.trim() : null
  if (defect === undefined || defect === '') return refuse(400, 'Describe the defect first.')
  const logged = { outcome, note, defect, spot: copyFrom(form.text('spot')), photos: form.files('photo') }
  return onSite(call, label, () => logInstall(call, label, actor, logged))
})

interface Logged {
  outcome: string
  note: string | undefined
  defect: string | null
  spot: number | null
  photos: readonly File[]
}

async function logInstall(call: SignedInCall, label: Label, actor: Actor, asked: Logged) {
  const { admin } = call
  const { outcome, note, defect } = asked
  const unit = await loadUnit(call, label)
  const entries = await entriesOf(call, label)
  const isOnlyOne = copiesOf(unit?.qty) === 1
  const copy = isOnlyOne ? 1 : asked.spot
  const { open } = installProgress(entries, unit?.qty, null).progress
  if (!copy) return refuse(400, 'Say which copy it is.')
  const logged = refuse(409, `${isOnlyOne ? 'This' : `Copy ${copy}`} has been logged already.`, 'stale')
  if (!open.includes(copy)) return logged
  await demandOnSite(call, label, entries, copy)

  await keepPhotos(call, label, asked.photos, 'Install')
  // The unit goes first: what broke off before it was recorded can be logged again, and moves nothing twice.
  const applied = await applyInstallOutcome(
    admin,
    {
      orgId: label.organisation_id,
      unitId: unitOf(label),
      outcome,
      note,
      openCopies: open.filter((one) => one !== copy).length,
      actorProfile: actor.profileId,
      actorCrew: actor.crewId,
    },
    { rules: PRODUCTION_RULES },
  )
  if (!applied.ok) return applied
  const entry = { action: outcome, copy, round: installRound(entries, copy), note }
  const isFirst = await keep(call, label, actor, entry, async (sql) => {
    if (!defect || !label.project_id) return
    await sql.query(
      "insert into defect_items (project_id, status, description, trade) values ($1, 'open', $2, 'Joinery')",
      [label.project_id, defect],
    )
  })
  return isFirst ? { ok: true, unit_status: applied.unit_status } : logged
}

const NO_NOTE = refuse(404, 'The note you are answering is not here any more.')

/** Visitors may leave notes too, with their name. */
const note = forSignedIn('POST /api/q/:token/note', async (call) => {
  const label = await labelOf(call)
  const form = await call.form()
  const actor = await actorAt(call, label, 'site', form.text('pin'))
  const author = actor?.name ?? form.text('guest_name')?.trim()
  if (!author) return refuse(400, 'Leave your name, or use your crew PIN.')
  const kind = form.text('kind') ?? 'note'
  const body = form.text('body')?.trim() ?? ''
  const photos = form.files('photo')
  if (!Object.hasOwn(NOTE_KIND_WORDS, kind as NoteKind)) return refuse(400, 'This is no kind of note.')
  if (!body && photos.length === 0) return refuse(400, 'Write the note first.')
  const parent = form.text('parent_id') || null
  if (parent && !isId(parent)) return NO_NOTE
  const contact = actor ? null : form.text('guest_contact')?.trim()
  const onJob = actor ? !actor.crewId || (await isOnJob(call, label, actor.crewId)) : false
  const photoIds = await keepPhotos(call, label, photos, 'Label notes')
  const { rows } = await call.backend.asService((sql) =>
    sql.query<{ id: string }>(
      `insert into platform.label_notes
         (token, unit_id, parent_id, kind, body, spot, author_name, on_job, photos, created_at)
       select $1, $2::uuid, $3::uuid, $4, $5, $6, $7, $8, $9::uuid[], $10
       where $3::uuid is null or exists (select from platform.label_notes where unit_id = $2::uuid and id = $3::uuid)
       returning id`,
      [
        label.token,
        label.unit_id,
        parent,
        kind,
        body,
        copyFrom(form.text('spot')),
        contact ? `${author} (${contact})` : author,
        onJob,
        photoIds,
        call.backend.now(),
      ],
    ),
  )
  return rows[0] ?? NO_NOTE
})

export const routes: Route[] = [
  read,
  session,
  notes,
  scan,
  stage,
  check,
  photo,
  crate,
  arrived,
  complete,
  install,
  note,
]

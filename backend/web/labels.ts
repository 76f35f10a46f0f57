import { givePass } from '@/backend/web/crew-sign-on'
import { actorAt, demandActor, isOnJob, keepPhotos, labelOf, memberAt, unitOf } from '@/backend/web/label-access'
import { routes as install } from '@/backend/web/label-install'
import { copyFrom } from '@/backend/web/label-records'
import { labelTag, unitNotes } from '@/backend/web/label-view'
import { routes as workshop } from '@/backend/web/label-workshop'
import { forSignedIn, type Route } from '@/backend/web/serving/route'
import { refuse } from '@/domain/shared/refusals'
import { text } from '@/domain/shared/schema'
import { isId } from '@/domain/shared/tokens'
import { NOTE_KIND_WORDS, type NoteKind } from '@/domain/workshop/label-words'

/** A printed label: what it is on, and the notes there. Who may do which is in `label-access.ts`. */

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

const NO_NOTE = refuse(404, 'The note you are answering is not here any more.')

/** Every phone that opens the unit's label loads its notes, and anybody with an account may leave one as a visitor. */
const LONGEST_OF_VISITOR = 4_000
const MOST_PHOTOS_OF_VISITOR = 8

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
  if (!actor && [author, contact, body].join('').length > LONGEST_OF_VISITOR) {
    return refuse(400, `This is too long: a visitor's note has at most ${LONGEST_OF_VISITOR} characters.`)
  }
  if (!actor && photos.length > MOST_PHOTOS_OF_VISITOR) {
    return refuse(400, `A visitor's note has at most ${MOST_PHOTOS_OF_VISITOR} photos.`)
  }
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

export const routes: Route[] = [read, session, notes, note, ...workshop, ...install]

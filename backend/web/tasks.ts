import { BadRequest, isId } from '@/backend/web/bodies'
import { type Draft, sendDraft } from '@/backend/web/comms'
import { demand } from '@/backend/web/permissions'
import { type FirmCall, forFirm, type Route } from '@/backend/web/route'
import { refuse } from '@/domain/shared/refusals'
import { isRecord } from '@/domain/shared/schema'
import { type TaskFields, upsertTaskFor } from '@/domain/tasks'

/** Changing a task, wherever it lives. All of it goes through the task store. */

type Place = { project_id: string } | { lead_id: string } | null

/** The reply that the assistant wrote, as a person left it. It may still lack somebody to go to. */
function draftOf(value: unknown): Omit<Draft, 'to'> & { to: string | null } {
  if (!isRecord(value)) throw new BadRequest('"draft" must be a record.')
  const { to, subject, body } = value
  // A "message" goes out as a text.
  const kind = value.kind === 'message' ? 'sms' : value.kind
  if (kind !== 'sms' && kind !== 'whatsapp' && kind !== 'email') throw new BadRequest('This is no kind of message.')
  if (typeof body !== 'string' || !body.trim()) throw new BadRequest('Write the message first.')
  return {
    kind,
    to: (typeof to === 'string' && to.trim()) || null,
    subject: typeof subject === 'string' ? subject : null,
    body,
  }
}

function readyDraft(value: unknown): Draft {
  const { to, ...draft } = draftOf(value)
  if (!to) throw new BadRequest('A reply needs somebody to go to.')
  return { ...draft, to }
}

async function changeTask(call: FirmCall, id: string, place: Place) {
  const { context, person } = call
  demand(call, 'tasks.edit')
  const { draft, draft_status: decision, ...fields } = await call.json()
  if (!isId(id)) return refuse(404, 'Task not found')
  let found = context.db
    .from('project_tasks')
    .select('id, draft, draft_status')
    .eq('organisation_id', context.orgId)
    .eq('id', id)
  for (const [column, value] of Object.entries(place ?? {})) {
    if (!isId(value)) return refuse(404, 'Task not found')
    found = found.eq(column, value)
  }
  const { data: task, error } = await found.maybeSingle()
  if (error) return refuse(500, error.message)
  if (!task) return refuse(404, 'Task not found')

  const extra: Record<string, unknown> = {}
  if (draft !== undefined || decision !== undefined) {
    demand(call, 'comms.send')
    if (!task.draft) return refuse(404, 'There is no drafted reply on this task.')
    if (task.draft_status !== 'proposed') return refuse(409, 'This reply has been decided already.', 'already_decided')
    if (draft !== undefined) extra.draft = draftOf(draft)
    if (decision === 'discarded') extra.draft_status = decision
    else if (decision === 'approved') return sendDraft(call, id, readyDraft(extra.draft ?? task.draft))
    else if (decision !== undefined) return refuse(400, '"draft_status" must be approved or discarded.')
  }
  const changed = await upsertTaskFor(context, {
    orgId: context.orgId,
    id,
    actor: { userId: context.userId, kind: 'user', isAdmin: person.isAdmin },
    fields: fields as TaskFields,
    extra,
    timeZone: context.timeZone,
  })
  if (!changed.ok) return changed
  return { task: changed.task, spawned: changed.spawned, assignment_ask: changed.assignmentAsk ?? null }
}

export const routes: Route[] = [
  forFirm('PATCH /api/tasks/:id', (call) => changeTask(call, call.params.id, null)),
  forFirm('PATCH /api/projects/:project/tasks/:id', (call) =>
    changeTask(call, call.params.id, { project_id: call.params.project }),
  ),
  forFirm('PATCH /api/crm/leads/:lead/tasks/:id', (call) =>
    changeTask(call, call.params.id, { lead_id: call.params.lead }),
  ),
]

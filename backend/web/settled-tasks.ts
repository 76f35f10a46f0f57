import type { FirmCall } from '@/backend/web/serving/route'
import type { DomainEvent } from '@/domain/shared/events'
import { failureText } from '@/domain/shared/refusals'
import { closeTaskForSource, taskResolutionFor } from '@/domain/tasks'

/**
 * A task that was raised for something else, such as a defect, is over once an event tells that this is settled. Whoever
 * settled it may not see the task, so the services close it. Best effort, as all that follows from an event.
 */
export async function closeSettledTask(
  { admin, context }: Pick<FirmCall, 'admin' | 'context'>,
  event: DomainEvent,
): Promise<void> {
  const resolution = taskResolutionFor({ ...event, subject_type: event.subjectType, subject_id: event.subjectId })
  if (!resolution) return
  const { orgId, timeZone, now, emit } = context
  const closing = { ...resolution, orgId, actorUserId: event.actorUserId, timeZone }
  const closed = await closeTaskForSource({ db: admin, now, emit }, closing).catch((failure: unknown) => ({
    closed: false,
    error: failureText(failure),
  }))
  if ('error' in closed) console.error(`[tasks] ${event.type} left its task open: ${closed.error}`)
}

/** Something that happened and that other areas may act on. */
export interface DomainEvent {
  type: string
  orgId: string
  payload: Record<string, unknown>
  actorUserId?: string | null
  subjectType?: string
  subjectId?: string
  taskId?: string
  idempotencyKey?: string
}

/** Raises an event through the context. Best effort: the write it reports has happened, so a failure is only logged. */
export async function raiseEvent<Event extends Pick<DomainEvent, 'type'>>(
  context: { emit?: (event: Event) => unknown },
  event: Event,
): Promise<void> {
  try {
    await context.emit?.(event)
  } catch (error) {
    console.error(`[events] ${event.type} was not raised`, error)
  }
}

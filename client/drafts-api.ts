import type { CardDraft } from '@/client/card-loaders'
import { web } from '@/client/web'

/** What a person does with a message that the assistant drafted on a task. The web app sends it once it is approved. */

function change(draft: CardDraft, body: object): Promise<unknown> {
  const task = encodeURIComponent(draft.taskId)
  const path = draft.projectId
    ? `/api/projects/${encodeURIComponent(draft.projectId)}/tasks/${task}`
    : draft.leadId
      ? `/api/crm/leads/${encodeURIComponent(draft.leadId)}/tasks/${task}`
      : `/api/tasks/${task}`
  return web(path, { method: 'PATCH', body })
}

export const draftsApi = {
  /** Only an e-mail has a subject. */
  save: (draft: CardDraft, edits: { subject?: string | null; body: string }): Promise<unknown> => {
    const { kind, to } = draft
    const subject = kind === 'email' ? { subject: edits.subject ?? draft.subject } : {}
    return change(draft, { draft: { kind, to, ...subject, body: edits.body } })
  },
  approve: (draft: CardDraft): Promise<unknown> => change(draft, { draft_status: 'approved' }),
  discard: (draft: CardDraft): Promise<unknown> => change(draft, { draft_status: 'discarded' }),
}

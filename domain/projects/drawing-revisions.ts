import { isIsoDate } from '@/domain/shared/days'
import { isOneOf } from '@/domain/shared/lists'
import { type Refusal, refuse } from '@/domain/shared/refusals'
import { isRecord } from '@/domain/shared/schema'
import type { Row } from '@/domain/shared/tables'
import { asText, cutText, oneLine, typedText } from '@/domain/shared/texts'

/*
 * The drawing register. A drawing has one current revision; issuing a new one moves the current one into the list of
 * those before it. A superseded drawing takes no new revision until somebody restores it.
 */

type Drawing = Row<'drawings'>

export const DRAWING_STATUSES = [
  'for_construction',
  'for_approval',
  'superseded',
  'as_built',
  'information_only',
] as const
export type DrawingStatus = (typeof DRAWING_STATUSES)[number]

/** A new revision is never issued as superseded. */
export const ISSUABLE_DRAWING_STATUSES = DRAWING_STATUSES.filter((status) => status !== 'superseded')

/** A revision that was replaced, as `previous_revisions` holds it, the oldest first. */
export interface DrawingRevision {
  revision: string
  date: string | null
  url: string | null
  issued_by: string | null
  status: 'superseded'
  /** What the drawing was for when this revision was replaced. */
  was_status: string | null
  superseded_at: string | null
  superseded_by_revision: string | null
  document_id: string | null
}

const NO_LABEL = '—'
const LONGEST_LABEL = 40
const LONGEST_NAME = 200

const storedText = (value: unknown): string | null => (value as string | null | undefined) ?? null

export function previousRevisions(drawing: Partial<Pick<Drawing, 'previous_revisions'>>): DrawingRevision[] {
  const stored = drawing.previous_revisions
  if (!Array.isArray(stored)) return []
  return stored.filter(isRecord).map((entry) => ({
    revision: asText(entry.revision) || NO_LABEL,
    date: storedText(entry.date),
    url: storedText(entry.url),
    issued_by: storedText(entry.issued_by),
    status: 'superseded',
    was_status: storedText(entry.was_status),
    superseded_at: storedText(entry.superseded_at),
    superseded_by_revision: storedText(entry.superseded_by_revision),
    document_id: storedText(entry.document_id),
  }))
}

// The next label -----------------------------------------------------------------------------------------------------

const A = 65

/** Letters count on like digits: B after A, AA after Z. */
function nextLetters(letters: string): string {
  const codes = [...letters.toUpperCase()].map((letter) => letter.charCodeAt(0) - A)
  for (let at = codes.length - 1; at >= 0; at--) {
    const code = codes[at] ?? 0
    codes[at] = (code + 1) % 26
    if (code < 25) return String.fromCharCode(...codes.map((one) => one + A))
  }
  return String.fromCharCode(A, ...codes.map((one) => one + A))
}

/** The label after this one, or "" when nobody can tell. */
export function suggestNextRevision(current: string | null | undefined): string {
  const label = (current ?? '').trim()
  if (!label) return 'Rev A'
  const [, prefix = '', letters = '', digits = ''] = /^(.*?)([A-Za-z]*)(\d*)$/s.exec(label) ?? []
  if (digits) return prefix + letters + String(Number(digits) + 1).padStart(digits.length, '0')
  // Three letters and more are a word.
  if (letters.length === 0 || letters.length > 2) return ''
  const next = nextLetters(letters)
  return prefix + (letters === letters.toUpperCase() ? next : next.toLowerCase())
}

// Changes ------------------------------------------------------------------------------------------------------------

export interface DrawingPatch {
  ok: true
  /** The columns to write on the drawing's row. */
  patch: Partial<Drawing>
}

/** A new revision as it came in a request: any text may be of another type. */
export interface NewDrawingRevision {
  revision?: unknown
  status?: unknown
  issue_date?: unknown
  issued_by?: unknown
  file?: { path?: string | null; document_id?: string | null } | null
}

const sameLabel = (label: string | null | undefined): string => oneLine(label).toLowerCase()

export function planDrawingRevision(
  drawing: Partial<Drawing>,
  input: NewDrawingRevision,
  { nowIso, todayIso }: { nowIso: string; todayIso: string },
): DrawingPatch | Refusal {
  const label = cutText(oneLine(typedText(input.revision)), LONGEST_LABEL)
  if (!label) return refuse(400, 'Give the new revision a label, e.g. Rev B.')
  if (drawing.status === 'superseded') {
    return refuse(409, 'This drawing is superseded. Restore it before issuing a new revision.')
  }
  const previous = previousRevisions(drawing)
  const taken = [drawing.current_revision, ...previous.map(({ revision }) => revision)].map(sameLabel)
  if (taken.includes(sameLabel(label))) {
    return refuse(409, `${label} is already on this drawing. Use the next revision label.`)
  }
  const status = typedText(input.status) || 'for_construction'
  if (!isOneOf(ISSUABLE_DRAWING_STATUSES, status)) {
    return refuse(400, 'A new revision is issued for construction, for approval, as built or for information.')
  }
  const isBlank = !drawing.current_revision && !drawing.file_url && !drawing.issue_date
  const outgoing: DrawingRevision = {
    revision: drawing.current_revision || NO_LABEL,
    date: drawing.issue_date ?? null,
    url: drawing.file_url ?? null,
    issued_by: drawing.issued_by ?? null,
    status: 'superseded',
    was_status: drawing.status ?? null,
    superseded_at: nowIso,
    superseded_by_revision: label,
    document_id: drawing.document_id ?? null,
  }
  return {
    ok: true,
    patch: {
      current_revision: label,
      issue_date: isIsoDate(input.issue_date) ? input.issue_date : todayIso,
      issued_by: cutText(typedText(input.issued_by), LONGEST_NAME) || drawing.issued_by || null,
      status,
      file_url: input.file?.path || null,
      document_id: input.file?.document_id || null,
      previous_revisions: isBlank ? previous : [...previous, outgoing],
      updated_at: nowIso,
    },
  }
}

/** Sets a drawing's status. A superseded drawing can also come back into use. */
export function planDrawingStatus(
  drawing: Pick<Drawing, 'id'>,
  input: { status?: unknown; superseded_by_id?: unknown },
  { nowIso }: { nowIso: string },
): DrawingPatch | Refusal {
  const status = typedText(input.status)
  if (!isOneOf(DRAWING_STATUSES, status)) return refuse(400, 'Unknown drawing status.')
  const by = status === 'superseded' && typeof input.superseded_by_id === 'string' ? input.superseded_by_id : ''
  if (by && by === drawing.id) return refuse(400, 'A drawing cannot supersede itself.')
  return { ok: true, patch: { status, superseded_by_id: by || null, updated_at: nowIso } }
}

// History ------------------------------------------------------------------------------------------------------------

export type DrawingHistoryEntry = Partial<DrawingRevision> & Pick<DrawingRevision, 'revision'> & { current: boolean }

/** The current revision, then those before it, the newest first. */
export const drawingRevisionHistory = (drawing: Partial<Drawing>): DrawingHistoryEntry[] => [
  {
    revision: drawing.current_revision || NO_LABEL,
    date: drawing.issue_date ?? null,
    url: drawing.file_url ?? null,
    issued_by: drawing.issued_by ?? null,
    was_status: drawing.status ?? null,
    document_id: drawing.document_id ?? null,
    current: true,
  },
  ...previousRevisions(drawing)
    .reverse()
    .map((entry) => ({ ...entry, current: false })),
]

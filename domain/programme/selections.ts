import { isRecord } from '@/domain/shared/schema'
import type { Row } from '@/domain/shared/tables'
import { cutText, oneLine, textOf } from '@/domain/shared/texts'
import { newId } from '@/domain/shared/tokens'

/*
 * A choice that the client of a job has to make before a programme task can go ahead, such as the tiles. The firm
 * offers a short list, the client picks in their portal, and the firm confirms the pick or asks for another.
 */

export const SELECTION_KIND = 'selection'
export const SELECTION_OPTION_MAX = 12
export const SELECTION_OPTION_LABEL_MAX = 120
export const SELECTION_NOTE_MAX = 1000

/** A superseded pick no longer counts. */
export const PICK_STATUSES = ['pending', 'confirmed', 'returned', 'superseded'] as const

export interface SelectionOption {
  id: string
  label: string
}

/** Reads the options from the database, where an entry may be anything. */
export function readSelectionOptions(stored: unknown): SelectionOption[] {
  if (!Array.isArray(stored)) return []
  return stored.flatMap((entry) => {
    if (!isRecord(entry)) return []
    const [id, label] = [textOf(entry.id), textOf(entry.label)]
    return id && label ? [{ id, label }] : []
  })
}

function labelOf(entry: unknown): string {
  const label = isRecord(entry) ? entry.label : typeof entry === 'string' ? entry : null
  return cutText(oneLine(label), SELECTION_OPTION_LABEL_MAX).trim()
}

const SHORT_ID_LENGTH = 8

function unusedId(used: ReadonlySet<string>): string {
  const id = newId().slice(0, SHORT_ID_LENGTH)
  return used.has(id) ? unusedId(used) : id
}

/**
 * The list as a person typed it, one option a line, or as a form sends it. An option whose label was there before keeps
 * its id, so that a client's pick still points at it.
 */
export function normaliseSelectionOptions(
  wanted: unknown,
  current: readonly SelectionOption[] = [],
): SelectionOption[] {
  const entries: unknown[] = typeof wanted === 'string' ? wanted.split(/\r?\n/) : Array.isArray(wanted) ? wanted : []
  const options: SelectionOption[] = []
  const labels = new Set<string>()
  const ids = new Set<string>()
  for (const entry of entries) {
    if (options.length === SELECTION_OPTION_MAX) break
    const label = labelOf(entry)
    const key = label.toLowerCase()
    if (!label || labels.has(key)) continue
    const known = current.find((option) => option.label.trim().toLowerCase() === key)
    const id = known && !ids.has(known.id) ? known.id : unusedId(ids)
    options.push({ id, label })
    labels.add(key)
    ids.add(id)
  }
  return options
}

export type ClientSelectionState = 'to_choose' | 'chosen' | 'choose_again' | 'confirmed' | 'settled'

/** What the client sees in their portal; null when it isn't there for them. */
export function clientSelectionState(
  selection: Pick<Row<'programme_task_constraints'>, 'status' | 'client_asked_at'>,
  latestPick?: { status: string } | null,
): ClientSelectionState | null {
  if (!selection.client_asked_at) return null
  if (selection.status === 'open') {
    if (latestPick?.status === 'pending') return 'chosen'
    return latestPick?.status === 'returned' ? 'choose_again' : 'to_choose'
  }
  if (selection.status !== 'cleared') return null
  return latestPick?.status === 'confirmed' ? 'confirmed' : 'settled'
}

/** The latest pick that still counts. */
export function latestSelectionPick<Picked extends { status: string; created_at?: string | null }>(
  picks: readonly Picked[],
): Picked | null {
  let latest: Picked | null = null
  for (const pick of picks) {
    if (pick.status === 'superseded') continue
    if (!latest || (pick.created_at ?? '') > (latest.created_at ?? '')) latest = pick
  }
  return latest
}

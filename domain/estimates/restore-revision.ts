import { estimateLockFor, openEstimateUnlock } from '@/domain/estimates/estimate-lock'
import { type EstimateLine, SNAPSHOT_LINE_COLUMNS, sectionOfLine } from '@/domain/estimates/estimate-records'
import { revisionTag, takeEstimateRevision } from '@/domain/estimates/estimate-revisions'
import { ensureEstimateSection } from '@/domain/estimates/estimate-sections'
import { newLineageId } from '@/domain/estimates/line-lineage'
import {
  type EstimateScope,
  loadEstimateProject,
  normaliseRevisionSnapshot,
  pick,
  type RevisionSnapshot,
  type SnapshotSection,
} from '@/domain/estimates/revision-snapshot'
import { sectionTotalsKey } from '@/domain/estimates/section-names'
import { insertEstimateLinesTolerant } from '@/domain/estimates/tolerant-insert'
import { acceptedQuote } from '@/domain/estimates/won-revision'
import type { Database } from '@/domain/shared/context'
import { isMissingColumnError } from '@/domain/shared/missing-schema'
import { idBatches, inIdBatches, pagedById } from '@/domain/shared/paged-reads'
import { type Refusal, refuse } from '@/domain/shared/refusals'
import { isUnanswered, surely } from '@/domain/shared/sure-writes'
import type { Row } from '@/domain/shared/tables'
import { textOf } from '@/domain/shared/texts'
import { idOfPlace, newId } from '@/domain/shared/tokens'

/**
 * Puts a revision back as the working estimate. The current estimate is kept as a revision first, and the revision's
 * lines are written before the current ones go, so that at no moment the job is without an estimate. When a step fails,
 * what was done up to there is undone. The lines come back awaiting approval.
 */

/** Why the estimate may not be replaced now; null when it may. */
export async function restoreBlockedReason(db: Database, scope: EstimateScope): Promise<Refusal | null> {
  const found = await loadEstimateProject(db, scope)
  if (!found.ok) return found
  const { id, status } = found.project
  const lock = estimateLockFor({ id, status })
  if (lock) return (await openEstimateUnlock(db, id)) ? null : refuse(lock.status, lock.message, lock.code)

  const quote = await acceptedQuote(db, { orgId: scope.orgId ?? '', projectId: id })
  if (!quote) return null
  const name = ['Quote', quote.revision].filter(Boolean).join(' ')
  const error = `${name} on this job has been accepted, so the estimate can't be replaced. Raise a variation instead.`
  return refuse(409, error, 'quote_accepted')
}

/** The same once the restore is under way. What can't be read then stops nothing. */
async function blockedMeanwhile(db: Database, scope: EstimateScope): Promise<Refusal | null> {
  const blocked = await restoreBlockedReason(db, scope)
  return blocked?.status === 409 ? blocked : null
}

/** Lines in no section are left out. Approvals are of the estimate as it stood, so they don't come back. */
export function planRestoreRows(snapshot: Pick<RevisionSnapshot, 'items'>, projectId: string): EstimateLine[] {
  const rows = snapshot.items
    .filter((item) => sectionOfLine(item))
    .map(
      (item, position): EstimateLine => ({
        ...pick(item, SNAPSHOT_LINE_COLUMNS),
        sort_order: item.sort_order ?? position,
        project_id: projectId,
        approval_status: 'pending',
      }),
    )
  const hasLineage = (row: EstimateLine) => typeof row.lineage_id === 'string'
  if (!rows.some(hasLineage)) return rows
  return rows.map((row) => (hasLineage(row) ? row : { ...row, lineage_id: newLineageId() }))
}

export interface RestoredRevision {
  ok: true
  restored_lines: number
  removed_lines: number
  revision: { id: string; revision_number: number; label: string | null }
  backup_revision: { id: string; revision_number: number; label: string }
  /** What could not be brought back, in finished sentences. */
  notes: string[]
}

export async function restoreEstimateRevision(
  db: Database,
  request: EstimateScope & { revisionId: string; userId?: string | null },
): Promise<RestoredRevision | Refusal> {
  const { orgId, projectId, revisionId, userId } = request
  const blocked = await restoreBlockedReason(db, request)
  if (blocked) return blocked
  const { data: revision } = await db
    .from('estimate_revisions')
    .select('id, revision_number, label, snapshot, created_at')
    .eq('id', revisionId)
    .eq('project_id', projectId)
    .maybeSingle()
  if (!revision) return refuse(404, 'Revision not found.', 'not_found')
  const found = await loadEstimateProject(db, request)
  const snapshot = normaliseRevisionSnapshot(revision.snapshot, {
    project: found.ok ? found.project : null,
    created_at: revision.created_at,
  })
  const rows = planRestoreRows(snapshot, projectId)
  if (rows.length === 0) return refuse(400, 'This revision has no lines to restore.', 'empty_revision')

  const backup = await takeEstimateRevision(db, {
    orgId,
    projectId,
    userId,
    source: 'restore_backup',
    label: `Before restoring ${revisionTag(Number(revision.revision_number) || 0)}`,
    meta: { restored_from_revision_id: revision.id },
  })
  if (!backup.ok) {
    const error = `Nothing was changed — the current estimate could not be saved as a revision first (${backup.error}).`
    return refuse(500, error, 'backup_failed')
  }

  const deletedCodes = await deletedCostCodes(db, rows)
  const writable = rows.map((row) => (deletedCodes.has(row.cost_code_id) ? { ...row, cost_code_id: null } : row))
  const replaced = await replaceLines(db, request, writable, revisionTag(backup.revision.revision_number))
  if (!replaced.ok) return replaced
  // The mark-ups belong to the lines: if others stand there by now, theirs hold.
  if (await isReplacedAgain(db, projectId, replaced.ids)) return overtaken()
  const notes = replaced.dropped.length
    ? [`Not on this database, so not restored: ${replaced.dropped.join(', ')}.`]
    : []
  if (deletedCodes.size > 0) notes.push('Cost codes that have been deleted since were not restored.')
  notes.push(...(await restoreSections(db, { orgId, projectId }, snapshot, revision.created_at)))
  const note = await restoreMarkups(db, { orgId, projectId }, snapshot)
  if (note) notes.push(note)
  return {
    ok: true,
    restored_lines: rows.length,
    removed_lines: replaced.removed,
    revision: { id: revision.id, revision_number: revision.revision_number, label: revision.label ?? null },
    backup_revision: {
      id: backup.revision.id,
      revision_number: backup.revision.revision_number,
      label: backup.revision.label,
    },
    notes,
  }
}

/** A line can't be written with the code of a deleted one, and that must not stop the whole restore. */
async function deletedCostCodes(db: Database, rows: readonly EstimateLine[]): Promise<Set<unknown>> {
  const codes = new Set(rows.flatMap((row) => row.cost_code_id ?? []))
  if (codes.size === 0) return codes
  const known = await inIdBatches([...codes], (ids) => db.from('cost_codes').select('id').in('id', ids))
  // Unread, none counts as deleted: if one is, the write says so.
  if (known.error) return new Set()
  for (const { id } of known.data) codes.delete(id)
  return codes
}

const overtaken = (): Refusal =>
  refuse(
    409,
    'Somebody else has replaced the estimate at the same moment, so this revision was not restored. ' +
      'Look at the estimate, and restore it again if you still want to.',
    'replace_failed',
  )

async function isReplacedAgain(db: Database, projectId: string, lineIds: readonly string[]): Promise<boolean> {
  const own = await db.from('estimate_items').select('id').in('id', lineIds.slice(0, REMOVED_AT_ONCE)).limit(1)
  if (own.error || own.data.length > 0) return false
  const others = await db.from('estimate_items').select('id').eq('project_id', projectId).limit(1)
  return !!others.data?.length
}

/**
 * Two restores at once may both find the same lines to replace. The one that takes them away first goes on; the other
 * finds none left and takes its own lines back. Where there is nothing to take away, both write a line with the same id.
 */
async function replaceLines(
  db: Database,
  scope: EstimateScope,
  rows: readonly EstimateLine[],
  backupTag: string,
): Promise<{ ok: true; removed: number; ids: string[]; dropped: string[] } | Refusal> {
  const { projectId } = scope
  // Somebody may have won the job while the backup was made, and again while the lines are written.
  const wonBefore = await blockedMeanwhile(db, scope)
  if (wonBefore) return wonBefore
  const current = await pagedById(() => db.from('estimate_items').select('*').eq('project_id', projectId))
  if (current.error) {
    const error = `Nothing was changed — could not read the current estimate: ${current.error.message}`
    return refuse(500, error, 'read_failed')
  }
  const notUndone = (failure: string, undoing: string) =>
    `The restore could not finish and could not be fully undone (${failure}; ${undoing}). ` +
    `Revision ${backupTag} holds the estimate as it was.`

  // Lines with one position stand in the order of their ids.
  const ids = rows.map(newId).sort()
  if (current.data.length === 0) ids[0] = idOfPlace(projectId, 0)
  const written = await insertEstimateLinesTolerant(
    db,
    rows.map((row, at) => ({ ...row, id: ids[at] })),
  )
  if (written.error !== null) {
    const undoing = await removeLines(db, written.ids)
    if (!undoing && written.error.includes('_pkey')) return overtaken()
    const error = undoing
      ? notUndone(written.error, undoing.message)
      : `Nothing was changed — the revision's lines could not be written: ${written.error}`
    return refuse(500, error, 'write_failed')
  }

  const wonSince = await blockedMeanwhile(db, scope)
  if (wonSince) {
    const undoing = await removeLines(db, written.ids)
    return undoing ? refuse(409, notUndone(wonSince.error, undoing.message), 'replace_failed') : wonSince
  }

  const currentIds = current.data.map((line) => line.id)
  const known = new Set([...currentIds, ...written.ids])
  const failure = await removeLines(db, currentIds, {
    lines: current.data,
    areReplaced: async () => {
      const { data } = await pagedById(() => db.from('estimate_items').select('id').eq('project_id', projectId))
      return !!data?.some((line) => !known.has(line.id))
    },
  })
  if (!failure) return { ok: true, removed: currentIds.length, ids: written.ids, dropped: written.dropped }
  const undoing = (await removeLines(db, written.ids))?.message ?? failure.notPutBack
  if (failure.isOvertaken && !undoing) return overtaken()
  if (undoing) return refuse(409, notUndone(failure.message, undoing), 'replace_failed')
  const error =
    `Nothing was changed — the current lines could not be removed (${failure.message}). ` +
    'A line another record depends on (a joinery unit, a purchase order) blocks it.'
  return refuse(409, error, 'replace_failed')
}

/** So many ids fit into one request. */
const REMOVED_AT_ONCE = 200

interface RemovalFailure {
  message: string
  /** Why lines that went before the failure are still missing. */
  notPutBack: string | undefined
  isOvertaken?: boolean
}

interface CurrentLines {
  lines: readonly Row<'estimate_items'>[]
  /** Whether the estimate has lines by now that are neither these nor the restored ones. */
  areReplaced: () => Promise<boolean>
}

/**
 * All of the lines go or none: when a request fails, the lines that went before it are put back as they were. What went
 * without an answer is put back as it was read. Current lines that are gone already may have been replaced by others.
 */
async function removeLines(
  db: Database,
  lineIds: readonly string[],
  current?: CurrentLines,
): Promise<RemovalFailure | null> {
  const removed: Row<'estimate_items'>[] = []
  for (const ids of lineIds.length > 0 ? idBatches(lineIds, REMOVED_AT_ONCE) : []) {
    let isLost = false
    const { data, error } = await surely(async () => {
      const answer = await db.from('estimate_items').delete().in('id', ids).select('*')
      isLost ||= isUnanswered(answer)
      return answer
    })
    if (data?.length) removed.push(...data)
    else if (isLost) removed.push(...(current?.lines ?? []).filter((line) => ids.includes(line.id)))
    if (error) return { message: error.message, notPutBack: await putBack(db, removed) }
    if (current && data && removed.length === 0 && (await current.areReplaced()))
      return { message: 'they are gone', notPutBack: undefined, isOvertaken: true }
  }
  return null
}

async function putBack(db: Database, lines: readonly Row<'estimate_items'>[]): Promise<string | undefined> {
  let failure: string | undefined
  for (let first = 0; first < lines.length; first += REMOVED_AT_ONCE) {
    const batch = lines.slice(first, first + REMOVED_AT_ONCE)
    const { error } = await surely(() => db.from('estimate_items').upsert(batch, { ignoreDuplicates: true }))
    failure ??= error?.message
  }
  return failure
}

const RESTORED_SECTION_COLUMNS = [
  'margin_pct',
  'labour_margin_pct',
  'contingency_pct',
  'is_excluded',
  'exclusion_reason',
] as const satisfies readonly (keyof SnapshotSection)[]

/** What a section without a row of its own is priced with: nothing but the project's mark-ups. */
const NO_ROW: Pick<SnapshotSection, (typeof RESTORED_SECTION_COLUMNS)[number]> = {
  margin_pct: null,
  labour_margin_pct: null,
  contingency_pct: null,
  is_excluded: false,
  exclusion_reason: null,
}

/**
 * Each section gets back the mark-ups that its lines had, and the row that they find by name; what could not be restored
 * comes back in sentences. Sections that the revision doesn't have stay as they are, but for the newer rows of its lines.
 */
async function restoreSections(
  db: Database,
  scope: EstimateScope,
  snapshot: RevisionSnapshot,
  savedAt: string,
): Promise<string[]> {
  const notes: string[] = []
  for (const section of snapshot.sections) {
    if (!textOf(section.name)) continue
    const note = await restoreSection(db, scope, section)
    if (note) notes.push(note)
  }
  return snapshot.meta.legacy ? notes : [...notes, ...(await clearNewerRows(db, scope, snapshot, savedAt))]
}

/**
 * A section that had no row when the revision was saved, and got one since, would sell at other prices than it was saved
 * with. The row stays and says nothing.
 */
async function clearNewerRows(
  db: Database,
  { projectId }: EstimateScope,
  { sections, items }: RevisionSnapshot,
  savedAt: string,
): Promise<string[]> {
  const withoutRow = new Set(items.map((line) => sectionTotalsKey(sectionOfLine(line))))
  for (const section of sections) withoutRow.delete(sectionTotalsKey(section.name))
  withoutRow.delete('')
  if (withoutRow.size === 0) return []
  const notes: string[] = []
  const rows = await pagedById(() =>
    db.from('estimate_sections').select('id, name, created_at').eq('project_id', projectId),
  )
  for (const { id, name, created_at } of rows.data ?? []) {
    if (!withoutRow.has(sectionTotalsKey(name)) || !(created_at > savedAt)) continue
    const error = await updateSection(db, projectId, id, NO_ROW)
    if (error) notes.push(`Section "${name}" margins not restored: ${error.message}`)
  }
  return notes
}

/** What could not be restored of the section; null when all went well. */
async function restoreSection(
  db: Database,
  { orgId, projectId }: EstimateScope,
  section: SnapshotSection,
): Promise<string | null> {
  const name = textOf(section.name)
  const ensured = await ensureEstimateSection(db, {
    project_id: projectId,
    organisation_id: orgId,
    section_name: name,
    section_number: section.section_number,
    as_written: true,
  })
  if (ensured.id === null) return `Section "${name}": ${ensured.reason}`
  const error = await updateSection(db, projectId, ensured.id, pick(section, RESTORED_SECTION_COLUMNS))
  return error && `Section "${name}" margins not restored: ${error.message}`
}

async function updateSection(
  db: Database,
  projectId: string,
  id: string,
  values: Partial<SnapshotSection>,
): Promise<{ message: string } | null> {
  if (Object.keys(values).length === 0) return null
  const update = (restored: typeof values) =>
    surely(() => db.from('estimate_sections').update(restored).eq('id', id).eq('project_id', projectId))
  const { error } = await update(values)
  if (!isMissingColumnError(error, 'labour_margin_pct')) return error
  const { labour_margin_pct: _, ...others } = values
  return (await update(others)).error
}

async function restoreMarkups(
  db: Database,
  { orgId, projectId }: EstimateScope,
  { meta, project }: RevisionSnapshot,
): Promise<string | null> {
  if (meta.legacy) {
    return 'This revision was saved before revisions recorded the project markup, so the current markup was kept.'
  }
  const update = (markups: Partial<RevisionSnapshot['project']>) =>
    surely(() =>
      db
        .from('projects')
        .update(markups)
        .eq('id', projectId)
        .eq('organisation_id', orgId ?? '')
        .select('id'),
    )
  const { original_margin_pct, labour_margin_pct } = project
  let result = await update({ original_margin_pct, labour_margin_pct })
  if (isMissingColumnError(result.error, 'labour_margin_pct')) result = await update({ original_margin_pct })
  if (result.error) return `Project markup not restored: ${result.error.message}`
  return result.data?.length ? null : 'Project markup not restored: the project row was not updated.'
}

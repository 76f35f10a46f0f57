import { FRAME_TAKEOFF_MARKER, type FrameBomRow } from '@/domain/frame/production/frame-bom'
import { netTakeoffAgainstHeld } from '@/domain/orders/unit-takeoff'
import type { Database } from '@/domain/shared/context'
import { idBatches, pagedById, type ReadRows } from '@/domain/shared/paged-reads'
import { type Refusal, refuse } from '@/domain/shared/refusals'
import type { Row } from '@/domain/shared/tables'
import { asText, cutText } from '@/domain/shared/texts'

/**
 * The materials list of a frame's joinery unit. Each publishing brings a whole new take-off, less what is ordered or has
 * come, and retires the planned rows of the one before. New rows are written first, so that there is always a list.
 */

/** The joinery job that holds the units of all house frames of a project. */
export const HOUSE_FRAME_JOB_NAME = 'House frames'

const MOST_ROWS = 500

type StoredMaterial = Pick<
  Row<'joinery_unit_materials'>,
  'id' | 'status' | 'description' | 'unit' | 'qty' | 'notes' | 'created_at'
>

interface UnitOfFrame {
  orgId: string
  unitId: string
}

const unitMaterials = (db: Database, { orgId, unitId }: UnitOfFrame): Promise<ReadRows<StoredMaterial>> =>
  pagedById(() =>
    db
      .from('joinery_unit_materials')
      .select('id, status, description, unit, qty, notes, created_at')
      .eq('organisation_id', orgId)
      .eq('unit_id', unitId)
      .is('deleted_at', null),
  )

/** Others add rows to the unit too; those are left alone. */
const isTakeoff = ({ notes }: Pick<StoredMaterial, 'notes'>): boolean =>
  asText(notes).toLowerCase().startsWith(FRAME_TAKEOFF_MARKER.toLowerCase())

const isPlannedTakeoff = (row: StoredMaterial): boolean => row.status === 'planned' && isTakeoff(row)

function rowsToBuy(takeoff: readonly FrameBomRow[], stored: readonly StoredMaterial[]) {
  const held = stored
    .filter(({ status }) => status === 'ordered' || status === 'received')
    .map(({ description, unit, qty }) => ({ description, unit, qty }))
  const rows = takeoff.map(({ description, qty, unit, notes }) => ({
    ...{ description: cutText(description, 500), qty, unit, notes },
  }))
  return netTakeoffAgainstHeld(rows, held).rows.map((row) => ({ ...row, notes: cutText(row.notes, 1000) }))
}

/** Two publishings at once each see both lists, and must agree which one stays: the newest. */
function overtakenRows(rows: readonly StoredMaterial[]): StoredMaterial[] {
  const times = rows.map(({ created_at }) => created_at).sort()
  const newest = times.at(-1) ?? ''
  return rows.filter(({ created_at }) => created_at < newest)
}

async function retire(
  db: Database,
  orgId: string,
  ids: readonly string[],
): Promise<{ retired: string[]; error?: string }> {
  const retired: string[] = []
  for (const batch of ids.length > 0 ? idBatches(ids) : []) {
    const { data, error } = await db
      .from('joinery_unit_materials')
      .update({ deleted_at: new Date().toISOString() })
      .eq('organisation_id', orgId)
      .eq('status', 'planned')
      .is('deleted_at', null)
      .in('id', batch)
      .select('id')
    if (error) return { retired, error: error.message }
    retired.push(...data.map(({ id }) => id))
  }
  return { retired }
}

export interface PublishedMaterials {
  inserted: number
  /** Rows of earlier take-offs that were still planned. */
  replaced: number
  /** Rows of earlier take-offs that have moved on from planned. */
  keptOrdered: number
}

export async function publishMaterials(
  db: Database,
  unit: UnitOfFrame,
  takeoff: readonly FrameBomRow[],
  warnings: string[],
): Promise<PublishedMaterials | Refusal> {
  const before = await unitMaterials(db, unit)
  if (before.error) return refuse(500, `materials list: ${before.error.message}`)
  const keptOrdered = before.data.filter((row) => row.status !== 'planned' && isTakeoff(row)).length

  const needed = rowsToBuy(takeoff, before.data)
  const own = new Set<string>()
  let overtaken = before.data.filter(isPlannedTakeoff)
  const notRetired = (message: string) =>
    warnings.push(`new materials written but the previous take-off could not be retired: ${message}`)

  if (needed.length > 0) {
    const { data, error } = await db
      .from('joinery_unit_materials')
      .insert(
        needed
          .slice(0, MOST_ROWS)
          .map((row) => ({ unit_id: unit.unitId, organisation_id: unit.orgId, ...row, status: 'planned' })),
      )
      .select('id')
    if (error) return refuse(500, `materials list: ${error.message}`)
    for (const { id } of data) own.add(id)
    if (needed.length > MOST_ROWS) {
      warnings.push(`only the first ${MOST_ROWS} of ${needed.length} materials rows were written`)
    }
    const after = await unitMaterials(db, unit)
    if (after.error) {
      notRetired(after.error.message)
      return { inserted: own.size, replaced: 0, keptOrdered }
    }
    overtaken = overtakenRows(after.data.filter(isPlannedTakeoff))
  }

  const { retired, error } = await retire(
    db,
    unit.orgId,
    overtaken.map(({ id }) => id),
  )
  if (error !== undefined) notRetired(error)
  return { inserted: own.size, replaced: retired.filter((id) => !own.has(id)).length, keptOrdered }
}

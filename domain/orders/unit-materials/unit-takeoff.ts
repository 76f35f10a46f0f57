import { groupBy } from '@/domain/shared/lists'
import { numberOrNull, numberOrZero, sum } from '@/domain/shared/numbers'
import { cents, roundTo } from '@/domain/shared/rounding'
import type { Row } from '@/domain/shared/tables'
import { asText, textOf } from '@/domain/shared/texts'

/*
 * How much material is still to be bought for joinery units: a new take-off less what is ordered or in hand, and the
 * sheets of all units together, which need fewer when their parts are nested over the whole job.
 */

type Material = Row<'joinery_unit_materials'>

export type TakeoffRow = Partial<Pick<Material, 'material_key' | 'description' | 'unit' | 'notes'>> & {
  qty?: number | string | null
  unit_cost?: number | string | null
  total_cost?: number | string | null
}

/** The same material, by its key or else by its words. */
const takeoffKey = ({ material_key, description, unit }: TakeoffRow): string =>
  material_key ? `k:${material_key}` : `d:${textOf(description).toLowerCase()}|${textOf(unit).toLowerCase()}`

export interface NettedRow {
  description: string
  held: number
  dropped: boolean
}

/** The take-off without what is held already. Several rows of one material share what is held, the first ones first. */
export function netTakeoffAgainstHeld<TakeOff extends TakeoffRow>(
  rows: readonly TakeOff[],
  held: readonly TakeoffRow[],
): { rows: TakeOff[]; netted: NettedRow[] } {
  const left = new Map<string, number>()
  for (const row of held) {
    const key = takeoffKey(row)
    left.set(key, roundTo((left.get(key) ?? 0) + numberOrZero(row.qty), 3))
  }
  const netted: NettedRow[] = []
  const remaining = rows.flatMap((row) => {
    const key = takeoffKey(row)
    const available = left.get(key) ?? 0
    if (available <= 0) return [row]
    const wanted = numberOrZero(row.qty ?? 1)
    const used = roundTo(Math.min(available, wanted), 3)
    left.set(key, roundTo(available - used, 3))
    const qty = roundTo(wanted - used, 3)
    netted.push({ description: asText(row.description), held: used, dropped: qty <= 0 })
    if (qty <= 0) return []
    const unitCost = numberOrNull(row.unit_cost)
    return [
      {
        ...row,
        qty,
        ...(unitCost !== null && { total_cost: cents(qty * unitCost) }),
        notes: [row.notes, `less ${used} already ordered or in hand`].filter(Boolean).join(' · '),
      },
    ]
  })
  return { rows: remaining, netted }
}

/** How many sheets of a material the whole job needs. */
export interface NestResult {
  key: string
  sheets: number
}

export interface QuantityChange {
  id: string
  unit_id: string
  from: number
  to: number
  /** True when nothing is left of the row. */
  cancel: boolean
}

type SheetRow = Pick<Material, 'id' | 'unit_id' | 'status'> &
  Partial<Pick<Material, 'material_key' | 'work_order_id' | 'source'>> & { qty?: number | string | null }

const isFree = ({ status, work_order_id, source }: SheetRow): boolean =>
  status === 'planned' && !work_order_id && source !== 'stock'

/** Lowers what is planned to the job's count, never raises it. */
export function jobNestBomChanges(nests: readonly NestResult[], rows: readonly SheetRow[]): QuantityChange[] {
  const rowsByKey = groupBy(
    rows.filter(({ status }) => status !== 'cancelled'),
    ({ material_key }) => material_key,
  )
  return nests.flatMap(({ key, sheets }) => {
    const ofKey = rowsByKey.get(key) ?? []
    const free = ofKey.filter(isFree)
    const quantities = free.map(({ qty }) => numberOrZero(qty))
    const taken = sum(ofKey.filter((row) => !isFree(row)).map(({ qty }) => numberOrZero(qty)))
    const target = Math.max(0, roundTo(sheets - taken, 3))
    if (sum(quantities) <= target) return []
    const shares = shareWhole(target, quantities)
    return free.flatMap(({ id, unit_id }, at) => {
      const [from = 0, to = 0] = [quantities[at], shares[at]]
      return from === to ? [] : [{ id, unit_id, from, to, cancel: to === 0 }]
    })
  })
}

/** Shares whole things by weight: what is still missing goes one each to the largest remainders, the earlier first. */
function shareWhole(total: number, weights: readonly number[]): number[] {
  const whole = sum(weights)
  const exact = weights.map((weight) => roundTo((total * weight) / whole, 9))
  const shares = exact.map(Math.floor)
  const byRemainder = exact
    .map((share, at) => ({ at, remainder: roundTo(share % 1, 9) }))
    .sort((one, other) => other.remainder - one.remainder)
  const missing = Math.ceil(roundTo(total - sum(shares), 3))
  for (const { at } of byRemainder.slice(0, missing)) shares[at] = (shares[at] ?? 0) + 1
  return shares
}

import type { DayworkDocket } from '@/domain/orders/daywork/daywork-board'
import { isAbandoned } from '@/domain/orders/order-write-steps'
import { type WorkOrderContext, WorkOrderError } from '@/domain/orders/work-order-record'
import { distinctIds } from '@/domain/shared/lists'
import { pagedByIdIn, type ReadRows } from '@/domain/shared/paged-reads'

/**
 * A docket is written first, then takes its shifts, and then goes on the order. When the service dies on the way, the
 * hours are on a docket that nobody pays. Such a docket is known by its age and by the links that it lacks.
 */

export type DocketLinks = Pick<DayworkDocket, 'delivery_id' | 'variation_id'>

/** What the order holds of each docket that was left on the way: null when the docket never came onto it. */
export async function leftDockets(
  context: WorkOrderContext,
  dockets: readonly DayworkDocket[],
): Promise<ReadonlyMap<string, DocketLinks | null>> {
  const left = dockets.filter(
    ({ delivery_id, variation_id, created_at }) => !delivery_id && !variation_id && isAbandoned(context, created_at),
  )
  if (left.length === 0) return new Map()
  const { db } = context
  const orderIds = distinctIds(left.map((docket) => docket.work_order_id))
  const [deliveries, variations] = await Promise.all([
    pagedByIdIn(orderIds, (ids) =>
      db.from('work_order_deliveries').select('id, notes').in('work_order_id', ids).like('notes', '%daywork docket%'),
    ).then(found),
    pagedByIdIn(orderIds, (ids) =>
      db
        .from('work_order_variations')
        .select('id, description')
        .in('work_order_id', ids)
        .eq('reason', 'daywork')
        .in('status', ['proposed', 'approved']),
    ).then(found),
  ])
  return new Map(
    left.map(({ id }) => {
      const delivery = deliveries.find(({ notes }) => notes?.includes(id))
      const variation = variations.find(({ description }) => description?.includes(id))
      const isOnOrder = delivery ?? variation
      return [id, isOnOrder ? { delivery_id: delivery?.id ?? null, variation_id: variation?.id ?? null } : null]
    }),
  )
}

function found<T>({ data, error }: ReadRows<T>): T[] {
  if (error) throw new WorkOrderError('db', `reading dockets: ${error.message}`)
  return data
}

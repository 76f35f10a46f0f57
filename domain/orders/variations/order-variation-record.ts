import { totalOf } from '@/domain/finance/totals'
import { type WorkOrderContext, WorkOrderError } from '@/domain/orders/order/work-order-record'
import type { Database } from '@/domain/shared/context'
import { isMissingTableError } from '@/domain/shared/missing-schema'
import { numberOrZero } from '@/domain/shared/numbers'
import { pagedById } from '@/domain/shared/paged-reads'
import type { Row } from '@/domain/shared/tables'

/*
 * A work-order variation is a numbered change to one issued order ("VO-3 Extra bracing"), so that the firm and the
 * company that it ordered from hold the same paper. A change to the contract with the client is another thing.
 */

export const WORK_ORDER_VARIATION_STATUSES = ['proposed', 'approved', 'rejected', 'withdrawn'] as const

export const WORK_ORDER_VARIATION_REASONS = [
  'scope_change',
  'client_variation',
  'site_condition',
  'quantity_adjustment',
  'rate_adjustment',
  'error_correction',
  'daywork',
  'other',
] as const
export type WorkOrderVariationReason = (typeof WORK_ORDER_VARIATION_REASONS)[number]

export const WORK_ORDER_VARIATION_REASON_LABELS: Record<WorkOrderVariationReason, string> = {
  scope_change: 'Scope change',
  client_variation: 'Client variation',
  site_condition: 'Site condition',
  quantity_adjustment: 'Quantity adjustment',
  rate_adjustment: 'Rate adjustment',
  error_correction: 'Error correction',
  daywork: 'Daywork',
  other: 'Other',
}

/** What a subcontractor can give as the reason of their own request. */
export const SUBCONTRACTOR_VARIATION_REASONS = [
  'scope_change',
  'site_condition',
  'quantity_adjustment',
  'other',
] as const satisfies WorkOrderVariationReason[]

/** The ways in which a company can ask for one. */
export const WORK_ORDER_VARIATION_REQUEST_DOORS = ['portal'] as const

/** The amount is in dollars ex GST; a credit is negative. */
export type WorkOrderVariation = Row<'work_order_variations'> & { amount: number }

export const withAmount = (row: Row<'work_order_variations'>): WorkOrderVariation => ({
  ...row,
  amount: numberOrZero(row.amount),
})

export const variationLabel = ({
  variation_number,
  title,
}: Pick<WorkOrderVariation, 'variation_number' | 'title'>): string => `VO-${variation_number} ${title}`

export const variationsTableMissing = (): WorkOrderError =>
  new WorkOrderError('db', 'work_order_variations does not exist yet — apply migration 20261111_commercial')

export async function loadWorkOrderVariation(
  { db, orgId }: Pick<WorkOrderContext, 'db' | 'orgId'>,
  id: string,
): Promise<WorkOrderVariation> {
  const { data, error } = await db
    .from('work_order_variations')
    .select('*')
    .eq('id', id)
    .eq('organisation_id', orgId)
    .maybeSingle()
  if (isMissingTableError(error)) throw variationsTableMissing()
  if (error) throw new WorkOrderError('db', `variation read failed: ${error.message}`)
  if (!data) throw new WorkOrderError('not_found', 'Work-order variation not found in your organisation')
  return withAmount(data)
}

/** The variations of an order by their number. The order itself was found within the organisation before. */
export async function listWorkOrderVariations(db: Database, workOrderId: string): Promise<WorkOrderVariation[]> {
  const { data, error } = await pagedById(() =>
    db.from('work_order_variations').select('*').eq('work_order_id', workOrderId).order('variation_number'),
  )
  if (isMissingTableError(error)) return []
  if (error) throw new WorkOrderError('db', `variations unreadable: ${error.message}`)
  return data.map(withAmount)
}

/** What the variations of an order come to: those agreed, and those that wait for a decision. */
export function variationTotals(variations: readonly Pick<WorkOrderVariation, 'status' | 'amount'>[]): {
  approved: number
  pending: number
  pending_count: number
} {
  const pending = variations.filter(({ status }) => status === 'proposed')
  return {
    approved: totalOf(
      variations.filter(({ status }) => status === 'approved'),
      ({ amount }) => amount,
    ),
    pending: totalOf(pending, ({ amount }) => amount),
    pending_count: pending.length,
  }
}

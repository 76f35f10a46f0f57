import type { CostBreakdown } from '@/domain/costing/cost-types'
import { codeCostType, type EstimateCostLine } from '@/domain/costing/estimate-split'
import type { ProvisionalLabour } from '@/domain/costing/provisional-labour'
import { loadProvisionalLabour } from '@/domain/costing/provisional-labour-loader'
import { loadVariationLedger, variationByTypeByLine } from '@/domain/costing/variation-ledger'
import type { Database } from '@/domain/shared/context'
import { type ByKey, distinctIds, valueAt } from '@/domain/shared/lists'
import { idBatches, type PagedQuery, pagedById, pagedByIdIn, shapeCarries, sortedBy } from '@/domain/shared/paged-reads'
import { failureText } from '@/domain/shared/refusals'
import type { Row } from '@/domain/shared/tables'

/*
 * All that the forecasts of a job's budget lines need besides their own orders and bills, read once for the whole job:
 * estimate lines and sections, signed subcontractors, unapproved labour and approved variations. A read that fails
 * leaves its part empty and says so in `notes`, so that the rest can still be shown.
 */

export interface ProjectCostContext {
  projectId: string
  items: EstimateCostLine[]
  sections: Pick<Row<'estimate_sections'>, 'id' | 'section_number' | 'name' | 'is_excluded'>[]
  /** The engagements begin with the oldest: a company's first one carries all that it was awarded. */
  engagements: Pick<
    Row<'subcontractor_engagements'>,
    'id' | 'company_id' | 'trade' | 'contract_amount' | 'contract_signed'
  >[]
  /** Null when it could not be read. */
  provisionalLabour: ProvisionalLabour | null
  /** Dollars of approved variations, by budget line id and cost type. */
  variationByLine: Map<string, Partial<CostBreakdown>>
  /** Sentences for the person, which are there only when a read failed. */
  notes?: string[]
}

const LINE_COLUMNS =
  'id, description, section, qty, rate, total, total_direct_cost, mat_amount, labour_amount, supply_by, cost_type, is_excluded, cost_code_id'
const CODE_TYPE = 'cost_codes(cost_type)'

/** Lists of columns from the richest to the plainest, for databases that lack the newer ones. */
const LINE_SHAPES = [
  `${LINE_COLUMNS}, line_kind, approval_status, ${CODE_TYPE}`,
  `${LINE_COLUMNS}, line_kind, approval_status`,
  `${LINE_COLUMNS}, approval_status, ${CODE_TYPE}`,
  `${LINE_COLUMNS}, approval_status`,
  `${LINE_COLUMNS}, ${CODE_TYPE}`,
  LINE_COLUMNS,
]

/** Copies of the lines with the type of their cost code. `types` is by cost code id. */
export const attachCodeCostType = <Line extends EstimateCostLine>(
  lines: readonly Line[],
  types: ByKey<string | null>,
): (Line & { code_cost_type: string | null })[] =>
  lines.map((line) => ({
    ...line,
    code_cost_type:
      codeCostType(line) ?? (line.cost_code_id ? (valueAt(types, String(line.cost_code_id)) ?? null) : null),
  }))

async function withCodeTypes(db: Database, lines: EstimateCostLine[]): Promise<EstimateCostLine[]> {
  const codeIds = distinctIds(lines.map((line) => line.cost_code_id))
  if (codeIds.length === 0) return lines
  const { data, error } = await pagedByIdIn(codeIds, (ids) =>
    db.from('cost_codes').select('id, cost_type').in('id', ids),
  )
  return error ? lines : attachCodeCostType(lines, new Map(data.map((code) => [String(code.id), code.cost_type])))
}

/** A job's estimate lines; none when they can't be read. */
export async function loadEstimateItems(db: Database, projectId: string): Promise<EstimateCostLine[]> {
  for (const columns of LINE_SHAPES) {
    const query = () => db.from('estimate_items').select(columns).eq('project_id', projectId)
    const { data, error } = await pagedById(query as unknown as () => PagedQuery<EstimateCostLine>)
    if (!error) return shapeCarries(columns, CODE_TYPE) ? data : withCodeTypes(db, data)
  }
  return []
}

const failureNote = (what: string, failure: unknown, leavesOut: string): string =>
  `${what} could not be read (${failureText(failure)}): ${leavesOut}.`

export async function loadProjectCostContext(db: Database, projectId: string): Promise<ProjectCostContext> {
  const notes: string[] = []
  const orNote = <T>(read: Promise<T>, instead: T, what: string, leavesOut: string): Promise<T> =>
    read.catch((failure: unknown) => {
      notes.push(failureNote(what, failure, leavesOut))
      return instead
    })
  const [items, sections, engagements, provisionalLabour, ledger] = await Promise.all([
    loadEstimateItems(db, projectId),
    pagedById(() =>
      db.from('estimate_sections').select('id, section_number, name, is_excluded').eq('project_id', projectId),
    ),
    pagedById(() => {
      const engagements = db
        .from('subcontractor_engagements')
        .select('id, company_id, trade, contract_amount, contract_signed')
        .eq('project_id', projectId)
      return sortedBy(engagements, 'created_at')
    }),
    orNote(
      loadProvisionalLabour(db, [projectId]).then((labour) => labour.get(projectId) ?? null),
      null,
      'Unapproved timesheets',
      'hours not yet approved are not in the forecast',
    ),
    orNote(
      loadVariationLedger(db, projectId),
      [],
      'The variation ledger',
      "approved variations' money is not on the lines' split",
    ),
  ])
  if (sections.error) {
    const leavesOut = 'the split by resource is the whole-line split'
    notes.push(failureNote('Estimate sections', sections.error.message, leavesOut))
  }
  if (engagements.error) {
    const leavesOut = "a signed sub with no order is not in any line's floor"
    notes.push(failureNote('Subcontractor engagements', engagements.error.message, leavesOut))
  }
  return {
    projectId,
    items,
    sections: sections.error ? [] : sections.data,
    engagements: engagements.error ? [] : engagements.data,
    provisionalLabour,
    variationByLine: variationByTypeByLine(ledger),
    ...(notes.length > 0 && { notes }),
  }
}

/**
 * The estimate lines that orders name, by order id; orders that name none are left out. Set them on the orders as
 * `estimate_item_ids` before their exposure or coverage is worked out. Empty when they can't be read.
 */
export async function loadOrderItemIds(db: Database, orderIds: readonly string[]): Promise<Map<string, string[]>> {
  const named = new Map<string, string[]>()
  if (orderIds.length === 0) return named
  try {
    for (const ids of idBatches(orderIds)) {
      const { data, error } = await db.from('work_orders').select('id, estimate_item_ids').in('id', ids)
      if (error) return new Map()
      for (const { id, estimate_item_ids } of data) {
        if (estimate_item_ids?.length) named.set(String(id), estimate_item_ids.map(String))
      }
    }
  } catch {
    // An order whose lines aren't known counts by its own type, so what was read so far is of use.
  }
  return named
}

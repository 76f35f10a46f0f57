import { isId, number, oneOf, optional, text } from '@/backend/web/bodies'
import { findJob } from '@/backend/web/job-records'
import { demand } from '@/backend/web/permissions'
import { forFirm, type Route } from '@/backend/web/route'
import { resolveMargins, sellFromSplit } from '@/domain/estimates/margins'
import {
  VARIATION_MOVES,
  VARIATION_REASONS,
  VARIATION_STATUS_LABEL,
  VARIATION_STATUSES,
} from '@/domain/projects/variation-statuses'
import { pageAll } from '@/domain/shared/paged-reads'
import { refuse } from '@/domain/shared/refusals'
import { cents, roundTo } from '@/domain/shared/rounding'
import type { Row } from '@/domain/shared/tables'
import { taskLocalNow } from '@/domain/tasks'

/** The changes to a job's contract. */

const NO_VARIATION = refuse(404, 'This variation is not here any more.')

const list = forFirm('GET /api/projects/:id/variations', async (call) => {
  demand(call, 'variations.view')
  const { context, params } = call
  const missing = await findJob(call, params.id)
  if (missing) return missing
  const { data, error } = await pageAll((first, last) =>
    context.db
      .from('variations')
      .select('*')
      .eq('project_id', params.id)
      .order('created_at', { ascending: false })
      .order('id')
      .range(first, last),
  )
  return error ? refuse(500, error.message) : data
})

const raise = forFirm('POST /api/projects/:id/variations', async (call) => {
  demand(call, 'variations.edit')
  const { backend, context, params, json } = call
  const asked = await json({
    title: text,
    status: oneOf('draft'),
    description: optional(text),
    reason: optional(oneOf(...VARIATION_REASONS)),
    labour_cost: optional(number),
    materials_cost: optional(number),
    subcontractor_cost: optional(number),
  })
  const { labour_cost: labour, materials_cost: materials, subcontractor_cost: subcontractor } = asked
  if (!asked.title.trim()) return refuse(400, 'Say what changed first.')
  if ([labour, materials, subcontractor].some((cost) => cost && cost < 0)) {
    return refuse(400, "A rough cost can't be below $0.")
  }
  const missing = await findJob(call, params.id)
  if (missing) return missing
  const { data: project, error } = await context.db
    .from('projects')
    .select('original_margin_pct, labour_margin_pct')
    .eq('id', params.id)
    .single()
  if (error) return refuse(500, error.message)

  const cost = { labour: labour ?? 0, material: (materials ?? 0) + (subcontractor ?? 0) }
  const margins = resolveMargins(null, { ...project, margin_pct: project.original_margin_pct })
  const price = sellFromSplit(cost, margins)
  const total = cost.labour + cost.material
  const { rows } = await backend.asService((sql) =>
    // The series of the job counts on from the numbers it has, so that two people never get the same.
    sql.query<Row<'variations'>>(
      `insert into variations (organisation_id, project_id, variation_number, title, status, description, reason,
         labour_cost, materials_cost, subcontractor_cost, margin_pct, total_cost, raised_date, created_at)
       select organisation_id, id, 'V' || lpad(private.next_in_series(id, 'variation', (
           select max(substring(variation_number from '(\\d{1,9})$')::bigint) from variations where project_id = projects.id
         ))::text, 3, '0'), $3, 'draft', $4, $5, $6, $7, $8, $9, $10, $11, $12
       from projects where organisation_id = $1 and id = $2
       returning *`,
      [
        context.orgId,
        params.id,
        asked.title.trim(),
        asked.description?.trim() || null,
        asked.reason ?? null,
        labour ?? null,
        materials ?? null,
        subcontractor ?? null,
        total > 0 ? roundTo((price / total - 1) * 100, 8) : margins.material,
        cents(price),
        taskLocalNow(context.now(), context.timeZone).today,
        context.now().toISOString(),
      ],
    ),
  )
  return rows[0]
})

const move = forFirm('PATCH /api/projects/:id/variations/:variation', async (call) => {
  demand(call, 'variations.edit')
  const { context, params, json } = call
  const { status } = await json({ status: oneOf(...VARIATION_STATUSES) })
  if (status === 'approved') demand(call, 'variations.approve')
  if (!isId(params.id) || !isId(params.variation)) return NO_VARIATION
  const found = () => context.db.from('variations').select('*').eq('project_id', params.id).eq('id', params.variation)
  const { data: before, error } = await found().maybeSingle()
  if (error) return refuse(500, error.message)
  if (!before) return NO_VARIATION
  // The phone may show what it was before somebody else moved it.
  const stands = refuse(
    409,
    `${before.variation_number ?? 'This variation'} is ${(VARIATION_STATUS_LABEL[before.status] ?? before.status).toLowerCase()} now, so this can't be done. Pull to refresh.`,
    'moved_on',
  )
  if (!VARIATION_MOVES[before.status]?.includes(status)) return stands
  if (status === 'absorbed') return refuse(400, 'Say on the web why we wear it.')
  const changed = await context.db
    .from('variations')
    .update({
      status,
      client_approval_date: status === 'approved' ? taskLocalNow(context.now(), context.timeZone).today : null,
    })
    .eq('id', before.id)
    .eq('status', before.status)
    .select('*')
    .maybeSingle()
  if (changed.error) return refuse(500, changed.error.message)
  return changed.data ?? refuse(409, 'Somebody else has just changed it. Pull to refresh.', 'moved_on')
})

export const routes: Route[] = [list, raise, move]

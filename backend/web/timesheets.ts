import { maybe } from '@/backend/web/bodies'
import { checked } from '@/backend/web/firm-data'
import { demand } from '@/backend/web/permissions'
import { forFirm, type Route } from '@/backend/web/route'
import { routes as site } from '@/backend/web/site-home'
import { SHIFT_ERRORS } from '@/domain/projects/site-shifts'
import { refuse } from '@/domain/shared/refusals'
import { number, text } from '@/domain/shared/schema'
import { isId } from '@/domain/shared/tokens'

const refuseShift = (code: keyof typeof SHIFT_ERRORS) => refuse(409, SHIFT_ERRORS[code], code)
const NO_SHIFT = refuse(404, 'This shift is not here any more.')
const SIGNED_OUT = refuse(409, 'They have signed out already. Pull to refresh.', 'already_signed_out')

/** Of somebody's shift: when it began or ended, and the break in it. */
const changeShift = forFirm('PATCH /api/timesheets/:id', async (call) => {
  demand(call, 'timesheets.edit')
  const { context, params, json } = call
  const asked = await json({
    start_time: maybe(text()),
    end_time: maybe(text()),
    unpaid_break_minutes: maybe(number()),
  })
  const times = [asked.start_time, asked.end_time].filter((time) => typeof time === 'string')
  if (times.some((time) => Number.isNaN(Date.parse(time)))) return refuse(400, 'That is no time.')
  if (!isId(params.id)) return NO_SHIFT
  const shift = checked(
    await context.db
      .from('shifts')
      .select('id, start_time, end_time, auto_closed, cost_entry_id')
      .eq('organisation_id', context.orgId)
      .eq('id', params.id)
      .maybeSingle(),
  )
  if (!shift) return NO_SHIFT
  if (shift.cost_entry_id) return refuseShift('posted_to_job_cost')
  // Whoever still sees them on site would pay them until now.
  const isEnded = shift.end_time !== null && !shift.auto_closed
  if (isEnded && Date.parse(asked.end_time ?? '') > Date.parse(shift.end_time ?? '')) return SIGNED_OUT
  const start = asked.start_time ?? shift.start_time
  const end = asked.end_time === undefined ? shift.end_time : asked.end_time
  if (end && Date.parse(end) < Date.parse(start)) return refuseShift('end_before_start')
  const changed = checked(
    await context.db
      .from('shifts')
      .update({
        start_time: start,
        end_time: end,
        ...(asked.unpaid_break_minutes !== undefined && { unpaid_break_minutes: asked.unpaid_break_minutes }),
      })
      .eq('id', shift.id)
      // Its cost may be posted at this moment.
      .is('cost_entry_id', null)
      .select('id, start_time, end_time, unpaid_break_minutes')
      .maybeSingle(),
  )
  return changed ?? refuseShift('posted_to_job_cost')
})

export const routes: Route[] = [changeShift, ...site]

import { isOneOf } from '@/domain/shared/lists'
import type { Row } from '@/domain/shared/tables'

/*
 * At a site's gate people sign in and out from its QR code. A gate rule says which form the gate asks of whom, and
 * when. A job with rules of its own follows them alone; every other job follows the firm's.
 */

export const GATE_AUDIENCES = ['crew', 'subbie', 'visitor'] as const
export type GateAudience = (typeof GATE_AUDIENCES)[number]

export const GATE_AUDIENCE_LABELS: Readonly<Record<GateAudience, string>> = {
  crew: 'Crew',
  subbie: 'Subcontractors',
  visitor: 'Visitors',
}

export const GATE_TIMINGS = ['sign_in', 'sign_out', 'daily_first', 'once_per_project', 'on_site'] as const
export type GateTiming = (typeof GATE_TIMINGS)[number]

/** The labels in the order in which a person is shown them. */
export const GATE_TIMING_LABELS: Readonly<Record<GateTiming, string>> = {
  daily_first: 'First sign-in each day',
  sign_in: 'Every sign-in',
  once_per_project: 'Once per project',
  sign_out: 'Every sign-out',
  on_site: 'While on site (crew, from the QR)',
}

export const isGateAudience = (value: unknown): value is GateAudience => isOneOf(GATE_AUDIENCES, value)

export const isGateTiming = (value: unknown): value is GateTiming => isOneOf(GATE_TIMINGS, value)

export interface GateRule {
  id: string
  organisation_id: string
  /** Null for a rule of the whole firm. */
  project_id: string | null
  template_id: string
  audience: GateAudience[]
  timing: GateTiming
  required: boolean
  enabled: boolean
  created_reason: string | null
  created_at: string | null
}

/** A stored rule as the gate can use it; null for one that asks nothing of anybody. */
export function normaliseGateRule(row: Partial<Row<'site_gate_forms'>>): GateRule | null {
  const audience = Array.isArray(row.audience) ? row.audience.filter(isGateAudience) : []
  if (!row.id || !row.template_id || !isGateTiming(row.timing) || audience.length === 0) return null
  return {
    id: String(row.id),
    organisation_id: String(row.organisation_id ?? ''),
    project_id: row.project_id ? String(row.project_id) : null,
    template_id: String(row.template_id),
    audience,
    timing: row.timing,
    required: row.required !== false,
    enabled: row.enabled !== false,
    created_reason: row.created_reason ?? null,
    created_at: row.created_at ?? null,
  }
}

/** A job that has switched all its own rules off asks for nothing, whatever the firm's rules are. */
export function effectiveGateRules<Rule extends Pick<GateRule, 'project_id' | 'enabled'>>(
  rules: readonly Rule[],
  projectId: string,
): { rules: Rule[]; source: 'project' | 'org' | 'none' } {
  const own = rules.filter((rule) => rule.project_id === projectId)
  const firms = rules.filter((rule) => rule.project_id == null)
  const source = own.length > 0 ? 'project' : firms.length > 0 ? 'org' : 'none'
  return { rules: (source === 'project' ? own : firms).filter((rule) => rule.enabled), source }
}

/** What the gate asks at a sign-out, while on site, and at any other moment, which counts as a sign-in. */
export function timingsAt(moment: string): GateTiming[] {
  if (moment === 'on_site' || moment === 'sign_out') return [moment]
  return ['daily_first', 'once_per_project', 'sign_in']
}

export function rulesAt<Rule extends Pick<GateRule, 'audience' | 'timing'>>(
  rules: readonly Rule[],
  audience: GateAudience,
  moment: string,
): Rule[] {
  const timings = timingsAt(moment)
  return rules.filter((rule) => rule.audience.includes(audience) && timings.includes(rule.timing))
}

interface GateResponse {
  template_id: string | null
  submitted_at?: string | null
}

/**
 * The rules that a person still has to meet, by what they have filled in; null when that isn't known. A form of today
 * is one submitted at `since` or later: both are texts and compared as such, so they must be written in the same way.
 */
export function pendingGateRules<Rule extends Pick<GateRule, 'template_id' | 'timing'>>(
  rules: readonly Rule[],
  responses: readonly GateResponse[] | null,
  since: string,
): Rule[] {
  if (!responses) return [...rules]
  const started = new Set(responses.map((response) => response.template_id))
  const submitted = new Set(
    responses.filter(({ submitted_at: at }) => at && at >= since).map((response) => response.template_id),
  )
  return rules.filter((rule) => {
    if (rule.timing === 'once_per_project') return !started.has(rule.template_id)
    if (rule.timing === 'daily_first' || rule.timing === 'on_site') return !submitted.has(rule.template_id)
    return true
  })
}

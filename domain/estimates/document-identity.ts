import { isRecord } from '@/domain/shared/schema'

/** How an organisation presents itself on its documents, from its settings. */

export const TAGLINE_MAX = 90

/** Where a document finds a tagline when its own kind has none. */
const TAGLINE_KINDS = ['work_order', 'quote', 'boq', 'sow', 'claim', 'rfq', 'swms']

type Organisation = { settings?: unknown } | null | undefined

export function documentEmail(org: Organisation, fallback?: string | null): string | undefined {
  const { profile, documents } = recordOf(org?.settings)
  return firstSet([recordOf(profile).email, recordOf(documents).email, fallback])
}

export function documentTagline(org: Organisation, kind?: string | null): string | undefined {
  const settings = recordOf(org?.settings)
  const profile = recordOf(settings.profile)
  const templates = recordOf(settings.doc_templates)
  const kinds = [...(kind ? [kind] : []), ...TAGLINE_KINDS, ...Object.keys(templates)]
  const tagline = firstSet([profile.tagline, ...kinds.map((each) => recordOf(templates[each]).tagline)])
  if (tagline) return tagline
  const description = firstSet([profile.description])
  return description && description.length <= TAGLINE_MAX ? description : undefined
}

const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

const firstSet = (values: unknown[]): string | undefined =>
  values.map((value) => (typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '')).find(Boolean)

import { isRecord } from '@/domain/shared/schema'
import { cutWithEllipsis, oneLine } from '@/domain/shared/texts'

/*
 * What is known about an estimate line beyond its price: where it goes, its size, material and finish. People,
 * spreadsheets and the assistant word these details freely; here they meet under one set of keys. A few further keys
 * hold whole records, such as a bill of materials, which pass through as they are.
 */

export interface MetadataDescriptor {
  key: string
  label: string
  description: string
  examples: readonly string[]
  suggestedValues?: readonly string[]
}

export const ESTIMATE_METADATA_DESCRIPTORS = [
  {
    key: 'code',
    label: 'Code',
    description: 'The schedule, legend or item code that the plan set gives the item: the tag the drawings use.',
    examples: ['J06', 'FL1', 'D-07'],
  },
  {
    key: 'location',
    label: 'Location',
    description: 'The room, area or zone of the item. One key for all three.',
    examples: ['Kitchen', 'Level 1 bathroom', 'External'],
  },
  {
    key: 'dimensions',
    label: 'Dimensions',
    description:
      'The stated size as written on the plan or schedule, keeping its units and its width, depth and height markers.',
    examples: ['600×900', '2400H × 600D', 'Ø90'],
  },
  {
    key: 'material',
    label: 'Material',
    description: 'The primary material or substrate.',
    examples: ['stone', 'moisture-resistant MDF'],
  },
  {
    key: 'finish',
    label: 'Finish',
    description: 'The finish, colour or surface specification, finish-schedule codes included.',
    examples: ['2-pac satin white', 'PT-02', 'honed'],
  },
  {
    key: 'fit',
    label: 'Fit',
    description: 'The work status of the physical item: new, or what happens to the existing one.',
    examples: ['new', 'relocated'],
    suggestedValues: ['new', 'existing_retained', 'relocated', 'replaced', 'refurbished', 'removed', 'make_good'],
  },
  {
    key: 'brand',
    label: 'Brand',
    description:
      'The brand, product or model when one is specified, with "or equiv." appended when it is nominated or equal.',
    examples: ['Ardenal A45 mixer', 'Ardenal A45 mixer or equiv.'],
  },
  {
    key: 'scope',
    label: 'Scope',
    description: 'What work the line covers. Who buys the material is the separate supply_by column.',
    examples: ['supply_install', 'install_only'],
    suggestedValues: ['supply_install', 'supply_only', 'install_only', 'labour_only'],
  },
  {
    key: 'standard',
    label: 'Standard',
    description: 'The compliance or code reference that drives the line.',
    examples: ['AS 1668.2:2012', 'NCC C1.1'],
  },
  {
    key: 'spec',
    label: 'Specification',
    description:
      "The client-facing specification printed under the line on a quote: construction, hardware and what the item comprises, in words the client should read. Never a price, a rate, a cost build-up or the estimator's working: those belong in the line's notes, which are printed on no client document.",
    examples: ['H1 handles, two 300×100 vents', 'Soft-close drawers on full-extension runners'],
  },
] as const satisfies readonly MetadataDescriptor[]

export type EstimateMetadataKey = (typeof ESTIMATE_METADATA_DESCRIPTORS)[number]['key']

export const ESTIMATE_METADATA_KEYS: readonly EstimateMetadataKey[] = ESTIMATE_METADATA_DESCRIPTORS.map(
  ({ key }) => key,
)

export const ESTIMATE_METADATA_KEY_ALIASES = {
  room: 'location',
  area: 'location',
  zone: 'location',
  size: 'dimensions',
  dims: 'dimensions',
  dimension: 'dimensions',
  colour: 'finish',
  color: 'finish',
  finish_colour: 'finish',
  product: 'brand',
  model: 'brand',
  make: 'brand',
  fit_status: 'fit',
  work_status: 'fit',
  standards: 'standard',
  compliance: 'standard',
  item_code: 'code',
  legend_code: 'code',
  tag: 'code',
} as const satisfies Record<string, EstimateMetadataKey>

/** These keys hold whole records or lists. */
export const STRUCTURED_METADATA_KEYS = [
  'bom',
  'bom_rollup',
  'bom_reconciliation',
  'count_basis',
  'unit_spec',
  'joinery_costing',
  'worker_bom',
] as const

/** What a quote prints under a line, in this order. */
export const CLIENT_SPEC_KEYS = [
  'dimensions',
  'material',
  'finish',
  'brand',
  'standard',
  'spec',
] as const satisfies readonly EstimateMetadataKey[]

const ENTRY_LIMIT = 16
const TEXT_LIMIT = 200
const SPEC_LIMIT = 600
const STRUCTURE_LIMIT = 20_000
const PRICE = /\$\s?\d/

const aliases = new Map<string, string>(Object.entries(ESTIMATE_METADATA_KEY_ALIASES))
const labels = new Map<string, string>(ESTIMATE_METADATA_DESCRIPTORS.map(({ key, label }) => [key, label]))
const structuredKeys = new Set<string>(STRUCTURED_METADATA_KEYS)

/** The details as they are stored; null when nothing of them is usable. */
export function normaliseEstimateMetadata(value: unknown): Record<string, unknown> | null {
  if (!isRecord(value)) return null
  const details = new Map<string, unknown>()
  let taken = 0 // not the size of the map: a detail that replaces another uses up a place as well
  for (const [name, given] of Object.entries(value)) {
    if (taken === ENTRY_LIMIT) break
    const key = normaliseKey(name)
    const detail = key ? normaliseDetail(key, given) : null
    if (detail === null) continue
    details.set(key, detail)
    taken++
  }
  return taken > 0 ? Object.fromEntries(details) : null
}

function normaliseKey(name: string): string {
  const key = name
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_')
    .replace(/[^a-z0-9_]/g, '')
  return aliases.get(key) ?? key
}

function normaliseDetail(key: string, value: unknown): unknown {
  if (typeof value === 'object' && value !== null) {
    return structuredKeys.has(key) && jsonLength(value) <= STRUCTURE_LIMIT ? value : null
  }
  if (typeof value !== 'string' && typeof value !== 'number' && typeof value !== 'boolean') return null
  return cutWithEllipsis(String(value).trim(), key === 'spec' ? SPEC_LIMIT : TEXT_LIMIT) || null
}

function jsonLength(value: object): number {
  try {
    return JSON.stringify(value)?.length ?? Number.POSITIVE_INFINITY
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

export const estimateMetadataLabel = (key: string): string =>
  labels.get(key) ?? key.replace(/_/g, ' ').replace(/(?<!\S)\S/g, (first) => first.toUpperCase())

/** What a client reads about a line. A detail that shows a price is left out. */
export function clientLineSpec(metadata: unknown): string | null {
  if (!isRecord(metadata)) return null
  const parts = CLIENT_SPEC_KEYS.flatMap((key) => {
    const value = metadata[key]
    if (typeof value !== 'string' && typeof value !== 'number') return []
    const text = oneLine(value)
    if (!text || PRICE.test(text)) return []
    return [key === 'spec' ? text : `${estimateMetadataLabel(key)}: ${text}`]
  })
  return parts.join(' · ') || null
}

/** The keys in plain text, for the instructions of a model that fills them in. */
export const estimateMetadataCheatSheet = (): string =>
  ESTIMATE_METADATA_DESCRIPTORS.map((descriptor: MetadataDescriptor) => {
    const { key, description, examples, suggestedValues } = descriptor
    const suggested = suggestedValues ? ` [${suggestedValues.join('|')}]` : ''
    const shown = examples.slice(0, 3).map((example) => `"${example}"`)
    return `${key}: ${description}${suggested} e.g. ${shown.join(', ')}`
  }).join('\n')

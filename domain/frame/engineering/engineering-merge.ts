import {
  type BasisDecision,
  type CombinedBasis,
  checkBasis,
  combineBasis,
} from '@/domain/frame/engineering/engineering-basis'
import {
  activeRows,
  citation,
  ENGINEERING_BASIS_LABEL,
  ENGINEERING_DATA_SCHEMAS,
  type EngineeringRead,
  type EngineeringRow,
  rowKeyFor,
} from '@/domain/frame/engineering/engineering-rows'
import type { BracingType, Connector, FramingSettings, SpanRuleRow } from '@/domain/frame/records/frame-settings'
import type { HouseFrameDesign } from '@/domain/frame/records/house-frame-design'
import { onlyInWindClass } from '@/domain/frame/records/span-rows'
import { asRecord } from '@/domain/shared/schema'
import { textOf } from '@/domain/shared/texts'

/*
 * A frame is designed with three tables: spans, bracing types and connectors. Each comes whole from the firm's
 * engineering rows where it has any of the kind, else from its framing settings; the two are never mixed row by row.
 */

// From rows to what the design reads

/** A row counts as verified unless it says that it isn't; entries of the framing settings are the other way round. */
const isVerified = (row: EngineeringRow): boolean => asRecord(row.data).verified !== false

function sourceText(row: EngineeringRow): string {
  const engineer = row.basis === 'engineer-verified' && textOf(row.verified_by)
  const basis = ENGINEERING_BASIS_LABEL[row.basis].toLowerCase()
  return `${citation(row) || row.standard} — ${basis}${engineer ? ` (${engineer})` : ''}`
}

export function spanRuleFromRow(row: EngineeringRow): SpanRuleRow | null {
  const checked = ENGINEERING_DATA_SCHEMAS.span(row.data)
  if (!checked.ok) return null
  const { application, section, spacing, loadWidth, floorLoadWidth, cladding, windClass, maxSpan } = checked.value
  const rule: SpanRuleRow = {
    application,
    section,
    ...(spacing && { spacing }),
    ...(loadWidth && { loadWidth }),
    ...(floorLoadWidth && { floorLoadWidth }),
    ...(cladding && { cladding }),
    maxSpan,
    source: sourceText(row),
    verified: isVerified(row),
  }
  return onlyInWindClass(rule, windClass)
}

export function bracingTypeFromRow(row: EngineeringRow): BracingType | null {
  const checked = ENGINEERING_DATA_SCHEMAS.bracing(row.data)
  if (!checked.ok) return null
  const { key, kind, unitKNm, minLength, family, ...strap } = checked.value
  const { strapTensionKN, strapT, strapGrade, strapScrewsEachEnd, strapPerDirection } = strap
  return {
    key,
    label: row.label,
    kind,
    unitKNm,
    minLength,
    source: sourceText(row),
    verified: isVerified(row),
    ...(family && { family }),
    ...(strapTensionKN &&
      strapT &&
      strapGrade &&
      strapScrewsEachEnd && {
        strap: {
          tensionKN: strapTensionKN,
          t: strapT,
          grade: strapGrade,
          screwsEachEnd: Math.round(strapScrewsEachEnd),
          perDirection: Math.round(strapPerDirection ?? 1),
        },
      }),
  }
}

export function connectorFromRow(row: EngineeringRow): Connector | null {
  const checked = ENGINEERING_DATA_SCHEMAS.connector(row.data)
  if (!checked.ok) return null
  const { key, use, family, capacityKN, cyclonic } = checked.value
  return {
    key,
    label: row.label,
    use,
    family,
    capacityKN,
    ...(cyclonic && { cyclonic }),
    source: sourceText(row),
    verified: isVerified(row),
  }
}

// From the framing settings to rows

/** What the merge reads and writes of the settings; all else passes through. */
export type FrameTables = Partial<Pick<FramingSettings, 'spanRules' | 'bracingTypes' | 'connectors'>>

type FrameKind = 'span' | 'bracing' | 'connector'

function settingsRow(
  kind: FrameKind,
  index: number,
  { label, source }: { label: string; source: string },
  fields: Record<string, unknown>,
): EngineeringRow {
  const data = Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
  return {
    id: `settings:${kind}:${index}`,
    kind,
    row_key: rowKeyFor(kind, data) ?? '',
    label,
    data,
    standard: source || 'Settings → Framing (unstated)',
    edition: null,
    table_ref: null,
    clause: null,
    basis: 'derived',
    verified_by: null,
    superseded_at: null,
    synthetic: 'settings',
  }
}

export function rowsFromFramingSettings({
  spanRules = [],
  bracingTypes = [],
  connectors = [],
}: FrameTables): EngineeringRow[] {
  return [
    ...spanRules.map((rule, index) => {
      const { application, section, spacing, loadWidth, floorLoadWidth, cladding, maxSpan, source, verified } = rule
      const label = `${application} ${section}${spacing ? ` @ ${spacing}` : ''} — ${maxSpan}`
      const data = { application, section, spacing, loadWidth, floorLoadWidth, cladding, maxSpan, verified }
      return settingsRow('span', index, { label, source }, data)
    }),
    ...bracingTypes.map((type, index) => {
      const { key, kind, unitKNm, minLength, family, verified, strap } = type
      return settingsRow('bracing', index, type, {
        key,
        kind,
        unitKNm,
        minLength,
        family,
        verified,
        strapTensionKN: strap?.tensionKN,
        strapT: strap?.t,
        strapGrade: strap?.grade,
        strapScrewsEachEnd: strap?.screwsEachEnd,
        strapPerDirection: strap?.perDirection,
      })
    }),
    ...connectors.map((connector, index) => {
      const { key, use, family, capacityKN, cyclonic, verified } = connector
      return settingsRow('connector', index, connector, { key, use, family, capacityKN, cyclonic, verified })
    }),
  ]
}

// The merge

export interface EngineeringMerge<Framing> {
  framing: Framing
  /** The rows in use, and the firm's rows of all other kinds. */
  rows: EngineeringRow[]
  from: Record<FrameKind, 'table' | 'settings'>
  missingTable: boolean
}

const FRAME_KINDS: readonly string[] = ['span', 'bracing', 'connector'] satisfies FrameKind[]

export function mergeEngineeringRows<Framing extends FrameTables>(
  framing: Framing,
  read: EngineeringRead,
): EngineeringMerge<Framing> {
  const ofTable = read.missing ? [] : activeRows(read.rows)
  const ofSettings = rowsFromFramingSettings(framing)
  const inUse = (kind: FrameKind) => {
    const rows = ofTable.filter((row) => row.kind === kind)
    return rows.length > 0
      ? { from: 'table' as const, rows }
      : { from: 'settings' as const, rows: ofSettings.filter((row) => row.kind === kind) }
  }
  const converted = <Entry>(rows: EngineeringRow[], convert: (row: EngineeringRow) => Entry | null): Entry[] =>
    rows.map(convert).filter((entry) => entry !== null)

  const span = inUse('span')
  const bracing = inUse('bracing')
  const connector = inUse('connector')
  return {
    framing: {
      ...framing,
      ...(span.from === 'table' && { spanRules: converted(span.rows, spanRuleFromRow) }),
      ...(bracing.from === 'table' && { bracingTypes: converted(bracing.rows, bracingTypeFromRow) }),
      ...(connector.from === 'table' && { connectors: converted(connector.rows, connectorFromRow) }),
    },
    rows: [
      ...span.rows,
      ...bracing.rows,
      ...connector.rows,
      ...ofTable.filter(({ kind }) => !FRAME_KINDS.includes(kind)),
    ],
    from: { span: span.from, bracing: bracing.from, connector: connector.from },
    missingTable: read.missing,
  }
}

// What a design rests on

export interface BasisFinding {
  subject: string
  kind: FrameKind
  rowId: string
  rowLabel: string
  decision: BasisDecision
}

export interface FrameBasisReview extends CombinedBasis {
  findings: BasisFinding[]
}

const finding = (kind: FrameKind, subject: string, row: EngineeringRow): BasisFinding => ({
  subject,
  kind,
  rowId: row.id,
  rowLabel: row.label,
  decision: checkBasis(row),
})

type ReviewedFrame = Pick<HouseFrameDesign, 'checks' | 'bracing' | 'tieDown'> & Partial<Pick<HouseFrameDesign, 'wind'>>

/** Says which rows stand behind a design. Where several may have decided a check, the weakest source counts. */
export function frameBasisReview(
  { checks, bracing, tieDown, wind }: ReviewedFrame,
  rows: readonly EngineeringRow[],
): FrameBasisReview {
  const current = activeRows(rows)
  const byTable = checks
    .filter(({ basis }) => basis === 'table')
    .flatMap(({ application, section, subject }) => {
      const candidates = current.filter((row) => {
        const data = asRecord(row.data)
        const isHere = !wind || !data.windClass || data.windClass === wind.windClass
        return row.kind === 'span' && data.application === application && data.section === section && isHere
      })
      const verified = candidates.filter(isVerified)
      const row = verified.find(({ basis }) => basis === 'derived') ?? verified[0]
      return row ? [finding('span', subject, row)] : []
    })
  const byKey = (kind: FrameKind, before: string, keys: Iterable<string | null>) =>
    [...new Set(keys)].flatMap((key) => {
      const row = key && current.find((candidate) => candidate.kind === kind && asRecord(candidate.data).key === key)
      return row ? [finding(kind, `${before} — ${row.label}`, row)] : []
    })
  const ties = [...tieDown.trussTies, ...tieDown.anchors, ...tieDown.holdDowns]

  const findings = [
    ...byTable,
    ...byKey(
      'bracing',
      'Bracing',
      bracing.elements.map(({ type }) => type),
    ),
    ...byKey(
      'connector',
      'Tie-down',
      ties.map(({ connector }) => connector),
    ),
  ]
  return { findings, ...combineBasis(findings.map(({ decision }) => decision)) }
}

/** Who or what made the last write to a programme task. */
export const PROGRAMME_WRITE_SOURCES = ['user', 'agent', 'engine', 'joinery', 'work_order', 'template'] as const
export type ProgrammeWriteSource = (typeof PROGRAMME_WRITE_SOURCES)[number]

export const ATTRIBUTION_COLUMNS = ['updated_source', 'updated_source_label', 'updated_by'] as const

export interface WriteAttribution {
  updated_source: ProgrammeWriteSource
  updated_source_label: string | null
  updated_by: string | null
}

/** Adds to a patch who or what makes the write. Only a person's write carries a user. */
export const withWriteSource = <Patch extends object>(
  patch: Patch,
  source: ProgrammeWriteSource,
  { label, userId }: { label?: string | null; userId?: string | null } = {},
): Patch & WriteAttribution => ({
  ...patch,
  updated_source: source,
  updated_source_label: label ?? null,
  updated_by: source === 'user' ? (userId ?? null) : null,
})

export function withoutWriteSource<Patch extends object>(patch: Patch): Omit<Patch, keyof WriteAttribution> {
  const copy: Patch & Partial<WriteAttribution> = { ...patch }
  for (const column of ATTRIBUTION_COLUMNS) delete copy[column]
  return copy
}

/**
 * Whether a write failed because the database can't yet keep who made it. The writer then sends it once more, made with
 * `withoutWriteSource`.
 */
export function isMissingAttributionColumn(
  error: { code?: string | null; message?: string | null } | null | undefined,
): boolean {
  const message = error?.message ?? ''
  if (!ATTRIBUTION_COLUMNS.some((column) => message.includes(column))) return false
  return error?.code === '42703' || /column|schema cache/i.test(message)
}

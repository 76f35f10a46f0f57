import { isMissingQuoteStampColumn, type LeadQuoteVersion } from '@/domain/crm/quotes/quote-versions'
import type { Database } from '@/domain/shared/context'
import type { ReadError } from '@/domain/shared/paged-reads'
import type { Refusal } from '@/domain/shared/refusals'
import type { Tables } from '@/domain/shared/tables'
import { newId } from '@/domain/shared/tokens'

/**
 * A job is built for one price, but two versions of its quote can be accepted at the same moment, and the database
 * settles only who comes first on one row. So a contract quote is accepted in two steps. First whoever accepts puts a mark
 * of its own on its version, wipes the marks off the others and looks whether one of them is accepted. Then it accepts its
 * version, but only if its mark still stands. Of two at once each has wiped the other's mark, or sees it accepted: never
 * do both get through. When neither does, the one with the lower mark goes on and the other waits for it. A mark that a
 * broken attempt left behind means nothing and is wiped by the next.
 */

type Stamps = Tables['lead_quote_versions']['Update']

export interface AcceptanceWrite {
  /** The statuses from which the version may be accepted. */
  from: readonly string[]
  stamps: Stamps
  /** Of a contract quote: why it can't be accepted beside these versions of the lead, or null. */
  refusalBeside?: (versions: readonly LeadQuoteVersion[]) => Refusal | null
}

/** Without an error and without rows, somebody else was first. */
interface Written {
  data: { id: string }[] | null
  error: ReadError | null
}

const MARK = 'deciding '
const ROUNDS = 8
const LOOKS = 8

export async function writeAcceptance(
  db: Database,
  version: LeadQuoteVersion,
  write: AcceptanceWrite,
): Promise<(Written & { stamps_stored: boolean }) | Refusal> {
  const { from, stamps, refusalBeside } = write
  const accept = (values: Stamps) =>
    db
      .from('lead_quote_versions')
      .update({ ...values, status: 'accepted' })
      .eq('id', version.id)
      .in('status', from)
      .select('id')
  const result = refusalBeside
    ? await acceptAsOnlyOne(db, version, { from, stamps, refusalBeside })
    : await accept(stamps)
  if ('ok' in result) return result
  if (!isMissingQuoteStampColumn(result.error)) return { ...result, stamps_stored: true }
  return { ...(await accept({})), stamps_stored: false }
}

async function acceptAsOnlyOne(
  db: Database,
  version: LeadQuoteVersion,
  write: Required<AcceptanceWrite>,
): Promise<Written | Refusal> {
  const result = await tryRounds(db, version, write)
  if ('ok' in result || !result.data?.length) {
    await db
      .from('lead_quote_versions')
      .update({ accepted_method: null })
      .eq('id', version.id)
      .like('accepted_method', `${MARK}%`)
  }
  return result
}

async function tryRounds(
  db: Database,
  version: LeadQuoteVersion,
  { from, stamps, refusalBeside }: Required<AcceptanceWrite>,
): Promise<Written | Refusal> {
  const mark = MARK + newId()
  const change = (values: Stamps) => db.from('lead_quote_versions').update(values)
  for (let round = 0; round < ROUNDS; round++) {
    const marked = await change({ accepted_method: mark }).eq('id', version.id).in('status', from).select('id')
    if (marked.error || marked.data.length === 0) return marked
    // Its own mark in their place tells them who was here.
    const wiped = await change({ accepted_method: mark })
      .eq('lead_id', version.lead_id)
      .neq('id', version.id)
      .like('accepted_method', `${MARK}%`)
    if (wiped.error) return { data: null, error: wiped.error }
    const versions = await db.from('lead_quote_versions').select('*').eq('lead_id', version.lead_id)
    if (versions.error) return { data: null, error: versions.error }
    const refusal = refusalBeside(versions.data)
    if (refusal) return refusal
    const accepted = await change({ ...stamps, status: 'accepted' })
      .eq('id', version.id)
      .in('status', from)
      .eq('accepted_method', mark)
      .select('id')
    if (accepted.error || accepted.data.length > 0) return accepted
    if (!(await isStillOpen(db, version.id, { from, mark }))) break
  }
  return { data: [], error: null }
}

/** Waits, as long as somebody with a lower mark is at it. */
async function isStillOpen(
  db: Database,
  versionId: string,
  { from, mark }: { from: readonly string[]; mark: string },
): Promise<boolean> {
  for (let look = 0; look < LOOKS; look++) {
    const { data } = await db
      .from('lead_quote_versions')
      .select('status, accepted_method')
      .eq('id', versionId)
      .maybeSingle()
    if (!data || !from.includes(data.status)) return false
    if (!data.accepted_method || data.accepted_method >= mark) return true
  }
  return true
}

import { resolveTaxContext, type TaxContext } from '@/domain/finance/tax/tax-context'
import type { DomainContext } from '@/domain/shared/context'

/** The tax of one of the firm's jobs: of the job's own country, else of the firm's. Throws when they can't be read. */
export async function loadJobTax(
  { db, orgId }: Pick<DomainContext, 'db' | 'orgId'>,
  projectId: string,
): Promise<TaxContext> {
  const [job, firm] = await Promise.all([
    db.from('projects').select('country').eq('organisation_id', orgId).eq('id', projectId).maybeSingle(),
    db.from('organisations').select('country').eq('id', orgId).maybeSingle(),
  ])
  const error = job.error ?? firm.error
  if (error) throw new Error(error.message)
  return resolveTaxContext({ project_country: job.data?.country, org_country: firm.data?.country })
}

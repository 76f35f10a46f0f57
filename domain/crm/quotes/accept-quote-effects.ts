import { closeOpenLeadFollowUps, createLeadFollowUpTask, REENGAGE_TASK_TITLE } from '@/domain/crm/lead-follow-ups'
import { placeOf } from '@/domain/crm/lead-stage-plan'
import { findTarget } from '@/domain/crm/lead-target-stage'
import {
  type Acceptance,
  type AcceptanceStep,
  acceptanceKey,
  brokeOff,
  endAcceptance,
  hasMovedSince,
  isToDo,
} from '@/domain/crm/quotes/acceptance-timeline'
import { money, QUOTE_METHOD_PHRASES, STAMP_MIGRATION } from '@/domain/crm/quotes/quote-versions'
import { paperworkSkippedLine, paperworkSkippedTask, SIGNED_CONTRACT_TASK_TITLE } from '@/domain/crm/win-paperwork'
import { recordContractSumChange } from '@/domain/projects/lifecycle/contract-sum'
import { applyProjectStatusTransition, type TransitionContext } from '@/domain/projects/lifecycle/status-transition'
import { loadWinGate, type WinGate } from '@/domain/projects/lifecycle/win-gate'
import { isWonProjectStatus, WON_LANDING_STATUS } from '@/domain/projects/won-statuses'
import type { Database } from '@/domain/shared/context'
import { numberOrNull } from '@/domain/shared/numbers'
import { failureText } from '@/domain/shared/refusals'
import { surely, whileEmpty } from '@/domain/shared/sure-writes'
import type { Row, Tables } from '@/domain/shared/tables'
import { TASK_OPEN_STATUSES } from '@/domain/tasks/record'

/**
 * What follows when a contract quote is accepted: the lead's other versions are superseded, the lead is won, its job is
 * won with the accepted price as contract sum, and the timeline tells it. Nothing here is refused or taken back. Each step
 * that fails is noted, and is done when the quote is accepted again.
 */

export type AcceptContext = Pick<
  TransitionContext,
  'db' | 'now' | 'emit' | 'narrowApproved' | 'complianceMail' | 'askToIssue'
>

/** The job of the lead. */
export interface AcceptedProject {
  id: string
  /** Before the acceptance. */
  prior_status: string | null
  status: string | null
  moved_to_won: boolean
  contract_sum_set: boolean
}

export interface QuoteAccepted {
  ok: true
  /** It was accepted before, and nothing changed. */
  already_accepted: boolean
  version_id: string
  lead_id: string
  revision: string | null
  contract_value: number | null
  lead_won_now: boolean
  project: AcceptedProject | null
  superseded_ids: string[]
  /** False on a database that has no columns for who accepted. */
  stamps_stored: boolean
  events: string[]
  /** What did not happen, or happened differently. */
  notes: string[]
  kind?: 'contract' | 'preliminary'
  paperwork_skipped?: true
  /** The name of the stage, of a preliminary quote. */
  stage_moved_to?: string | null
}

/** What the steps report to. */
interface Report {
  notes: string[]
  failed: Set<AcceptanceStep>
}

/** Null when another attempt has done it all. */
export async function finishContract(
  context: AcceptContext,
  acceptance: Acceptance,
  notes: string[],
): Promise<QuoteAccepted | null> {
  const { db } = context
  const { version, lead, price, name, method, skipped, skipReason } = acceptance
  const entry = acceptance.unfinished?.entry
  const events: string[] = []
  const report: Report = { notes, failed: new Set() }

  const supersededIds = isToDo(acceptance, 'versions') ? await supersedeOthers(db, acceptance, report) : []
  const win = isToDo(acceptance, 'lead') ? await winLead(db, acceptance, report) : null
  if (win === 'won' || isLeftOver(acceptance, 'follow_ups')) await closeFollowUps(db, acceptance, report)
  const isWithoutPaper = skipped !== null && isToDo(acceptance, 'paperwork')
  if (isWithoutPaper) await chasePaperwork(db, acceptance, report)
  // The timeline is still to say that the lead was won without it.
  if (skipped && win === 'failed') report.failed.add('paperwork')
  const award = isToDo(acceptance, 'project')
    ? await awardProject(context, acceptance, report)
    : await jobAsItIs(db, acceptance)
  const { project } = award
  const isOurs = await endAcceptance(
    context,
    acceptance,
    {
      type: 'status_change',
      opening: `${name} accepted ${version.revision || 'the quote'} (${money(price)} ex GST) ${QUOTE_METHOD_PHRASES[method]}.`,
      sentences: [
        win === 'won' && 'The lead is won.',
        win === 'won_before' && 'The lead was already won.',
        award.isWon && `Project ${award.label} moved to pre-construction — contract and first claim next.`,
        !lead.linked_project_id && 'No project is linked yet.',
        isWithoutPaper && win !== 'failed' && paperworkSkippedLine(skipReason),
      ],
      metadata: {
        ...(!entry && { stage_from: lead.stage || null }),
        ...(win && { stage_to: win === 'failed' ? lead.stage : 'won' }),
        project_id: project?.id ?? null,
        signature_request_id: acceptance.signatureRequestId,
        ...(skipped && { paperwork_skipped: true, ...(skipReason && { paperwork_skip_reason: skipReason }) }),
      },
      payload: { project_id: project?.id ?? null, project_status: project?.status ?? null },
      isRaised: () => isRaisedByTrigger(db, acceptance, notes),
      failed: report.failed,
    },
    { events, notes },
  )
  if (!isOurs) return null
  return {
    ok: true,
    already_accepted: false,
    version_id: version.id,
    lead_id: lead.id,
    revision: version.revision || null,
    contract_value: price,
    lead_won_now: win === 'won' && lead.stage !== 'won',
    project,
    superseded_ids: supersededIds,
    stamps_stored: acceptance.stampsStored,
    events,
    notes,
    kind: 'contract',
    ...(skipped && { paperwork_skipped: true }),
  }
}

/** An earlier attempt got to its end, but for this step and perhaps others. */
const isLeftOver = (acceptance: Acceptance, step: AcceptanceStep): boolean =>
  acceptance.unfinished !== null && !brokeOff(acceptance) && isToDo(acceptance, step)

// The lead

async function supersedeOthers(
  db: Database,
  { version, method }: Acceptance,
  { notes, failed }: Report,
): Promise<string[]> {
  const { data, error } = await surely(() =>
    db
      .from('lead_quote_versions')
      .update({ status: 'superseded' })
      .eq('lead_id', version.lead_id)
      .neq('id', version.id)
      .in('status', method === 'office' ? ['draft', 'submitted', 'accepted'] : ['draft', 'submitted'])
      .select('id'),
  )
  if (!error) return data.map(({ id }) => id)
  notes.push(`Older revisions not superseded: ${error.message}`)
  failed.add('versions')
  return []
}

/** "won" by this acceptance, or before it. */
type Win = 'won' | 'won_before' | 'failed'

async function winLead(db: Database, acceptance: Acceptance, { notes, failed }: Report): Promise<Win> {
  const { orgId, version, price } = acceptance
  const sale: Tables['leads']['Update'] = {
    ...(price !== null && { contract_value_actual: price }),
    ...(version.revision && { quote_revision: version.revision }),
  }
  try {
    const read = await db.from('leads').select('*').eq('id', version.lead_id).eq('organisation_id', orgId).maybeSingle()
    if (read.error) throw new Error(read.error.message)
    const lead = read.data
    if (!lead) throw new Error('no row updated')
    const write = (values: Tables['leads']['Update']) =>
      db.from('leads').update(values).eq('id', lead.id).eq('organisation_id', orgId)

    const target = await findTarget(db, lead, { new_stage: 'won' })
    if (target && 'ok' in target) throw new Error(target.error)
    const place =
      target || lead.pipeline_stage_id ? placeOf({ target, probability_pct: numberOrNull(lead.probability_pct) }) : {}
    // A lead that is won already keeps its stage, such as the handover.
    const won = await surely(
      () =>
        write({ ...sale, stage: 'won', ...place })
          .neq('stage', 'won')
          .select('id'),
      lead.stage === 'won' ? undefined : () => db.from('leads').select('id').eq('id', lead.id).eq('stage', 'won'),
    )
    if (won.error) throw new Error(won.error.message)
    if (lead.stage !== 'won' && won.data?.length !== 0) return 'won'
    if (Object.keys(sale).length > 0) {
      const { error } = await surely(() => write(sale))
      if (error) throw new Error(error.message)
    }
    return acceptance.unfinished && hasMovedSince(lead, version) ? 'won' : 'won_before'
  } catch (failure) {
    notes.push(`Lead not updated: ${failureText(failure)}`)
    failed.add('lead')
    return 'failed'
  }
}

async function closeFollowUps(db: Database, acceptance: Acceptance, { notes, failed }: Report): Promise<void> {
  const { error } = await closeOpenLeadFollowUps(db, {
    lead_id: acceptance.lead.id,
    // An earlier attempt may have asked for the contract already.
    ...(acceptance.unfinished && { keep_titles: [REENGAGE_TASK_TITLE, SIGNED_CONTRACT_TASK_TITLE] }),
  })
  if (!error) return
  notes.push(`Follow-ups not closed: ${error}`)
  failed.add('follow_ups')
}

/** After the follow-ups are closed, or this one would be closed with them. */
async function chasePaperwork(db: Database, acceptance: Acceptance, { notes, failed }: Report): Promise<void> {
  const { orgId, lead, skipped, userId } = acceptance
  const task = skipped && paperworkSkippedTask(skipped)
  if (!task || (acceptance.unfinished && (await isChased(db, acceptance)))) return
  const created = await createLeadFollowUpTask(db, {
    organisation_id: orgId,
    lead_id: lead.id,
    due_date: task.due_date,
    title: task.title,
    details: task.details,
    type: task.type,
    source: 'agent',
    actor_user_id: userId,
  })
  if (created) return
  notes.push(`The "${task.title}" follow-up could not be added; add it by hand.`)
  failed.add('paperwork')
}

async function isChased(db: Database, { orgId, lead }: Acceptance): Promise<boolean> {
  const { data } = await db
    .from('project_tasks')
    .select('id')
    .eq('organisation_id', orgId)
    .eq('lead_id', lead.id)
    .eq('title', SIGNED_CONTRACT_TASK_TITLE)
    .in('status', TASK_OPEN_STATUSES)
    .limit(1)
  return Boolean(data?.length)
}

// The job

type Job = Pick<Row<'projects'>, 'id' | 'organisation_id' | 'status' | 'contract_sum' | 'project_number' | 'name'>

interface Award {
  project: AcceptedProject | null
  label: string
  /** By this acceptance. */
  isWon: boolean
}

const NO_JOB: Award = { project: null, label: '', isWon: false }

async function awardProject(context: AcceptContext, acceptance: Acceptance, report: Report): Promise<Award> {
  const { notes, failed } = report
  const { linked_project_id: jobId } = acceptance.lead
  if (!jobId) {
    notes.push(
      'This lead has no linked project, so only the lead was marked won. Convert the lead to a project (or link one) to award the job.',
    )
    return NO_JOB
  }
  const { data: job, error } = await loadJob(context.db, acceptance.orgId, jobId)
  if (error) {
    notes.push(notMoved(jobId, error.message))
    failed.add('project')
    return NO_JOB
  }
  if (!job) {
    notes.push('The lead points at a project that is not in this organisation; only the lead was marked won.')
    return NO_JOB
  }
  if (job.status === 'archived') {
    const label = labelOf(job)
    notes.push(`Project ${label} is archived, so it was left as it is. Restore it to award the job.`)
    return { project: asRead(job), label, isWon: false }
  }
  return isWonProjectStatus(job.status)
    ? keepWonJob(context, acceptance, job, report)
    : winJob(context, acceptance, job, report)
}

const loadJob = (db: Database, orgId: string, jobId: string) =>
  db
    .from('projects')
    .select('id, organisation_id, status, contract_sum, project_number, name')
    .eq('id', jobId)
    .eq('organisation_id', orgId)
    .maybeSingle()

/** Awarded by an earlier attempt. */
async function jobAsItIs(db: Database, { orgId, lead }: Acceptance): Promise<Award> {
  const { data: job } = lead.linked_project_id ? await loadJob(db, orgId, lead.linked_project_id) : { data: null }
  return job ? { project: asRead(job), label: labelOf(job), isWon: false } : NO_JOB
}

const labelOf = (job: Job): string => [job.project_number, job.name].filter(Boolean).join(' ') || job.id

const asRead = ({ id, status }: Job): AcceptedProject => ({
  id,
  prior_status: status,
  status,
  moved_to_won: false,
  contract_sum_set: false,
})

async function winJob(context: AcceptContext, acceptance: Acceptance, job: Job, report: Report): Promise<Award> {
  const { db } = context
  const { orgId, price } = acceptance
  const label = labelOf(job)
  const gate = await loadWinGate(db, { orgId, projectId: job.id })
  const moved = await surely(
    () => {
      const update = db
        .from('projects')
        .update({ status: WON_LANDING_STATUS, ...(price !== null && { contract_sum: price }) })
        .eq('id', job.id)
        .eq('organisation_id', orgId)
      return (job.status ? update.eq('status', job.status) : whileEmpty(update, 'status', job.status)).select('id')
    },
    () => db.from('projects').select('id').eq('id', job.id).eq('status', WON_LANDING_STATUS),
  )
  if (moved.error || moved.data.length === 0) {
    const { data: now } = await loadJob(db, orgId, job.id)
    // Somebody else has won it just now.
    if (!moved.error && now && isWonProjectStatus(now.status)) return keepWonJob(context, acceptance, now, report)
    report.notes.push(notMoved(label, moved.error?.message ?? 'no row updated'))
    report.failed.add('project')
    return { project: asRead(job), label, isWon: false }
  }
  if (price !== null) await recordSum(db, acceptance, job, '')
  await setUpJob(context, acceptance, { prior: job.status, next: WON_LANDING_STATUS }, report)
  if (gate.found && !gate.allowed) report.notes.push(pendingLinesNote(label, gate))
  const project = { ...asRead(job), status: WON_LANDING_STATUS, moved_to_won: true, contract_sum_set: price !== null }
  return { project, label, isWon: true }
}

async function keepWonJob(context: AcceptContext, acceptance: Acceptance, job: Job, report: Report): Promise<Award> {
  const label = labelOf(job)
  const isFilled = await fillContractSum(context.db, acceptance, job, report)
  const award = { project: { ...asRead(job), contract_sum_set: isFilled }, label, isWon: false }
  // An earlier attempt may have won the job and not set it up.
  const isNew =
    acceptance.unfinished !== null &&
    job.status === WON_LANDING_STATUS &&
    (await isWonSince(context.db, acceptance, job))
  if (!isNew && !isLeftOver(acceptance, 'project')) return award
  await setUpJob(context, acceptance, { prior: null, next: job.status ?? WON_LANDING_STATUS }, report)
  return { ...award, isWon: isNew }
}

/** Whether the job was won after the quote was accepted; one without a time is being won, or was not set up. */
async function isWonSince(db: Database, { orgId, version }: Acceptance, { id }: Job): Promise<boolean> {
  const { data } = await db.from('projects').select('won_at').eq('id', id).eq('organisation_id', orgId).maybeSingle()
  return !data?.won_at || Date.parse(data.won_at) >= Date.parse(version.accepted_at ?? '')
}

const notMoved = (label: string, message: string): string =>
  `Project ${label} was not moved to pre-construction: ${message}. Set it by hand.`

const pendingLinesNote = (label: string, gate: WinGate): string => {
  const sections = gate.sections.length > 0 ? ` (${gate.sections.join(', ')})` : ''
  return `Project ${label} was won with ${gate.pending_count} estimate line(s) still pending approval${sections}, worth ${money(gate.pending_value)}. The budget and the schedule of values were built from the approved lines only, and the estimate is now locked — that scope is not in the baseline. Raise it as a variation, or move the project back to a not-won status to fix the estimate.`
}

async function setUpJob(
  { db, now, narrowApproved, complianceMail = null, askToIssue }: AcceptContext,
  { orgId, lead }: Acceptance,
  { prior, next }: { prior: string | null; next: string },
  { notes, failed }: Report,
): Promise<void> {
  try {
    await applyProjectStatusTransition(
      { db, now, narrowApproved, complianceMail, askToIssue },
      { projectId: lead.linked_project_id as string, organisationId: orgId, prior, next },
    )
  } catch (failure) {
    notes.push(`Win side effects failed (budget seed / site gate): ${failureText(failure)}`)
    failed.add('project')
  }
}

/** A job that is won already keeps its sum; one without a sum takes the price. Whether it did. */
async function fillContractSum(db: Database, acceptance: Acceptance, job: Job, { notes }: Report): Promise<boolean> {
  const { price } = acceptance
  if (price === null) return false
  const sum = numberOrNull(job.contract_sum)
  if (sum === null) {
    const { data } = await surely(
      () => {
        const update = db.from('projects').update({ contract_sum: price }).eq('id', job.id)
        const ours = update.eq('organisation_id', job.organisation_id)
        return whileEmpty(ours, 'contract_sum', job.contract_sum).select('id')
      },
      () => db.from('projects').select('id').eq('id', job.id).eq('contract_sum', price),
    )
    if (!data?.length) return false
    await recordSum(db, acceptance, job, ' after the job was won, filling a contract sum that was never set')
    return true
  }
  if (sum !== price) {
    notes.push(
      `Project ${labelOf(job)} was already ${job.status}; its contract sum stays at ${money(sum)} (the accepted quote is ${money(price)} ex GST).`,
    )
  }
  return false
}

const recordSum = (
  db: Database,
  { orgId, price, typedName, method, userId }: Acceptance,
  job: Job,
  circumstance: string,
): Promise<boolean> =>
  recordContractSumChange(db, {
    organisation_id: orgId,
    project_id: job.id,
    from_amount: job.contract_sum,
    to_amount: price,
    kind: 'quote_accepted',
    reason: `Quote accepted by ${typedName} (${method})${circumstance}`,
    changed_by: userId,
  })

// The event

/** An older database raises it itself. One that can't tell has not. */
async function isRaisedByTrigger(db: Database, { version }: Acceptance, notes: string[]): Promise<boolean> {
  try {
    const { data } = await db
      .from('domain_events')
      .select('id')
      .eq('source', 'db_trigger')
      .eq('idempotency_key', acceptanceKey(version))
      .limit(1)
    if (!data?.length) return false
  } catch {
    return false
  }
  notes.push(`crm.quote.accepted was emitted by the database trigger (migration ${STAMP_MIGRATION} not applied).`)
  return true
}

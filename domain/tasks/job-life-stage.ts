/**
 * A job goes from quoting to closed, with "paused" aside. Its stage is worked out afresh from its status and its
 * close-out, and never stored.
 */
export type JobLifeStage = 'quoting' | 'won' | 'ready' | 'on_site' | 'handover' | 'closed' | 'paused'

export const JOB_LIFE_STAGE_LABEL: Readonly<Record<JobLifeStage, string>> = {
  quoting: 'Quoting — not won yet',
  won: 'Won — setting the job up (contract, budget, programme, subcontractors)',
  ready: 'Ready for site — set up, not yet started',
  on_site: 'On site — being built',
  handover: 'Practical completion declared — defects liability and close-out',
  closed: 'Closed',
  paused: 'On hold or archived — nothing should be planned',
}

export const JOB_LIFE_STAGE_PILL: Readonly<Partial<Record<JobLifeStage, string>>> = {
  won: 'Setting up',
  ready: 'Ready for site',
  on_site: 'On site',
  handover: 'Handover & DLP',
}

export function jobLifeStage(status?: string | null, closeoutStage?: string | null): JobLifeStage {
  switch (status?.toLowerCase()) {
    case 'archived':
    case 'on_hold':
      return 'paused'
    case 'completed':
      return 'closed'
    case 'in_progress':
    case 'in-progress':
    case 'active':
      return closeoutStage && closeoutStage !== 'closed' ? 'handover' : 'on_site'
    case 'awarded':
      return 'ready'
    case 'pre-construction':
      return 'won'
    default:
      return 'quoting'
  }
}

export const isWonStage = (stage: JobLifeStage): boolean => stage !== 'quoting' && stage !== 'paused'

export const isActiveDelivery = (status?: string | null, closeoutStage?: string | null): boolean =>
  ['won', 'ready', 'on_site'].includes(jobLifeStage(status, closeoutStage))

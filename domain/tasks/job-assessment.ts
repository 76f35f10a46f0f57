import type { TaskCategory } from '@/domain/tasks/areas'
import {
  assessDocuments,
  assessDrawings,
  assessEstimate,
  assessScope,
  assessTenders,
  assessVariations,
} from '@/domain/tasks/job-assessment-office'
import {
  assessBuild,
  assessCommunications,
  assessContractors,
  assessHandover,
  assessMoney,
  assessOrders,
  assessProgramme,
} from '@/domain/tasks/job-assessment-site'
import { isWonStage, type JobLifeStage, jobLifeStage } from '@/domain/tasks/job-life-stage'
import type { AreaCheck, AreaRule, JobAssessmentInput } from '@/domain/tasks/job-snapshot'

/**
 * A job is held against what its stage expects, area by area: what is in hand, what is missing by now, what is coming.
 * The task planner reads the result as a brief and turns the gaps into tasks.
 */
export interface JobAssessment {
  stage: JobLifeStage
  checks: AreaCheck[]
}

interface Area {
  key: TaskCategory
  expect: string | ((stage: JobLifeStage) => string)
  rule: AreaRule
  /** Whether nothing is expected of the area yet. A gap shows all the same. */
  notYet?: (job: JobAssessmentInput, stage: JobLifeStage) => boolean
}

const isAt = (stage: JobLifeStage, ...stages: JobLifeStage[]): boolean => stages.includes(stage)

const wonOrNot =
  (won: string, notWon: string) =>
  (stage: JobLifeStage): string =>
    isWonStage(stage) ? won : notWon

const hasNoEstimate = (job: JobAssessmentInput): boolean => job.estimate.lines === 0
const isNotWon = (_: JobAssessmentInput, stage: JobLifeStage): boolean => !isWonStage(stage)

const AREAS: readonly Area[] = [
  {
    key: 'estimate',
    expect: wonOrNot(
      'Locked at the win — it is the contract basis. Changes are variations, not estimate edits.',
      'Every trade priced and every line approved before the job can be marked won.',
    ),
    rule: assessEstimate,
  },
  {
    key: 'scope',
    expect: wonOrNot(
      'An approved scope of works per trade, issued with each subcontract.',
      'A scope of works per trade, with exclusions, ready to go out with the tenders and the quote.',
    ),
    rule: assessScope,
    notYet: hasNoEstimate,
  },
  {
    key: 'tenders',
    expect: wonOrNot(
      'Every subcontracted trade tendered, levelled and awarded before its programme start.',
      'Subcontracted trades out to tender early enough that their prices are in the quote.',
    ),
    rule: assessTenders,
  },
  {
    key: 'drawings',
    expect: 'A current drawing set registered, and every RFI answered before the work it holds up.',
    rule: assessDrawings,
  },
  {
    key: 'documents',
    expect: wonOrNot(
      'The head contract signed, the contract sum entered, the schedule of values locked and the budget seeded.',
      'The quote out to the client, and followed up until it is decided.',
    ),
    rule: assessDocuments,
    notYet: hasNoEstimate,
  },
  {
    key: 'variations',
    expect: 'Every variation priced, sent and decided by the client before the work is done; approved ones billed.',
    rule: assessVariations,
    notYet: isNotWon,
  },
  {
    key: 'programme',
    expect: wonOrNot(
      'A full programme with its baseline locked; on site, actual progress keeping up with the plan.',
      'Not needed to win — a summary programme helps the quote; the full one is built at the win.',
    ),
    rule: assessProgramme,
    notYet: isNotWon,
  },
  {
    key: 'contractors',
    expect: wonOrNot(
      'Every trade engaged — work order out, records complete, insurance and workcover current — well before it starts on site.',
      'Not engaged yet — trades are tendered while quoting and engaged at the win.',
    ),
    rule: assessContractors,
    notYet: isNotWon,
  },
  {
    key: 'orders',
    expect: wonOrNot(
      'Orders out for supply items and long-lead equipment in time for their programme dates; deliveries tracked.',
      'Not ordered yet — nothing is bought before the win.',
    ),
    rule: assessOrders,
    notYet: isNotWon,
  },
  {
    key: 'build',
    expect: (stage) => {
      if (stage === 'on_site') {
        return 'Induction in place, everyone signed in, SWMS current, the diary kept every working day, incidents followed up.'
      }
      return isAt(stage, 'won', 'ready')
        ? 'Before the first day on site: the site induction set up, SWMS in, the sign-in QR poster up.'
        : 'Not on site.'
    },
    rule: assessBuild,
    notYet: (_, stage) => stage === 'quoting',
  },
  {
    key: 'handover',
    expect: (stage) =>
      stage === 'handover'
        ? 'Defects closed within the liability period, the handover pack issued, retention released when due.'
        : 'Near the end: defects walked and closed, the close-out checklist (as-builts, O&M, warranties, certificates, keys) gathered before PC.',
    rule: assessHandover,
    notYet: (_, stage) => isAt(stage, 'quoting', 'won', 'ready'),
  },
  {
    key: 'money',
    expect: (stage) => {
      if (isAt(stage, 'on_site', 'handover')) {
        return 'A progress claim each period from the locked schedule of values, overdue claims chased, costs approved, subcontractor claims certified on time.'
      }
      return isWonStage(stage)
        ? 'The deposit or first claim set up; costs coded to the budget.'
        : 'Nothing to bill before the win.'
    },
    rule: assessMoney,
    notYet: isNotWon,
  },
  {
    key: 'communications',
    expect:
      'Every email from the client, a subcontractor or a supplier answered within two working days; drafts approved or discarded.',
    rule: assessCommunications,
  },
]

export function assessJob(job: JobAssessmentInput): JobAssessment {
  const stage = jobLifeStage(job.job.status, job.closeout?.stage)
  const checks = AREAS.map(({ key, expect, rule, notYet }) => {
    const area = check(key, typeof expect === 'string' ? expect : expect(stage))
    rule(area, job, stage)
    return settle(area, notYet?.(job, stage) ?? false)
  })
  return { stage, checks }
}

const check = (area: TaskCategory, expect: string): AreaCheck => ({
  area,
  state: 'ok',
  expect,
  facts: [],
  gaps: [],
  ahead: [],
})

function settle(area: AreaCheck, notYet: boolean): AreaCheck {
  if (area.gaps.length > 0) return { ...area, state: area.state === 'behind' ? 'behind' : 'gap' }
  return notYet ? { ...area, state: 'not_yet' } : area
}

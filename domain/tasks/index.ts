/** The whole task library, for screens, `client/` and `backend/`. A file in `domain/` imports the file it needs. */

export {
  isTaskCategory,
  TASK_AREAS,
  TASK_CATEGORIES,
  type TaskArea,
  type TaskCategory,
  taskArea,
  taskAreaOrder,
} from '@/domain/tasks/areas'
export {
  compareTasks,
  groupTasksByBucket,
  TASK_BUCKET_LABEL,
  TASK_BUCKET_ORDER,
  type TaskBucket,
  type TaskProgress,
  taskBucket,
  taskDaysOverdue,
  taskNotYetOpen,
  taskProgress,
} from '@/domain/tasks/buckets'
export { planTaskPatch, type TaskActivityLine, type TaskPatchPlan } from '@/domain/tasks/change-task'
export { planTaskCreate, type TaskCreatePlan } from '@/domain/tasks/create-task'
// Other areas have their own functions of these names.
export {
  addDays as taskAddDays,
  addMonths as taskAddMonths,
  daysBetween as taskDaysBetween,
  daysInMonth as taskDaysInMonth,
  isoWeekday as taskIsoWeekday,
  MONTH_NAMES as TASK_MONTH_NAMES,
  mondayOf as taskMondayOf,
  shortDate as taskShortDate,
  taskLocalNow,
} from '@/domain/tasks/dates'
export {
  TASK_ESCALATION_CLEAR,
  TASK_ESCALATION_STATE_AFTER,
  type TaskEscalationContext,
  type TaskEscalationStep,
  taskChaseMessage,
  taskEscalationResets,
  taskEscalationStep,
} from '@/domain/tasks/escalation'
export { assessJob, type JobAssessment } from '@/domain/tasks/job-assessment'
export { renderJobBrief } from '@/domain/tasks/job-brief'
export {
  isActiveDelivery,
  isWonStage,
  JOB_LIFE_STAGE_LABEL,
  JOB_LIFE_STAGE_PILL,
  type JobLifeStage,
  jobLifeStage,
} from '@/domain/tasks/job-life-stage'
export type { AreaCheck, JobAssessmentInput } from '@/domain/tasks/job-snapshot'
export { successorTaskRow } from '@/domain/tasks/next-task'
export {
  cleanPlannerKey,
  PLANNER_DISMISSED_MEMORY_DAYS,
  PLANNER_MAX_CREATES,
  PLANNER_MAX_JOB_OPEN,
  PLANNER_MAX_OPEN,
  type PlannerAction,
  type PlannerProposal,
  plannerTaskSource,
  planPlannerActions,
  tasksTakenByPeople,
} from '@/domain/tasks/planner-actions'
export {
  decodePlannerRow,
  nextPlannerFire,
  normalisePlannerTime,
  PLANNER_FREQUENCIES,
  type PlannerFrequency,
  PM_AGENT_PLANNER_DEFAULT,
  plannerCron,
  plannerFrequencyFrom,
} from '@/domain/tasks/planner-clock'
export { type PlannerContext, renderPlannerContext } from '@/domain/tasks/planner-context'
export { PLANNER_INSTRUCTIONS, PLANNER_PROPOSAL_TOOL } from '@/domain/tasks/planner-prompts'
export {
  applyPlannerReview,
  describePlannerAction,
  PLANNER_MAX_RECOMMENDATIONS,
  type PlannerChange,
  type PlannerRecommendation,
  type PlannerReview,
  plannerRecommendations,
  renderPlannerReview,
  renderPlannerRevision,
  reviewablePlannerActions,
} from '@/domain/tasks/planner-review'
export { PLANNER_REVIEW_INSTRUCTIONS, PLANNER_REVIEW_TOOL } from '@/domain/tasks/planner-review-prompts'
export {
  automatedJobIds,
  isJobHeadPm,
  PLANNER_EVENT_RUNS_PER_DAY,
  PLANNER_EVENT_TAG,
  PLANNER_TAG,
  type PlannerSetting,
  type PlannerState,
  type PlannerStatus,
  plannerEventRunsSince,
  plannerIsOn,
  plannerStates,
  queuePlannerRun,
  readPlanner,
  setPlanner,
} from '@/domain/tasks/planner-schedule'
export { findTaskByRef, parseTaskQuickAdd, type QuickAddContext, type QuickAddTask } from '@/domain/tasks/quick-add'
export {
  type ChecklistItem,
  ISO_DATE_RE,
  isIsoDate,
  isTaskOpen,
  type PartialTask,
  TASK_OPEN_STATUSES,
  TASK_PRIORITY_ORDER,
  TASK_STATUSES,
  type Task,
  type TaskPriority,
  type TaskScope,
  type TaskStatus,
  type TaskTeam,
  taskPriorityRank,
  taskScope,
  UUID_RE,
} from '@/domain/tasks/record'
export {
  firstDueOnOrAfter,
  lapseDue,
  type NextOccurrence,
  nextOccurrence,
  recurrenceLabel,
  type TaskRecurrence,
  taskRecurrenceFrom,
} from '@/domain/tasks/recurrence'
export { type ScorecardRow, type TeamLoadRow, taskScorecard, teamLoad } from '@/domain/tasks/scorecard'
export { DEFAULT_TASK_SETTINGS, type TaskSettings, taskSettingsFrom } from '@/domain/tasks/settings'
export { similarTaskTitles, taskTitleWords } from '@/domain/tasks/similar-titles'
export {
  cleanTaskSource,
  clientReviewSources,
  ONE_SHOT_SOURCE_KINDS,
  PLANNER_AREA_RESOLVING_EVENT_TYPES,
  type PlannerAreaResolution,
  plannerAreaResolutionFor,
  type SubjectEvent,
  TASK_RESOLVING_EVENT_TYPES,
  TASK_SOURCE_KINDS,
  type TaskResolution,
  type TaskSource,
  taskResolutionFor,
  taskSourceForEvent,
  taskSourceForSubject,
  taskSourceKey,
} from '@/domain/tasks/sources'
export {
  blockerOf,
  PLAN_MAX_STEPS,
  type PlanCounts,
  type PlanProblem,
  type PlanStep,
  type PlanStepState,
  planCounts,
  planProgress,
  planStepStatus,
  planStepStatuses,
  planSummary,
  stepHint,
  type TarnelCan,
  tarnelCan,
  unblockedBy,
  validatePlanStep,
  waitText,
  wouldCycle,
} from '@/domain/tasks/steps'
export {
  closePlannerTasksInArea,
  closeTaskForSource,
  isPrivateTask,
  type TaskClosed,
  type TaskUpsertInput,
  type TaskUpsertResult,
  upsertTaskFor,
} from '@/domain/tasks/store'
export type {
  AssignmentLearner,
  PrivateMail,
  TaskActor,
  TaskContext,
  TaskEvent,
  TaskEventPayload,
} from '@/domain/tasks/store-events'
export {
  TASK_AI_NEEDS_JOB,
  TASK_EVIDENCE_GATE_LOCKED,
  TASK_EVIDENCE_REQUIRED,
  TASK_HANDED_TO_AI,
  type TaskFields,
  type TaskIdChecks,
  type TaskPlanContext,
} from '@/domain/tasks/task-fields'
export {
  cleanTemplateItems,
  type ExpandedTask,
  expandTaskTemplate,
  type StarterTeam,
  TASK_STARTER_TEAMS,
  TASK_STARTER_TEMPLATES,
  type TaskTemplate,
  type TaskTemplateItem,
  type TemplateOccasion,
  taskStarterTeam,
} from '@/domain/tasks/templates'
export {
  canChangeEvidenceGate,
  isMine,
  isUpForGrabs,
  type OwnerContext,
  type OwnerDecision,
  type OwnerRequest,
  resolveAssignee,
  type TaskViewer,
  taskVisibleTo,
  viewerTeamIds,
} from '@/domain/tasks/visibility'

/**
 * The whole programme library, for screens, `client/` and `backend/`. A file in `domain/` imports the file it needs.
 */

export {
  BOOKING_HORIZON_DAYS,
  BOOKING_REMINDER_DAYS,
  type BookingCommitment,
  type BookingOptions,
  type BookingState,
  type BookingTrigger,
  bookingTriggers,
  CHASE_AFTER_WORKING_DAYS,
  FINAL_CONFIRMATION_DAYS,
} from '@/domain/programme/booking-triggers'
export { type BufferBurnInput, type BufferBurnResult, bufferBurn } from '@/domain/programme/buffer-burn'
export {
  addWorkingDays,
  buildCalendar,
  type CalendarConfig,
  calendarConfigFromSettings,
  DEFAULT_CALENDAR,
  formatDate,
  isoWorkingDayTest,
  isWorkingDay,
  nextWorkingDay,
  parseDate,
  prevWorkingDay,
  type Shutdown,
  shiftWorkingDays,
  type WorkingCalendar,
  workingDaySpan,
  workingDaysBetween,
} from '@/domain/programme/calendar'
export type { ConstraintEvent, OnConstraintEvent, SettleRefusal } from '@/domain/programme/constraint-closed'
export {
  type CrewDay,
  type CrewJobNotice,
  type CrewProjectPlan,
  type CrewTomorrowInput,
  type CrewWorker,
  type CrewWorkerJob,
  crewAssignedSummary,
  crewFirstName,
  crewJobPlace,
  crewJobSentence,
  crewMyLink,
  crewTomorrowByWorker,
  crewTomorrowKey,
  crewTomorrowPayload,
  crewTomorrowSummary,
  gsmSafe,
  TEXTING_FROM_HOUR,
  TEXTING_UNTIL_HOUR,
} from '@/domain/programme/crew-texts'
export {
  type DependencyType,
  dependsOn,
  type LinkEdit,
  type LinkedTask,
  type MoveEdit,
  type PlacedTask,
  planLink,
  planReorder,
  planUnlink,
  type StoredDependency,
  storedDependencies,
} from '@/domain/programme/dependency-edits'
export {
  HOLD_POINT_CERTIFICATE_MIGRATION_MESSAGE,
  HOLD_POINT_ITP_MIGRATION_MESSAGE,
  HOLD_POINT_KIND,
  HOLD_POINT_URGENCY_ORDER,
  HOLD_POINT_WEEKLY_AFTER_DAYS,
  type HoldPointUrgency,
  holdPointDue,
  holdPointLateWeek,
  holdPointStarted,
  holdPointUrgency,
  isHoldPoint,
  isMissingCertificateRegister,
  isMissingHoldPointCertificateColumn,
  isMissingHoldPointSchema,
} from '@/domain/programme/hold-points'
export { LOOKAHEAD_WEEKS, type LookaheadRow, lookaheadWindow } from '@/domain/programme/lookahead-window'
export {
  IDENTIFIED_BY_CHOICES,
  RESPONSIBLE_CHOICES,
  shownIdentifiedBy,
  shownResponsible,
  storedIdentifiedBy,
  storedResponsible,
} from '@/domain/programme/party-codes'
export { type EffectiveDependency, type ProgrammeTask, programmeTask } from '@/domain/programme/programme-task'
export { auPublicHolidays } from '@/domain/programme/public-holidays'
export {
  effectiveDependencies,
  NEAR_CRITICAL_FLOAT_DAYS,
  type RecalcOptions,
  type RecalcResult,
  type RecalculatedTask,
  recalcProgramme,
  topoSort,
} from '@/domain/programme/recalculate'
export {
  type ClientSelectionState,
  clientSelectionState,
  latestSelectionPick,
  normaliseSelectionOptions,
  PICK_STATUSES,
  readSelectionOptions,
  SELECTION_NOTE_MAX,
  SELECTION_OPTION_LABEL_MAX,
  SELECTION_OPTION_MAX,
  type SelectionOption,
} from '@/domain/programme/selections'
export {
  certificateRefusal,
  type HoldPointRefusal,
  type HoldPointSettled,
  type SettleHoldPointInput,
  settleHoldPoint,
} from '@/domain/programme/settle-hold-point'
export {
  type SelectionAction,
  type SelectionRefusal,
  type SelectionSettled,
  type SettleSelectionInput,
  settleSelection,
} from '@/domain/programme/settle-selection'
export {
  type DueConstraint,
  type DueDelivery,
  type DueHoldPoint,
  type DueInspection,
  type DueOrder,
  type DueQuestion,
  type DueRfi,
  type DueTask,
  planSiteDue,
  SITE_DUE_LATE_DAYS,
  type SiteDue,
  type SiteDueInput,
} from '@/domain/programme/site-due'
export { loadSiteDueRows, type SiteDueRows, type SiteDueScope } from '@/domain/programme/site-due-rows'
export {
  CONFIRM_WITHIN_WORKING_DAYS,
  type CrewMember,
  gapLine,
  LOOKAHEAD_WORKING_DAYS,
  type LookaheadGap,
  type LookaheadTask,
  lookaheadDueWindow,
  nextWorkingDate,
  planSiteLookahead,
  type SiteLookahead,
  type SiteLookaheadInput,
  type TaskReference,
  type TomorrowRow,
  type UnconfirmedBooking,
  type WorkingDayTest,
} from '@/domain/programme/site-lookahead'
export {
  applyOwnerStamps,
  type EngagedCompany,
  type OwnedTask,
  type OwnerStamp,
  orderCompanyByTask,
  planAwardStamps,
  planOwnerStamps,
  releaseAwardedTrade,
  resolveTaskOwner,
  stampAwardedTrade,
  stampTaskOwners,
  type TaskOwner,
} from '@/domain/programme/task-owners'
export {
  describeRepair,
  MECHANICALLY_REPAIRABLE,
  type ProgrammeViolation,
  type RepairResult,
  repairProgramme,
  type ViolationKind,
  validateProgramme,
} from '@/domain/programme/validate'
export {
  computeItemTransitions,
  type DraftedItem,
  type DraftedWeekPlan,
  type ItemTarget,
  type ItemTransition,
  planWeekPlanCleanup,
  resolveWeekPlanItems,
  TASK_DONE_STATUSES,
  TASK_SKIPPED_STATUSES,
  validateWeekPlan,
  WEEK_PLAN_SOURCE_KIND,
  type WeekPlan,
  type WeekPlanCleanup,
  type WeekPlanItem,
  type WeekPlanItemStatus,
  type WeekPlanTask,
  weekPlanMintedTask,
  weekPlanTaskSource,
  weekPlanTaskUntouched,
  weekPlanTitleKey,
} from '@/domain/programme/week-plan'
export { isSiteWork, isWorkshopWork, taskWorkPlace, type WorkPlace } from '@/domain/programme/work-place'
export {
  ATTRIBUTION_COLUMNS,
  isMissingAttributionColumn,
  PROGRAMME_WRITE_SOURCES,
  type ProgrammeWriteSource,
  type WriteAttribution,
  withoutWriteSource,
  withWriteSource,
} from '@/domain/programme/write-source'

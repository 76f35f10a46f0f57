/**
 * All of leads, pipelines and sales figures, for screens, `client/` and `backend/`. A file in `domain/` imports the
 * file it needs.
 */

export {
  BID_FACTOR_LABEL,
  BID_FACTORS,
  type BidFactor,
  type BidFactorInput,
  type BidFactorKey,
  type BidSignal,
  type BidSuggestion,
  bidFactors,
  bidSuggestion,
  type DeclineInput,
  declineDraft,
} from '@/domain/crm/figures/bid-factors'
export { leadHitRate, loadDecidedBids } from '@/domain/crm/figures/decided-bids'
export {
  DEFAULT_WEEKLY_HOURS,
  type EstimatingAllocation,
  type EstimatorLoad,
  loadInWeek,
  weeklyLoad,
  weekOf,
} from '@/domain/crm/figures/estimator-load'
export {
  type BidSegment,
  type DecidedBid,
  expectedValue,
  expectedWins,
  hitRate,
  INDUSTRY_PRIOR,
  MIN_SEGMENT_BIDS,
  overallRate,
  PRIOR_STRENGTH,
  type RateEstimate,
  VALUE_BANDS,
  type ValueBand,
  valueBand,
  wilson,
} from '@/domain/crm/figures/hit-rates'
export {
  type LossOutcome,
  type LossOutcomeInput,
  type LossOutcomeRow,
  lossOutcome,
  parseLossPrice,
  priceGap,
} from '@/domain/crm/figures/loss-outcome'
export {
  type PipelineWaterfall,
  pipelineWaterfall,
  type SnapshotLead,
  type WaterfallLead,
  type WaterfallRow,
  waterfallBase,
} from '@/domain/crm/figures/pipeline-waterfall'
export {
  type TenderBar,
  type TenderLane,
  type TenderLanes,
  type TenderLanesInput,
  tenderLanes,
} from '@/domain/crm/figures/tender-lanes'
export {
  CALIBRATION_MIN,
  type ClosedBid,
  CONVERSION_STAGES,
  calibration,
  conversion,
  costToWin,
  inWinLoss,
  isCountedBid,
  lossReasons,
  rateBy,
  type WinLossRow,
  type WinLossSummary,
  winLossSummary,
} from '@/domain/crm/figures/win-loss'
export {
  addMonthKeys,
  DEFAULT_JOB_MONTHS,
  DEFAULT_LEAD_WEEKS,
  monthKey,
  monthsBetween,
  type WorkInHand,
  type WorkInHandInput,
  type WorkInHandMonth,
  workInHand,
} from '@/domain/crm/figures/work-in-hand'
export {
  CHURN_REASON_OPTIONS,
  CHURN_REASON_VALUES,
  type ChurnReason,
  type ChurnSummary,
  churnReasonLabel,
  churnSummary,
  isLifecycle,
  LIFECYCLE_EXPLAIN,
  LIFECYCLE_LABELS,
  LIFECYCLES,
  type Lifecycle,
  type LifecycleChange,
} from '@/domain/crm/leads/customer-lifecycle'
export {
  closePaperworkChases,
  type JobPaperworkSkip,
  type JobPaperworkSkipped,
  recordJobPaperworkSkip,
} from '@/domain/crm/leads/job-paperwork-skip'
export { deleteLead, type LeadDeleted, type LeadToDelete, leadDeleteRefusal } from '@/domain/crm/leads/lead-delete'
export {
  type CreatedFollowUp,
  closeOpenLeadFollowUps,
  createLeadFollowUpTask,
  type LeadContact,
  leadTaskSource,
  type NewFollowUp,
  type NextStepChange,
  pickWonQuoteValue,
  REENGAGE_TASK_TITLE,
  setLeadNextStepDate,
  todayInTimeZone,
  writeLeadContacts,
} from '@/domain/crm/leads/lead-follow-ups'
export { type LeadsMerged, type MergeRefusal, mergeLeads } from '@/domain/crm/leads/lead-merge'
export {
  applyLeadStageChange,
  type LeadStageChanged,
  type LeadStageRefusal,
} from '@/domain/crm/leads/lead-stage-change'
export {
  explicitWonValue,
  type LeadStageChangeInput,
  type LeadStagePlan,
  type LeadStagePlanInput,
  planLeadStageChange,
  QUOTE_FOLLOW_UP_TITLE,
  validateLeadStageChange,
} from '@/domain/crm/leads/lead-stage-plan'
export { STAGE_IS_REMOVED, UNKNOWN_STAGE } from '@/domain/crm/leads/lead-target-stage'
export {
  NEXT_UP_LABEL,
  NEXT_UP_SECTIONS,
  NEXT_UP_VERB,
  type NextUpGroup,
  type NextUpLead,
  type NextUpRow,
  type NextUpSection,
  nextUp,
  nextUpCounts,
  QUOTE_DUE_WINDOW_DAYS,
  sectionOf,
  sequenceNextStepLine,
} from '@/domain/crm/leads/next-up'
export {
  awaitingFirstResponse,
  FIRST_RESPONSE_TARGET_MINUTES,
  type FirstResponseSummary,
  firstResponseMinutes,
  formatMinutes,
  isOpenStage,
  type RottingState,
  rottingState,
  sortRottingFirst,
  stageAgeDays,
  stageEnteredAt,
  summariseFirstResponse,
  waitingMinutes,
} from '@/domain/crm/leads/stage-age'
export {
  looksLikeTestLead,
  TEST_LEAD_WHY_LABEL,
  type TestLeadReason,
  testLeadReason,
} from '@/domain/crm/leads/test-lead'
export {
  addressOf,
  emailLeads,
  type LeadEmail,
  nameOf,
  WAITING_WINDOW_DAYS,
  type WaitingEmail,
  type WaitingInput,
  waitingLine,
  waitingOnUs,
} from '@/domain/crm/leads/waiting-on-us'
export { JOB_WON_LEAD_BECAUSE, type LeadsOfWonJob, winLeadsOfWonJob } from '@/domain/crm/leads/won-job-leads'
export {
  type Choice,
  countsInHitRate,
  countsInStats,
  type Enquiry,
  enquiryLeadTitle,
  fromExGst,
  HIT_RATE_EXCLUDED_REASONS,
  JOB_TYPE_GROUP_LABELS,
  JOB_TYPE_GROUPS,
  JOB_TYPE_OPTIONS,
  JOB_TYPE_VALUES,
  type JobType,
  type JobTypeGroup,
  jobTypeLabel,
  jobTypesFor,
  LEAD_SOURCE_OPTIONS,
  LEAD_SOURCE_VALUES,
  LOST_REASON_OPTIONS,
  lostReasonLabel,
  type MoneyEntry,
  moneyEntryLabel,
  NOT_A_BID_REASONS,
  reengageByDefault,
  toExGst,
} from '@/domain/crm/pipelines/crm-options'
export {
  archiveCustomField,
  type FieldInput,
  type FieldSaved,
  restoreCustomField,
  saveCustomField,
} from '@/domain/crm/pipelines/custom-field-store'
export {
  type AppliedValues,
  applyCustomFieldValues,
  type CoercedValue,
  changedValues,
  coerceFieldValue,
  type FieldValues,
  formatFieldValue,
  missingRequiredLeadFields,
  readableFieldValues,
} from '@/domain/crm/pipelines/custom-field-values'
export {
  CUSTOM_FIELD_TYPE_META,
  CUSTOM_FIELD_TYPES,
  type CustomField,
  type CustomFieldType,
  type FieldOption,
  fieldKeyFromLabel,
  fieldsForPipeline,
  MAX_CUSTOM_FIELDS,
  MAX_FIELD_OPTIONS,
  normaliseOptions,
  type ProposedField,
  validateFieldDraft,
} from '@/domain/crm/pipelines/custom-fields'
export {
  isLeadStage,
  LEAD_STAGES,
  type LeadStage,
  LOST_REASONS,
  type LostReason,
} from '@/domain/crm/pipelines/lead-stages'
export {
  AGENT_BRIEF_MAX,
  agentAutomationsToInstall,
  defaultPipelineOptions,
  NO_AGENTS,
  type NotifyChannel,
  ON_WIN_OPTIONS,
  type OnWin,
  PIPELINE_AGENT_AUTOMATIONS,
  PIPELINE_OPTION_DEFAULTS,
  PIPELINE_OPTION_KEYS,
  type PipelineAgents,
  type PipelineOptions,
  pipelineOptionsOf,
  RESEARCH_CAP_AUD_DEFAULT,
  RESEARCH_CAP_AUD_MAX,
  readPipelineOptions,
  TEMPLATE_OPTION_DEFAULTS,
  validatePipelineOptions,
  type WinPaperwork,
} from '@/domain/crm/pipelines/pipeline-options'
export {
  archivePipeline,
  installPipelineTemplate,
  type PipelineArchived,
  type PipelineInput,
  type PipelineSaved,
  savePipeline,
  savePipelineOptions,
  setDefaultPipeline,
  type TemplateChoice,
  type TemplateInstalled,
} from '@/domain/crm/pipelines/pipeline-save'
export {
  builtInSetup,
  loadPipelineSetup,
  type PipelineSetup,
  pipelineWinRules,
  type SetupRefusal,
  type WinRules,
} from '@/domain/crm/pipelines/pipeline-setup'
export {
  BUILTIN_PIPELINE_ID,
  boardStages,
  builtInPipeline,
  closedStages,
  defaultPipeline,
  isBuiltInId,
  type LeadPosition,
  leadCountsInForecast,
  leadStageName,
  livePipelines,
  liveStages,
  matchPipeline,
  matchPipelineStage,
  nearestStageFor,
  neighbourStage,
  type Pipeline,
  type PipelineStage,
  pipelineOfLead,
  salesPipeline,
  stageOfLead,
  stageRottingLimit,
} from '@/domain/crm/pipelines/pipeline-stages'
export { PIPELINE_TEMPLATES, type PipelineTemplate } from '@/domain/crm/pipelines/pipeline-template-data'
export {
  type CatalogueEntry,
  pipelineTemplate,
  quoteDueLabel,
  templateCatalogue,
} from '@/domain/crm/pipelines/pipeline-templates'
export {
  nextResearchRun,
  RESEARCH_EVERY_OPTIONS,
  RESEARCH_RUN_HOUR,
  type ResearchEvery,
  type ResearchSchedule,
  researchDueOn,
  researchScheduleLine,
  WEEKDAY_NAMES,
} from '@/domain/crm/pipelines/research-schedule'
export {
  MAX_OPEN_STAGES,
  MAX_PIPELINES,
  normaliseStages,
  type ProposedStage,
  STAGE_PRESETS,
  type StagePreset,
  type StageToStore,
  stageOrderWarnings,
  stagePreset,
  validateStages,
} from '@/domain/crm/pipelines/stage-list'
export {
  BEHAVES_LIKE,
  builtInStageName,
  funnelStep,
  isOpenBehaviour,
  NOT_CLOSED_BEHAVIOURS,
  OPEN_BEHAVIOURS,
  type OpenBehaviour,
  ROTTING_DAYS,
  STAGE_COLOUR_LABELS,
  STAGE_COLOURS,
  STAGE_PHASES,
  STAGE_ROLES,
  type StageColour,
  type StageKind,
  type StagePhase,
  type StageRole,
  type StageSwitches,
  type SwitchedStage,
  stageSwitches,
} from '@/domain/crm/pipelines/stage-vocabulary'
export {
  type AcceptQuoteInput,
  acceptQuoteVersion,
} from '@/domain/crm/quotes/accept-quote'
export type { QuoteAccepted } from '@/domain/crm/quotes/accept-quote-effects'
export type { AcceptContext } from '@/domain/crm/quotes/acceptance-steps'
export type { AcceptedProject } from '@/domain/crm/quotes/accepted-job'
export { type DeclineQuoteInput, declineQuoteVersion, type QuoteDeclined } from '@/domain/crm/quotes/decline-quote'
export {
  acceptQuoteForSignedDocument,
  declineQuoteForDeclinedSignature,
  type EsignOutcome,
} from '@/domain/crm/quotes/esign-outcomes'
export {
  ACCEPTABLE_FROM,
  CLIENT_QUOTE_STATUSES,
  DECLINABLE_FROM,
  isMissingQuoteStampColumn,
  isQuoteExpired,
  type LeadQuoteVersion,
  loadVersionAndLead,
  QUOTE_DECISION_METHODS,
  QUOTE_METHOD_PHRASES,
  type QuoteDecisionMethod,
} from '@/domain/crm/quotes/quote-versions'
export { markQuoteVersionSent, QUOTE_SENT_STAGES, type QuoteSent } from '@/domain/crm/quotes/send-quote'
export { BRIEF_PARTS, type BriefPart, briefCoverage, briefTemplate } from '@/domain/crm/research/research-brief'
export {
  briefWords,
  dedupeCandidates,
  idsFromSite,
  type KnownTargets,
  type ResearchCandidate,
  researchDomainKey,
  researchFit,
  researchNameKey,
  researchQueries,
} from '@/domain/crm/research/research-candidates'
export {
  type DroppedTarget,
  dropResearchTargets,
  type KeptTarget,
  keepResearchTargets,
  RESEARCH_BATCH_MAX,
  RESEARCH_READ_MAX,
  researchDecisionText,
  researchStageOf,
  settleResearchBatchItems,
  suggestedInBatch,
} from '@/domain/crm/research/research-decisions'
export { looksLikeDirectory } from '@/domain/crm/research/research-hosts'
export {
  licenceFromQbcc,
  licenceLine,
  QBCC_REVENUE_BANDS,
  type QbccLicence,
  qbccRevenueBand,
} from '@/domain/crm/research/research-licences'
export {
  judgedFit,
  RESEARCH_DIMENSION_KEYS,
  RESEARCH_DIMENSIONS,
  RESEARCH_STATUSES,
  type ResearchDimension,
  type ResearchRecord,
  type ResearchStatus,
  readNotes,
  readResearch,
  readScores,
  scorecardFit,
} from '@/domain/crm/research/research-record'
export { describeStep, normaliseSequenceSteps, validateSequence } from '@/domain/crm/sequences/sequence-check'
export {
  exampleMergeValues,
  MAX_SEQUENCE_DAY,
  MAX_SEQUENCE_STEPS,
  MERGE_FIELDS,
  type MergeField,
  type MergeSources,
  type MergeValues,
  mergeFieldsUsed,
  mergeValuesFor,
  renderMerge,
  renderStep,
  SEQUENCE_SEND_HOUR,
  SEQUENCE_SEND_MODES,
  SEQUENCE_STEP_KINDS,
  type SequenceSendMode,
  type SequenceStep,
  type SequenceStepKind,
  sequenceParagraphs,
  usesBookingLink,
} from '@/domain/crm/sequences/sequence-fields'
export {
  REENGAGE_STARTER_KEY,
  SEQUENCE_STARTERS,
  type SequenceStarter,
  sequenceStarter,
} from '@/domain/crm/sequences/sequence-starters'
export {
  isPackChaseTask,
  recipeYieldsToSequence,
  SEQUENCE_STOP_REASONS,
  SEQUENCE_YIELDING_RECIPES,
  type SequenceRunState,
  type SequenceStopReason,
  STOP_REASON_LABELS,
  sequenceLocalDate,
  sequenceRunsOnLost,
  sequenceStartRefusal,
  sequenceStopReason,
  stepDueAt,
  zonedTimeToUtc,
} from '@/domain/crm/sequences/sequence-timing'
export {
  assessSignedQuote,
  type JobQuote,
  QUOTE_CHASE_DUE_DAYS,
  type QuoteSignature,
  type QuoteVersion,
  SIGNED_QUOTE_STATES,
  type SignedQuote,
  type SignedQuoteInput,
  type SignedQuoteState,
  signedQuoteLine,
} from '@/domain/crm/winning/signed-quote'
export {
  assessWinEvidence,
  isClientPaper,
  type LoadedWinEvidence,
  loadWinEvidence,
  type WinEvidenceInput,
} from '@/domain/crm/winning/win-evidence'
export {
  cleanSkipReason,
  type PaperworkTask,
  paperworkSkippedLine,
  paperworkSkippedTask,
  parseQuoteKind,
  parseSkipPaperwork,
  QUOTE_KIND_HINTS,
  QUOTE_KIND_LABELS,
  QUOTE_KINDS,
  type QuoteKind,
  quoteKindOf,
  SIGNED_CONTRACT_MISSING_LINE,
  SIGNED_CONTRACT_TASK_TITLE,
  WIN_PAPERWORK_CODE,
  WIN_WITHOUT_PAPERWORK_AFTER,
  WIN_WITHOUT_PAPERWORK_WHY,
  type WinEvidence,
  winPaperworkRefusal,
} from '@/domain/crm/winning/win-paperwork'
export { syncLinkedLeadValue } from '@/domain/projects/lifecycle/linked-lead-value'

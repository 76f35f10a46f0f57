/**
 * All of work orders and tenders, for screens, `client/` and `backend/`. A file in `domain/` imports the file it needs.
 * The money links, the paper of orders and bills, the margins and the joinery materials on orders aren't passed on
 * here.
 */

export { COMMITTED_WO_STATUSES } from '@/domain/costing/budget-lines'
export { type ApprovedDaywork, approveDayworkWeek, type DayworkApproval } from '@/domain/orders/daywork/approve-daywork'
export {
  type BoardShift,
  type DayworkBoard,
  type DayworkBoardInput,
  type DayworkDocket,
  type DayworkOrder,
  DOCKET_SUB_RESPONSES,
  loadDayworkBoard,
  loadOrders,
  orderForCompany,
} from '@/domain/orders/daywork/daywork-board'
export { addOrderRateLine, type NewRateLine } from '@/domain/orders/daywork/order-rate-lines'
export {
  ADJUSTMENT_LINE_DESCRIPTION,
  type AppendedLine,
  appendWorkOrderLine,
  type ChangedLines,
  type ReconciledLines,
  reconcileLinesToValue,
  removeWorkOrderLine,
  setWorkOrderLines,
} from '@/domain/orders/order/change-order-lines'
export {
  afterCostChange,
  type CompletionCost,
  syncWorkOrderCompletionCost,
} from '@/domain/orders/order/completion-cost'
export { type CreatedWorkOrder, createWorkOrder, type NewWorkOrder } from '@/domain/orders/order/create-work-order'
export {
  type DayworkLine,
  type DayworkShift,
  dayworkShiftsFor,
  dayworkWeeks,
  docketReceiptLines,
  isPricingBasis,
  isRateKind,
  OVERTIME_AFTER_HOURS,
  PRICING_BASES,
  PRICING_BASIS_LABELS,
  type PricedDaywork,
  type PricingBasis,
  priceDaywork,
  RATE_KIND_LABELS,
  RATE_KINDS,
  type RateKind,
  rateLinesOf,
  receivedRateValue,
} from '@/domain/orders/order/daywork-pricing'
export { deleteWorkOrder } from '@/domain/orders/order/delete-work-order'
export { generatePoNumber } from '@/domain/orders/order/po-number'
export {
  assertPriceOverrideAllowed,
  detectPriceOverride,
  MIN_OVERRIDE_REASON,
  type PriceDeparture,
  PriceOverrideError,
  type PriceOverridePermission,
  recordPriceOverride,
} from '@/domain/orders/order/price-overrides'
export {
  afterWorkOrderStatusChange,
  ensureWorkOrderEngagement,
  issueDatesFromProgrammeTask,
  type StatusEffects,
} from '@/domain/orders/order/status-effects'
export { type TransitionedWorkOrder, transitionWorkOrder } from '@/domain/orders/order/transition-work-order'
export {
  type UpdatedWorkOrder,
  type UpdateWorkOrderOptions,
  updateWorkOrder,
  type ValueChange,
} from '@/domain/orders/order/update-work-order'
export {
  lineKindFor,
  lineRowsFor,
  loadWorkOrderLines,
  normaliseLines,
  reconcileLineSets,
  sumLines,
  WORK_ORDER_LINE_KINDS,
  WORK_ORDER_LINE_SUPPLY,
  type WorkOrderLine,
  WorkOrderLineError,
  type WorkOrderLineInput,
  type WorkOrderLineRow,
} from '@/domain/orders/order/work-order-lines'
export {
  moneyClient,
  OPTIONAL_WORK_ORDER_COLUMNS,
  WORK_ORDER_ACCEPTANCE_VIA,
  WORK_ORDER_ORDER_TYPES,
  WORK_ORDER_ORIGINS,
  WORK_ORDER_STATUSES,
  type WorkOrder,
  type WorkOrderContext,
  WorkOrderError,
  type WorkOrderStatus,
} from '@/domain/orders/order/work-order-record'
export {
  ACCEPTANCE_EVIDENCE_FIELDS,
  assertWorkOrderTransition,
  hasRecordedAcceptance,
  sanitiseWorkOrderPatch,
  WORK_ORDER_EDITABLE_FIELDS,
  type WorkOrderPatch,
} from '@/domain/orders/order/work-order-rules'
export { type IssueResult, issueWorkOrderOrTender, type RecipientResult } from '@/domain/orders/sending/issue-order'
export type { IssueContext, IssueInput } from '@/domain/orders/sending/issue-package'
export { companyByEmail, type IssueRecipient, resolvePartner } from '@/domain/orders/sending/issue-partner'
export { type ResendInput, type ResentSend, resendWorkOrderSend } from '@/domain/orders/sending/resend-send'
export {
  composeSendEmail,
  type SendEmail,
  type SendEmailInput,
  tenderRefFromToken,
  workOrderEmailSubject,
  workOrderEmailText,
} from '@/domain/orders/sending/send-email'
export type { SendEmailContent } from '@/domain/orders/sending/send-email-content'
export { renderScopeHtml, workOrderEmailHtml } from '@/domain/orders/sending/send-email-html'
export {
  AWAITING_REPLY_STATUSES,
  checkSendStatusChange,
  isCancelledSendStatus,
  isLiveSendStatus,
  isSendStatus,
  LIVE_SEND_STATUSES,
  SEND_STATUSES,
  SETTLED_SEND_STATUSES,
  type SendStatus,
  statusAfterInboundReply,
} from '@/domain/orders/tender-rounds/send-statuses'
export { tenderCancelledEmail, tenderUnsuccessfulEmail } from '@/domain/orders/tender-rounds/tender-notice-emails'
export {
  currentRevision,
  defaultRevisionNote,
  describeRevisionChanges,
  quoteRevisionStatus,
  type RevisionChanges,
  revisionPricedOn,
  summariseTenderRevision,
} from '@/domain/orders/tender-rounds/tender-revisions'
export {
  type CancelCheck,
  checkCancelRound,
  checkCancelSend,
  describeTenderDuplicate,
  findTenderDuplicates,
  groupTenderRounds,
  groupTenderSections,
  sameTenderRecipient,
  type TenderDuplicate,
  type TenderRound,
  type TenderSection,
  tenderSectionKey,
} from '@/domain/orders/tender-rounds/tender-rounds'
export { buildSentAttachments, loadProjectTenderSends } from '@/domain/orders/tender-rounds/tender-sends'
export { type AppliedVariation, applyWorkOrderVariation } from '@/domain/orders/variations/apply-order-variation'
export {
  listWorkOrderVariations,
  SUBCONTRACTOR_VARIATION_REASONS,
  variationLabel,
  variationTotals,
  WORK_ORDER_VARIATION_REASON_LABELS,
  WORK_ORDER_VARIATION_REASONS,
  WORK_ORDER_VARIATION_REQUEST_DOORS,
  WORK_ORDER_VARIATION_STATUSES,
  type WorkOrderVariation,
} from '@/domain/orders/variations/order-variation-record'
export {
  approveWorkOrderVariation,
  type NewWorkOrderVariation,
  proposeWorkOrderVariation,
  rejectWorkOrderVariation,
  withdrawWorkOrderVariation,
} from '@/domain/orders/variations/work-order-variations'
export { WON_PROJECT_STATUSES } from '@/domain/projects/won-statuses'
export {
  askForRaised,
  type Commitment,
  type DeferredCommitments,
  raiseDeferredCommitments,
  raiseTenderCommitment,
} from '@/domain/tenders/award-commitments'
export { type AwardContext, awardIdentityWarningsFor } from '@/domain/tenders/award-steps'
export { type AwardInput, type AwardResult, awardTender } from '@/domain/tenders/award-tender'
export { AwardError, type AwardTerms, termFields } from '@/domain/tenders/award-terms'
export { type CancelledTenders, cancelTenderRound, cancelTenderSend } from '@/domain/tenders/cancel-tenders'
export {
  chaseDueDate,
  chaseEmailBody,
  chaseSmsText,
  chaseSubject,
  DOUBLE_CHASE_HOURS,
  firstName,
  greetingName,
  reissueDrawingsEmail,
  tooSoonToChase,
} from '@/domain/tenders/chase-texts'
export { type DeclineInput, type DeclineResult, declineTender } from '@/domain/tenders/decline-tender'
export { stampFirstResponse } from '@/domain/tenders/first-response'
export { type IssueOrderAsk, issueOrderAskForAward } from '@/domain/tenders/issue-order-ask'
export { type RevisedTender, type ReviseTenderInput, reviseTenderSend } from '@/domain/tenders/revise-tender'
export { addTendererToRound, TENDER_ROUND_ERROR_HTTP, TenderRoundError } from '@/domain/tenders/round-operations'
export { awardedCarryPrice, computeTenderCarry } from '@/domain/tenders/tender-carry'
export {
  NOTIFIABLE_SEND_STATUSES,
  notifyUnsuccessfulTenderers,
  planUnsuccessfulNotices,
  type UnsuccessfulNotices,
} from '@/domain/tenders/unsuccessful-notices'
export { type CostCode, resolveCostCode } from '@/domain/variations/cost-code-match'
export {
  type ContractLine,
  type EstimateChange,
  lineInContract,
  type PricingContext,
  pricedPatch,
  recomputeLineAmounts,
  snapshotLine,
  VARIATION_LINE_FIELDS,
  type VariationLine,
  variationLinesForChange,
} from '@/domain/variations/estimate-variation-lines'
export {
  costAndSell,
  isItemLines,
  MARGIN_BASES,
  type MarginBasis,
  planVariationLines,
  resolveMarginBasis,
  VARIATION_LINE_COST_TYPES,
  type VariationItemLine,
  type VariationPlan,
  variationBudgetGroups,
  variationLineColumns,
} from '@/domain/variations/plan-variation-lines'
export {
  DEFAULT_PLACEMENT_THRESHOLD,
  filingGroupOf,
  type PlacementQuestion,
  type Placer,
  type PlacerAnswer,
  placementQuestion,
  placementReason,
  placeWithPlacer,
  rankFilingChoices,
} from '@/domain/variations/variation-filing'
export { blendedMarginPct } from '@/domain/variations/variation-money'
export { composeVariationNotice, type VariationNotice } from '@/domain/variations/variation-notice'
export {
  derivedLineCode,
  itemsByTradeLine,
  type Placement,
  type PlacementGroup,
  placeGroup,
  placementGroups,
  placeVariationGroups,
  sectionCodesByLine,
  tradeLinesOf,
  variationOwnLines,
} from '@/domain/variations/variation-placement'
export {
  describeVariationLines,
  mergeIntoDraftVariation,
  proposeVariationFromEstimate,
  splitForLine,
  storedVariationLine,
  summariseVariationLines,
  type VariationProposal,
  type VariationSummary,
  variationMoneyFields,
} from '@/domain/variations/variation-summary'

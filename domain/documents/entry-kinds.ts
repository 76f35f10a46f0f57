import {
  APPROVAL_FORM,
  CERTIFICATE_FORM,
  CLIENT_ACCEPTANCE_FORM,
  COMPLIANCE_FORM,
  HANDOVER_FORM,
  SECURITY_FORM,
  VARIATION_FORM,
} from '@/domain/documents/contract-entry-forms'
import type { EntryKind } from '@/domain/documents/document-kinds'
import type { EntryForm } from '@/domain/documents/entry-form'
import {
  BILL_FORM,
  CREDIT_NOTE_FORM,
  DEPOSIT_INVOICE_FORM,
  LEVY_NOTICE_FORM,
  PAYMENT_SCHEDULE_FORM,
  RECEIPT_FORM,
  REMITTANCE_FORM,
  SUBCONTRACTOR_CLAIM_FORM,
  SUPPLIER_STATEMENT_FORM,
} from '@/domain/documents/money-entry-forms'
import {
  DAYWORK_DOCKET_FORM,
  DEFECT_LIST_FORM,
  DELIVERY_DOCKET_FORM,
  INCIDENT_REPORT_FORM,
  INSPECTION_REPORT_FORM,
  MINUTES_FORM,
  TIMESHEET_FORM,
} from '@/domain/documents/site-entry-forms'

/** The entry form of each document kind that has one, in the order in which they are offered. */
export const ENTRY_KINDS: Readonly<Record<EntryKind, EntryForm>> = {
  supplier_invoice: BILL_FORM,
  receipt: RECEIPT_FORM,
  credit_note: CREDIT_NOTE_FORM,
  supplier_statement: SUPPLIER_STATEMENT_FORM,
  deposit_invoice: DEPOSIT_INVOICE_FORM,
  levy_notice: LEVY_NOTICE_FORM,
  delivery_docket: DELIVERY_DOCKET_FORM,
  daywork_docket: DAYWORK_DOCKET_FORM,
  timesheet: TIMESHEET_FORM,
  subbie_claim: SUBCONTRACTOR_CLAIM_FORM,
  payment_schedule: PAYMENT_SCHEDULE_FORM,
  remittance: REMITTANCE_FORM,
  security: SECURITY_FORM,
  variation_instruction: VARIATION_FORM,
  client_acceptance: CLIENT_ACCEPTANCE_FORM,
  approval: APPROVAL_FORM,
  certificate: CERTIFICATE_FORM,
  inspection_report: INSPECTION_REPORT_FORM,
  compliance: COMPLIANCE_FORM,
  incident_report: INCIDENT_REPORT_FORM,
  defect_list: DEFECT_LIST_FORM,
  minutes: MINUTES_FORM,
  handover_doc: HANDOVER_FORM,
}

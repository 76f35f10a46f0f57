import { isOneOf } from '@/domain/shared/lists'
import { asText } from '@/domain/shared/texts'

/** The areas of a job and of the firm, in the order in which they are shown. `page` is the job's page for it. */
export const TASK_AREAS = [
  { key: 'estimate', label: 'Estimate', phase: 'estimating', page: 'estimate' },
  { key: 'scope', label: 'Scope', phase: 'estimating', page: 'scope' },
  { key: 'tenders', label: 'Tenders', phase: 'estimating', page: 'tenders' },
  { key: 'drawings', label: 'Drawings & RFIs', phase: 'estimating', page: 'drawings' },
  { key: 'documents', label: 'Contracts & documents', phase: 'estimating', page: 'documents' },
  { key: 'variations', label: 'Variations', phase: 'delivery', page: 'variations' },
  { key: 'programme', label: 'Programme', phase: 'delivery', page: 'programme' },
  { key: 'contractors', label: 'Subcontractors', phase: 'delivery', page: 'subcontractors' },
  { key: 'orders', label: 'Purchase orders', phase: 'delivery', page: 'work_orders' },
  { key: 'build', label: 'Site', phase: 'delivery', page: 'site' },
  { key: 'handover', label: 'Defects & handover', phase: 'delivery', page: 'handover' },
  { key: 'money', label: 'Money', phase: 'money', page: 'costs' },
  { key: 'communications', label: 'Comms', phase: 'comms', page: 'comms' },
  { key: 'admin', label: 'Admin', phase: 'other', page: null },
  { key: 'integrations', label: 'Integrations', phase: 'other', page: null },
  { key: 'general', label: 'General', phase: 'other', page: null },
] as const

export type TaskArea = (typeof TASK_AREAS)[number]
export type TaskCategory = TaskArea['key']

export const TASK_CATEGORIES: readonly TaskCategory[] = TASK_AREAS.map((area) => area.key)

const GENERAL = TASK_AREAS[15]

/** A category that isn't known counts as general. */
export function taskArea(category: unknown): TaskArea {
  const key = asText(category)
  return TASK_AREAS.find((area) => area.key === key) ?? GENERAL
}

export const isTaskCategory = (value: unknown): value is TaskCategory => isOneOf(TASK_CATEGORIES, value)

export const taskAreaOrder = (category: unknown): number => TASK_AREAS.indexOf(taskArea(category))

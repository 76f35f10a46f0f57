import { isOneOf } from '@/domain/shared/lists'
import { asText } from '@/domain/shared/texts'

/** What a notice in somebody's inbox is about. */
export const NOTIFICATION_CATEGORIES = ['integration', 'finance', 'project', 'crm', 'comms', 'automation'] as const
export type NotificationCategory = (typeof NOTIFICATION_CATEGORIES)[number]

export const NOTIFICATION_CATEGORY_LABELS: Readonly<Record<NotificationCategory, string>> = {
  integration: 'Integrations',
  finance: 'Finance',
  project: 'Projects',
  crm: 'CRM',
  comms: 'Messages',
  automation: 'Automations',
}

export const isNotificationCategory = (value: unknown): value is NotificationCategory =>
  isOneOf(NOTIFICATION_CATEGORIES, value)

/** The first word of a notice's type gives its category: "finance.key_detail.changed" is filed under finance. */
const CATEGORY_OF = new Map<string, NotificationCategory>([
  ['integration', 'integration'],
  ['finance', 'finance'],
  ['billing', 'finance'],
  ['org', 'finance'],
  ['crm', 'crm'],
  ['comm', 'comms'],
  ['project', 'project'],
  ['programme', 'project'],
  ['closeout', 'project'],
  ['compliance', 'project'],
  ['joinery', 'project'],
  ['ops', 'project'],
  ['track_record', 'project'],
  ['trackRecord', 'project'],
])

export const notificationCategory = (type: unknown): NotificationCategory =>
  CATEGORY_OF.get(asText(type).split('.', 1)[0] ?? '') ?? 'automation'

import { isRecord } from '@/domain/shared/schema'
import { asText, cutText, textOf } from '@/domain/shared/texts'
import { addDays } from '@/domain/tasks/dates'
import type { ChecklistItem } from '@/domain/tasks/record'

/*
 * The teams that a firm is offered for its office work, and lists of tasks for an occasion that comes again and again:
 * a new hire, a leaver, a new vehicle. A template becomes tasks with days and owners when the occasion is there.
 */

export interface TaskTemplateItem {
  title: string
  /** Days after the occasion, 0 to 365. */
  offset_days: number
  /** The team's lead, or the person whom the occasion is about. */
  owner: 'lead' | 'subject' | null
  checklist: string[]
  requires_evidence: boolean
  /** A country ("AU") or a region of it ("AU-QLD"); null for everywhere. */
  jurisdiction: string | null
}

export interface StarterTeam {
  key: string
  name: string
  description: string
}

export interface TaskTemplate extends StarterTeam {
  /** The key of a starter team. */
  team: string
  items: readonly TaskTemplateItem[]
}

export const TASK_STARTER_TEAMS: readonly StarterTeam[] = [
  {
    key: 'admin',
    name: 'Admin & Compliance',
    description: 'Insurances, licences, registrations and the company paperwork.',
  },
  { key: 'accounts', name: 'Accounts', description: 'Bills, pay runs, debtors and the books.' },
  { key: 'sales', name: 'Sales & Marketing', description: 'Enquiries, quotes out and following them up.' },
  { key: 'people', name: 'People', description: 'Hiring, onboarding, tickets and leavers.' },
  { key: 'fleet', name: 'Workshop & Fleet', description: 'Vehicles, plant, tools and the workshop.' },
]

const item = (
  title: string,
  offset_days: number,
  owner: TaskTemplateItem['owner'],
  more: Partial<TaskTemplateItem> = {},
): TaskTemplateItem => ({
  title,
  offset_days,
  owner,
  checklist: [],
  requires_evidence: false,
  jurisdiction: null,
  ...more,
})

export const TASK_STARTER_TEMPLATES: readonly TaskTemplate[] = [
  {
    key: 'onboarding',
    team: 'people',
    name: 'New-hire onboarding',
    description: 'From signed offer to the end of their first fortnight.',
    items: [
      item('Employment contract signed and filed', 0, 'lead', { requires_evidence: true }),
      item('TFN declaration, super choice and bank details', 1, 'lead', {
        jurisdiction: 'AU',
        checklist: ['TFN declaration', 'Super choice form', 'Bank details', 'Emergency contact'],
      }),
      item('Starter checklist or P45, right to work, pension and bank details', 1, 'lead', {
        jurisdiction: 'UK',
        checklist: [
          'Starter checklist or P45',
          'Right to work checked',
          'Pension auto-enrolment',
          'Bank details',
          'Emergency contact',
        ],
      }),
      item('Collect white card and tickets', 2, 'subject', {
        requires_evidence: true,
        jurisdiction: 'AU',
        checklist: ['White card', 'Driver licence', 'High-risk work licences', 'First aid'],
      }),
      item('Collect CSCS card and tickets', 2, 'subject', {
        requires_evidence: true,
        jurisdiction: 'UK',
        checklist: ['CSCS card', 'Driving licence', 'Plant and access tickets', 'First aid'],
      }),
      item('Set up Tarnel login, phone and email', 2, 'lead', {
        checklist: ['Invite to Tarnel', 'Email account', 'Phone / SIM', 'Site sign-in PIN'],
      }),
      item('Company induction and safety policies', 3, 'lead', { requires_evidence: true }),
      item('PPE and tool issue', 3, 'lead', {
        checklist: ['Boots', 'Hi-vis', 'Hard hat', 'Eye and ear protection', 'Tool register signed'],
      }),
      item('Two-week check-in', 14, 'lead'),
    ],
  },
  {
    key: 'offboarding',
    team: 'people',
    name: 'Leaver offboarding and handover',
    description: 'Nothing they own is left without an owner.',
    items: [
      item('Reassign every open task they own', 0, 'lead'),
      item('Return keys, cards, tools, phone and vehicle', 0, 'lead', {
        checklist: ['Keys and access cards', 'Tools against the register', 'Phone', 'Vehicle and fuel card'],
      }),
      item('Remove access: Tarnel, email, Xero and supplier accounts', 0, 'lead'),
      item('Final pay, leave payout and separation certificate', 7, null, {
        requires_evidence: true,
        jurisdiction: 'AU',
      }),
      item('Final pay, holiday pay and P45', 7, null, { requires_evidence: true, jurisdiction: 'UK' }),
    ],
  },
  {
    key: 'new_vehicle',
    team: 'fleet',
    name: 'New vehicle into the fleet',
    description: 'Registered, insured, kitted out and on the service cycle.',
    items: [
      item('Register and insure the vehicle', 0, 'lead', { requires_evidence: true }),
      item('Fit-out: racking, first aid kit, fire extinguisher', 7, 'lead', {
        checklist: ['Racking', 'First aid kit', 'Fire extinguisher', 'Signage'],
      }),
      item('Set up repeating tasks for its registration renewal and servicing', 7, 'lead'),
    ],
  },
  {
    key: 'new_subcontractor',
    team: 'admin',
    name: 'New subcontractor set-up',
    description: 'The paperwork before they start on a job.',
    items: [
      item('ABN, licence and bank details checked', 0, 'lead', { requires_evidence: true, jurisdiction: 'AU' }),
      item('Verified with HMRC for CIS, and bank details checked', 0, 'lead', {
        requires_evidence: true,
        jurisdiction: 'UK',
      }),
      item('Certificates of currency: public liability and workers comp', 0, 'lead', {
        requires_evidence: true,
        jurisdiction: 'AU',
      }),
      item('Insurance certificates: public liability and employer’s liability', 0, 'lead', {
        requires_evidence: true,
        jurisdiction: 'UK',
      }),
      item('SWMS received and reviewed', 2, 'lead', { requires_evidence: true, jurisdiction: 'AU' }),
      item('RAMS received and reviewed', 2, 'lead', { requires_evidence: true, jurisdiction: 'UK' }),
      item('Subcontract agreement signed', 2, 'lead', { requires_evidence: true }),
    ],
  },
]

/** Finds a starter team by its key or its name. */
export function taskStarterTeam(value: unknown): StarterTeam | null {
  const wanted = textOf(value).toLowerCase()
  return TASK_STARTER_TEAMS.find(({ key, name }) => key === wanted || name.toLowerCase() === wanted) ?? null
}

const MOST_ITEMS = 40
const MOST_CHECKS = 30
const LONGEST_TEXT = 300

const shortText = (value: unknown): string => cutText(textOf(value), LONGEST_TEXT)

/** The items of a template that a firm wrote itself. */
export function cleanTemplateItems(items: unknown): TaskTemplateItem[] {
  if (!Array.isArray(items)) return []
  return items.slice(0, MOST_ITEMS).flatMap((entry: unknown): TaskTemplateItem[] => {
    const title = isRecord(entry) && shortText(entry.title)
    if (!title) return []
    const { owner, checklist, jurisdiction } = entry
    return [
      {
        title,
        offset_days: Math.min(365, Math.max(0, Math.round(Number(asText(entry.offset_days))) || 0)),
        owner: owner === 'lead' || owner === 'subject' ? owner : null,
        checklist: Array.isArray(checklist) ? checklist.map(shortText).filter(Boolean).slice(0, MOST_CHECKS) : [],
        requires_evidence: entry.requires_evidence === true,
        jurisdiction: (typeof jurisdiction === 'string' && jurisdiction.trim().toUpperCase()) || null,
      },
    ]
  })
}

export interface TemplateOccasion {
  country?: string | null
  today: string
  leadUserId?: string | null
  subjectUserId?: string | null
}

export interface ExpandedTask {
  title: string
  due_date: string
  assignee_user_id: string | null
  checklist: ChecklistItem[]
  requires_evidence: boolean
}

export function expandTaskTemplate(
  items: readonly (Pick<TaskTemplateItem, 'title'> & Partial<TaskTemplateItem>)[],
  { country, today, leadUserId, subjectUserId }: TemplateOccasion,
): ExpandedTask[] {
  const here = (country ?? '').toUpperCase()
  const owners = { lead: leadUserId, subject: subjectUserId }
  return items
    .filter(({ jurisdiction: place }) => !place || (here && (place === here || place.startsWith(`${here}-`))))
    .map(({ title, offset_days, owner, checklist = [], requires_evidence }, position) => ({
      title,
      due_date: addDays(today, Math.max(0, Math.round(offset_days ?? 0))),
      assignee_user_id: (owner && owners[owner]) || null,
      checklist: checklist.map((text, index) => ({ id: `c${position}-${index}`, text, done: false })),
      requires_evidence: Boolean(requires_evidence),
    }))
}

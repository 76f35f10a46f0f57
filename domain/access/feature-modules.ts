/*
 * A firm works with the core (projects, tasks, estimates, contacts, its own settings) and a chosen set of feature
 * modules. This is the catalogue of the modules, and the rule that says which of them one person has.
 */

interface ModuleEntry {
  /** The module's key, which is also the area of its permissions: `crm.send` belongs to `crm`. */
  key: string
  label: string
  /** The heading under which editors list it. */
  group: string
  /** What the module gives. */
  blurb: string
  /** What a firm does without when it is off. */
  tradeoff: string
  /** A member whose grants name no module has this one. */
  defaultOn?: boolean
  /** Offered in launch mode. */
  launchReady?: boolean
  onboarding?: boolean
  chatFollowsModule?: boolean
}

const CATALOGUE = [
  {
    key: 'rate-book',
    label: 'Rate Book',
    group: 'Estimating',
    blurb: 'Reusable line items and unit rates',
    tradeoff: "Can't seed rates from P&L or reuse line items",
    defaultOn: true,
    launchReady: true,
    onboarding: true,
  },
  {
    key: 'templates',
    label: 'Templates',
    group: 'Estimating',
    blurb: 'Reusable estimate templates for common jobs',
    tradeoff: 'No estimate templates',
    onboarding: true,
  },
  {
    key: 'productivity-rates',
    label: 'Productivity',
    group: 'Estimating',
    blurb: 'Labour productivity benchmarks',
    tradeoff: 'No labour productivity benchmarks',
    launchReady: true,
    onboarding: true,
  },
  {
    key: 'portfolio',
    label: 'Portfolio',
    group: 'Planning',
    blurb: 'Every live job on one programme timeline',
    tradeoff: 'No cross-job programme timeline',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'programme',
    label: 'Programme',
    group: 'Planning',
    blurb: 'Construction programme / Gantt per project',
    tradeoff: 'No programme or Gantt scheduling',
    defaultOn: true,
    launchReady: true,
    onboarding: true,
  },
  {
    key: 'job-costs',
    label: 'Job Costs',
    group: 'Project',
    blurb: 'Track actual costs against the estimate',
    tradeoff: 'No job cost tracking',
    launchReady: true,
  },
  {
    key: 'variations',
    label: 'Variations',
    group: 'Project',
    blurb: 'Contract variations and their status',
    tradeoff: 'No variations register',
    launchReady: true,
  },
  {
    key: 'drawings',
    label: 'Drawings & RFIs',
    group: 'Project',
    blurb: 'Drawings register and RFIs',
    tradeoff: 'No drawings or RFIs',
    launchReady: true,
  },
  {
    key: 'defects',
    label: 'Defects',
    group: 'Project',
    blurb: 'Defect / punch list at handover',
    tradeoff: 'No defect tracking',
    launchReady: true,
  },
  {
    key: 'maintenance',
    label: 'Maintenance',
    group: 'Project',
    blurb: 'Maintenance, defects, warranty and small-works requests clients log on the portal',
    tradeoff: 'No maintenance inbox or client maintenance portal',
    launchReady: true,
  },
  {
    key: 'design',
    label: 'Design',
    group: 'Project',
    blurb: '3D designs — joinery, pods, stairs, decks, pergolas — and the house-frame designer',
    tradeoff: 'No 3D designer or frame designer (the floor plan stays)',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'joinery',
    label: 'Manufacturing',
    group: 'Project',
    blurb: 'Manufacturing — production board, shop drawings, BOM, delivery and install',
    tradeoff: 'No manufacturing production',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'documents',
    label: 'Documents',
    group: 'Work',
    blurb: 'Central store for plans, specs, and contracts',
    tradeoff: 'No shared document store',
    defaultOn: true,
    launchReady: true,
    onboarding: true,
  },
  {
    key: 'document-studio',
    label: 'Document Studio',
    group: 'Work',
    blurb:
      'Design the documents AND emails your business sends — one template per type, used for every PDF Tarnel generates and every message it mails',
    tradeoff: 'Documents and emails go out on the stock layouts',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'workshop',
    label: 'Workshop',
    group: 'Work',
    blurb: 'Cross-project joinery production floor',
    tradeoff: 'No workshop production view',
    launchReady: true,
  },
  {
    key: 'automation',
    label: 'Automations',
    group: 'Work',
    blurb: 'Agentic automation packs across the journey',
    tradeoff: 'No automation library',
    launchReady: true,
  },
  {
    key: 'scratchpads',
    label: 'Scratchpads',
    group: 'Work',
    blurb:
      'Report pages the assistant builds — cashflow, profitability, claims ageing, programme — with charts and tables you can share',
    tradeoff: 'Analysis stays in the chat as text',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'inspections',
    label: 'Inspections',
    group: 'Work',
    blurb: 'Building-inspection assessments — compliance review, condition & RFI reports',
    tradeoff: 'No inspection assessments',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'forms',
    label: 'Forms',
    group: 'Work',
    blurb: 'Custom forms — checklists, inspections, ITPs, permits, toolbox meetings, registers',
    tradeoff: 'No custom forms or registers',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'ai-adaptations',
    label: 'AI Adaptions',
    group: 'Work',
    blurb: 'Personal, team, and per-project AI tweaks',
    tradeoff: 'No AI adaptation controls',
  },
  {
    key: 'crm',
    label: 'CRM',
    group: 'People',
    blurb: 'Leads and quotes, and clients in Contacts',
    tradeoff: 'No lead pipeline, and no clients in Contacts',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'teams',
    label: 'Teams',
    group: 'People',
    blurb: 'Squads, profiles, and role management',
    tradeoff: 'No squad structure or role management',
    launchReady: true,
  },
  {
    key: 'crew',
    label: 'Crew Roster',
    group: 'People',
    blurb: 'Schedule day labour across jobs',
    tradeoff: 'No day-labour scheduling',
    launchReady: true,
  },
  {
    key: 'subcontractors',
    label: 'Subcontractors',
    group: 'People',
    blurb: 'Subcontractors in Contacts, tenders and purchase orders',
    tradeoff: 'No subcontractors in Contacts, no tenders or purchase orders',
    launchReady: true,
  },
  {
    key: 'timesheets',
    label: 'Timesheets',
    group: 'People',
    blurb: 'Actual hours worked per crew, per project',
    tradeoff: 'No timesheet tracking',
    launchReady: true,
  },
  {
    key: 'tickets',
    label: 'Tickets & Licences',
    group: 'People',
    blurb: 'Per-worker ticket wallet — white cards, EWP, licences with expiry tracking',
    tradeoff: 'No worker compliance wallet',
    defaultOn: true,
    launchReady: true,
  },
  {
    key: 'locations',
    label: 'Sign-in Locations',
    group: 'People',
    blurb: 'Workshop / office QR sign-in points',
    tradeoff: 'No in-house sign-in locations',
    launchReady: true,
  },
  {
    key: 'comms',
    label: 'Comms',
    group: 'People',
    blurb:
      'The business’s texts and emails: the Comms hub, each job’s texts and filed mail, and sending from the business number and address',
    tradeoff: 'No business texts or email — their own connected mailbox stays theirs',
    launchReady: true,
    chatFollowsModule: true,
  },
  {
    key: 'cashflow',
    label: 'Cashflow',
    group: 'Finance',
    blurb: 'Money, cashflow forecasts, finance reports and the company’s Xero',
    tradeoff: 'No cashflow forecasts',
    launchReady: true,
  },
  {
    key: 'invoices',
    label: 'Invoices',
    group: 'Finance',
    blurb: 'Issue and track client invoices',
    tradeoff: 'No invoicing module',
    launchReady: true,
  },
  {
    key: 'receipts',
    label: 'Receipts',
    group: 'Finance',
    blurb: 'Capture and categorise expense receipts',
    tradeoff: 'No receipt capture',
    launchReady: true,
  },
  {
    key: 'suppliers',
    label: 'Suppliers',
    group: 'Suppliers',
    blurb: 'Suppliers in Contacts, their catalogues and pricing',
    tradeoff: 'No suppliers in Contacts, no supplier catalogues',
    launchReady: true,
  },
] as const satisfies readonly ModuleEntry[]

export type ModuleKey = (typeof CATALOGUE)[number]['key']

export interface FeatureModule extends ModuleEntry {
  key: ModuleKey
}

/** The modules, in the order in which every list shows them. */
export const MODULES: readonly FeatureModule[] = CATALOGUE

const keysOf = (modules: readonly FeatureModule[]): ModuleKey[] => modules.map(({ key }) => key)

export const ALL_MODULE_KEYS: readonly ModuleKey[] = keysOf(MODULES)
export const DEFAULT_ENABLED_MODULES: readonly ModuleKey[] = keysOf(MODULES.filter(({ defaultOn }) => defaultOn))
export const ONBOARDING_MODULE_KEYS: readonly ModuleKey[] = keysOf(MODULES.filter(({ onboarding }) => onboarding))
export const LAUNCH_MODULE_KEYS: readonly ModuleKey[] = keysOf(MODULES.filter(({ launchReady }) => launchReady))

/** The modules that put companies into Contacts. */
export const CONTACTS_MODULES = ['crm', 'subcontractors', 'suppliers'] as const satisfies readonly ModuleKey[]

export const CONTACTS_ROLE_MODULE = {
  client: 'crm',
  subcontractor: 'subcontractors',
  supplier: 'suppliers',
  consultant: 'crm',
  head_contractor: 'crm',
  other: 'crm',
} as const satisfies Record<string, (typeof CONTACTS_MODULES)[number]>

export type ContactsRole = keyof typeof CONTACTS_ROLE_MODULE

const moduleKeys: ReadonlySet<unknown> = new Set(ALL_MODULE_KEYS)
const launchKeys: ReadonlySet<ModuleKey> = new Set(LAUNCH_MODULE_KEYS)

export const isModuleKey = (value: unknown): value is ModuleKey => moduleKeys.has(value)

/** The modules that are on, as a set or as a test. */
export type EnabledModules = ReadonlySet<string> | ((key: ModuleKey) => boolean)

const isOn = (enabled: EnabledModules, key: ModuleKey): boolean =>
  typeof enabled === 'function' ? enabled(key) : enabled.has(key)

export const canSeeContacts = (enabled: EnabledModules): boolean => CONTACTS_MODULES.some((key) => isOn(enabled, key))

export const contactsRolesVisible = (enabled: EnabledModules): ContactsRole[] =>
  (Object.keys(CONTACTS_ROLE_MODULE) as ContactsRole[]).filter((role) => isOn(enabled, CONTACTS_ROLE_MODULE[role]))

interface Membership {
  /** The member's grants: module keys, permission keys, and denials, which name no module. */
  memberModules?: readonly unknown[] | null
  /** Platform staff. */
  siteAdmin: boolean
  /** Everybody but platform staff has only what is ready for launch. */
  launchMode: boolean
}

export function resolveEnabledModules(member: Membership & { isAdmin: boolean }): ModuleKey[] {
  const modules = member.isAdmin ? ALL_MODULE_KEYS : modulesOfMember(member.memberModules ?? [])
  return modules.filter((key) => !member.launchMode || member.siteAdmin || launchKeys.has(key))
}

function modulesOfMember(grants: readonly unknown[]): readonly ModuleKey[] {
  const named = grants.map((grant) => String(grant).split('.', 1)[0]).filter(isModuleKey)
  return named.length > 0 ? [...new Set(named)] : DEFAULT_ENABLED_MODULES
}

export interface ModuleAccess {
  modules: ReadonlySet<ModuleKey>
  can: (key: unknown) => boolean
}

export function composeAccess(member: Membership & { isAdmin: boolean }): ModuleAccess {
  const modules = new Set(resolveEnabledModules({ ...member, isAdmin: member.isAdmin || member.siteAdmin }))
  return { modules, can: (key) => isModuleKey(key) && modules.has(key) }
}

export const resolveAccess = ({ orgRole, ...member }: Membership & { orgRole?: string | null }): ModuleAccess =>
  composeAccess({ ...member, isAdmin: orgRole === 'admin' })

import { describe, expect, test } from 'vitest'
import { DEFAULT_ENABLED_MODULES } from '@/domain/access/feature-modules'
import {
  ADMIN_ONLY_PERMISSION_KEYS,
  ALL_PERMISSION_KEYS,
  defaultAreaPermissions,
  permissionAreaDef,
  permissionDef,
  permissionModule,
  RESTRICTED_PERMISSION_KEYS,
} from '@/domain/access/permission-catalogue'
import {
  can,
  canAny,
  deniedPermissions,
  effectivePermissions,
  grantsFromSelection,
  isGrantKey,
  modulesWithView,
  normaliseGrants,
  permissionRefusal,
  summarisePermissions,
} from '@/domain/access/permissions'

const CORE_DEFAULTS = [
  'projects.view',
  'projects.edit',
  'tasks.view',
  'tasks.edit',
  'estimates.view',
  'estimates.edit',
  'estimates.approve',
  'estimates.send',
  'contacts.view',
  'contacts.edit',
]

const member = { isAdmin: false, siteAdmin: false, launchMode: false }
const heldWith = (...grants: string[]) => effectivePermissions({ ...member, grants })
const inArea = (permissions: Set<string>, area: string) => [...permissions].filter((key) => key.startsWith(`${area}.`))

test('the catalogue', () => {
  expect(new Set(ALL_PERMISSION_KEYS).size).toBe(97)
  expect(ADMIN_ONLY_PERMISSION_KEYS.join(' ')).toBe(
    'contacts.bank_details org.settings job-costs.approve_payment_runs maintenance.limits',
  )
  expect(RESTRICTED_PERMISSION_KEYS.join(' ')).toBe(
    'estimates.unlock_won maintenance.approve_on_behalf joinery.approve workshop.override subcontractors.price_override',
  )
  expect(['crm.send', 'crm', 'projects.edit', 'constructor'].map(permissionModule)).toEqual([
    'crm',
    'crm',
    undefined,
    undefined,
  ])
  expect(() => permissionDef('crm.fly')).toThrow('Unknown permission key: crm.fly')
  expect(permissionAreaDef('toString')).toBeUndefined()
  expect(permissionDef('projects.view')).toEqual({
    key: 'projects.view',
    area: 'projects',
    action: 'view',
    name: 'View',
    does: 'see projects and their records',
    locked: true,
  })
})

describe('what a person may do', () => {
  test('without grants: the defaults of the core and of the modules that are on by default', () => {
    expect([...heldWith()]).toEqual([...CORE_DEFAULTS, ...DEFAULT_ENABLED_MODULES.flatMap(defaultAreaPermissions)])
    expect(heldWith('projects.view').has('forms.send')).toBe(true)
  })

  test.each([
    ['a module gives its defaults', ['crm'], 'crm', ['crm.view', 'crm.edit', 'crm.send']],
    ['one permission gives itself and the right to view', ['crm.send'], 'crm', ['crm.send', 'crm.view']],
    ['also in the core', ['estimates.unlock_won'], 'estimates', ['estimates.unlock_won', 'estimates.view']],
    ['what only admins have is never granted', ['org.settings'], 'org', []],
    ['nor does it narrow its area', ['contacts.bank_details'], 'contacts', ['contacts.view', 'contacts.edit']],
    ['denials are left to the caller', ['crm', '-crm.send'], 'crm', ['crm.view', 'crm.edit', 'crm.send']],
  ])('%s', (_, grants, area, held) => {
    expect(inArea(heldWith(...grants), area)).toEqual(held)
  })

  test('a named module leaves out all others', () => {
    expect([...heldWith('crm')]).toHaveLength(CORE_DEFAULTS.length + 3)
  })

  test('admins hold everything, in launch mode of the modules that are ready', () => {
    expect([...effectivePermissions({ ...member, isAdmin: true })]).toEqual(ALL_PERMISSION_KEYS)
    expect(effectivePermissions({ ...member, isAdmin: true, launchMode: true }).has('templates.view')).toBe(false)
    expect(effectivePermissions({ ...member, siteAdmin: true, launchMode: true }).has('templates.view')).toBe(true)
  })

  test('a client holds nothing, whatever else is said', () => {
    expect(effectivePermissions({ ...member, role: ' Client ', isAdmin: true, siteAdmin: true }).size).toBe(0)
  })
})

describe('a stored list of grants', () => {
  test.each([
    [['-crm.send', '-crm.view', '-crm.edit'], ['-crm']],
    [['-crm.send'], ['-crm.send']],
    [['-org', '-estimates.unlock_won', 'org.settings', 'nonsense', '-'], []],
    [['-subcontractors'], ['-subcontractors']],
    [
      ['-crm.send', 'crm.send', 'tasks.edit', 'forms', 'crm.send'],
      ['forms', 'crm', 'tasks.view', 'tasks.edit', 'crm.view', 'crm.send', '-crm.send'],
    ],
  ])('%j is tidied to %j', (grants, tidy) => {
    expect(normaliseGrants(grants)).toEqual(tidy)
  })

  test.each([
    ['the core defaults leave no trace', CORE_DEFAULTS, []],
    ['a core area with less', CORE_DEFAULTS.filter((key) => key !== 'projects.edit'), ['projects.view']],
    [
      'what only admins have turns no module on',
      ['job-costs.approve_payment_runs'],
      ['projects.view', 'tasks.view', 'estimates.view', 'contacts.view'],
    ],
    ['a module at its defaults', [...CORE_DEFAULTS, 'crm.view', 'crm.edit', 'crm.send'], ['crm']],
    ['a module with less', [...CORE_DEFAULTS, 'crm.edit', 'forms'], ['crm', 'crm.view', 'crm.edit']],
    ['denials stay', ['-crm.send', ...CORE_DEFAULTS], ['-crm.send']],
  ])('from what an admin ticked: %s', (_, selection, grants) => {
    expect(grantsFromSelection(selection)).toEqual(grants)
    expect(grantsFromSelection(new Set(selection))).toEqual(grants)
  })

  test('what may stand in it', () => {
    const entries = ['crm', 'crm.send', '-crm.send', '-crm', '-projects', 'projects', '-', '--crm', null]
    expect(entries.filter(isGrantKey)).toEqual(['crm', 'crm.send', '-crm.send', '-crm', '-projects'])
    expect([...deniedPermissions(['-maintenance', 'crm'])]).toEqual([
      'maintenance.view',
      'maintenance.edit',
      'maintenance.approve_on_behalf',
      'maintenance.limits',
    ])
    expect(deniedPermissions(null).size).toBe(0)
  })
})

test('asking for a permission, or for a module', () => {
  const held = ['crm.view', 'forms.send']
  expect(['crm', 'crm.view', 'crm.edit', 'forms', 'projects'].filter((key) => can(held, key))).toEqual([
    'crm',
    'crm.view',
  ])
  expect(canAny(new Set(held), ['crm.edit', 'forms.send'])).toBe(true)
  expect(modulesWithView(held)).toEqual(['crm'])
})

test('a short summary of what somebody holds', () => {
  expect(summarisePermissions(['org.settings', 'crm.send', 'contacts.edit', 'contacts.view'])).toEqual([
    { area: 'contacts', label: 'Contacts', core: true, actions: ['View', 'Edit'], full: true },
    { area: 'org', label: 'Organisation', core: true, actions: ['Org settings'], full: true },
    { area: 'crm', label: 'CRM', core: false, actions: ['Send quotes'], full: false },
  ])
})

test.each([
  ['nonsense', "You don't have permission to do that. Ask an organisation admin."],
  [
    'contacts.bank_details',
    "Only an organisation admin can change a payee's bank details. Ask an admin on your team to do it.",
  ],
  [
    'crm.send',
    'You don\'t have permission to send quotes to leads. Ask an organisation admin to turn on "CRM → Send quotes" for you under Settings → Team Modules.',
  ],
])('the refusal without %s', (key, message) => {
  expect(permissionRefusal(key)).toBe(message)
})

import { describe, expect, test } from 'vitest'
import {
  ALL_MODULE_KEYS,
  canSeeContacts,
  composeAccess,
  contactsRolesVisible,
  DEFAULT_ENABLED_MODULES,
  LAUNCH_MODULE_KEYS,
  ONBOARDING_MODULE_KEYS,
  resolveAccess,
  resolveEnabledModules,
} from '@/domain/access/feature-modules'

const person = { isAdmin: false, siteAdmin: false, launchMode: false }

test('the sets of modules', () => {
  expect(ALL_MODULE_KEYS).toHaveLength(32)
  expect(LAUNCH_MODULE_KEYS).toHaveLength(30)
  expect(DEFAULT_ENABLED_MODULES.join(' ')).toBe(
    'rate-book portfolio programme design joinery documents document-studio scratchpads inspections forms crm tickets',
  )
  expect(ONBOARDING_MODULE_KEYS.join(' ')).toBe('rate-book templates productivity-rates programme documents')
})

describe('the modules of a person', () => {
  test.each([
    ['a member without grants', {}, DEFAULT_ENABLED_MODULES],
    [
      'one with core and denied permissions only',
      { memberModules: ['projects.view', '-crm'] },
      DEFAULT_ENABLED_MODULES,
    ],
    [
      'one whose grants name modules',
      { memberModules: ['teams.view', 'crm.send', 'crm', '-forms', 'projects.view'] },
      ['teams', 'crm'],
    ],
    ['a member in launch mode with a module not ready', { memberModules: ['templates'], launchMode: true }, []],
    ['an admin', { isAdmin: true, memberModules: ['crm'] }, ALL_MODULE_KEYS],
    ['an admin in launch mode', { isAdmin: true, launchMode: true }, LAUNCH_MODULE_KEYS],
    ['platform staff in launch mode', { isAdmin: true, siteAdmin: true, launchMode: true }, ALL_MODULE_KEYS],
  ])('%s', (_, member, modules) => {
    expect(resolveEnabledModules({ ...person, ...member })).toEqual(modules)
  })

  test('platform staff count as admins; so does the role "admin", as it is written', () => {
    const { siteAdmin, launchMode } = person
    expect(composeAccess({ ...person, siteAdmin: true }).modules.size).toBe(32)
    expect(resolveAccess({ siteAdmin, launchMode, orgRole: 'admin' }).modules.size).toBe(32)
    expect(resolveAccess({ siteAdmin, launchMode, orgRole: 'Admin' }).modules.size).toBe(12)
  })

  test('only modules can be asked for', () => {
    const { can } = composeAccess({ ...person, memberModules: ['crm'] })
    expect(['crm', 'teams', 'projects', 'crm.view', 'constructor'].filter(can)).toEqual(['crm'])
  })
})

test('Contacts shows the roles whose module is on', () => {
  expect(contactsRolesVisible(new Set(['suppliers']))).toEqual(['supplier'])
  expect(contactsRolesVisible((key) => key === 'crm')).toEqual(['client', 'consultant', 'head_contractor', 'other'])
  expect(canSeeContacts(new Set(['subcontractors']))).toBe(true)
  expect(canSeeContacts(new Set(['teams']))).toBe(false)
})

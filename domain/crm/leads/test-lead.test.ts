import { expect, test } from 'vitest'
import { testLeadReason } from '@/domain/crm/leads/test-lead'

test.each([
  ['Test lead 2', 'placeholder'],
  ['Smith - TEST enquiry', 'placeholder'],
  ['new job 12', 'placeholder'],
  ['Untitled!', 'placeholder'],
  ['asdfgh', 'placeholder'],
  ['ABC', 'placeholder'],
  ['zxcvbn', 'keyboard'],
  ['hjkl qwrt', 'keyboard'],
  ['aaaa', 'keyboard'],
  ['sdkfjhse', 'keyboard'],
  ['AB', 'too_short'],
  ['  ', 'too_short'],
  ['12/3', 'too_short'],
  [null, 'too_short'],
  ['Unit 4', null],
  ['Rhythm', null],
  ['BHP', null],
  ['Testers Lane deck', null],
  ['Smith hjkl', null],
])('%j is judged %j', (title, reason) => {
  expect(testLeadReason(title)).toBe(reason)
})

import { expect, test } from 'vitest'
import { appRouteForLink } from '@/domain/notifications/alert-links'
import {
  isRelayPushToken,
  isWebPushSubscription,
  pushText,
  webPushHostAllowed,
} from '@/domain/notifications/push-messages'
import { hourLabel, inQuietHours, minutesUntilQuietEnds } from '@/domain/notifications/quiet-hours'

const A = 'AAAAAAAA-1111-2222-3333-444444444444'
const B = 'bbbbbbbb-1111-2222-3333-444444444444'

test.each([
  [`/crm/leads?view=board&lead=${A}`, `/leads/${A.toLowerCase()}`],
  [`/CRM/leads/${B}?lead=${A}`, `/leads/${B}`],
  [`/crm/leads#&lead=${A}`, '/(tabs)/inbox'],
  ['/crm/leads', '/(tabs)/inbox'],
  [`/projects/${A}/safety?tab=2`, `/project/${A}/site`],
  [`/projects/${A}/Drawings`, `/project/${A}/documents`],
  [`/projects/${A}/programme`, `/project/${A}`],
  [`/projects/${A}/constructor`, `/project/${A}`],
  [`/projects/${A}#diary`, `/project/${A}`],
  [`https://web.test/projects/${A}`, '/(tabs)/inbox'],
  [undefined, '/(tabs)/inbox'],
])('an alert with the link %s opens %s', (link, route) => {
  expect(appRouteForLink(link)).toBe(route)
})

test.each([
  [21, 6, 23, 30, 390],
  [21, 6, 5, 59, 1],
  [21, 6, 6, 0, null],
  [21, 6, 20, 59, null],
  [9, 17, 9, 0, 480],
  [9, 9, 9, 0, null],
  [22, 24, 23, 0, null],
  [null, 6, 3, 0, null],
])('quiet from %s until %s: at %i:%i alerts come in %s minutes', (from, until, hour, minute, left) => {
  const prefs = { quiet_from_hour: from, quiet_until_hour: until }
  expect(inQuietHours(prefs, hour)).toBe(left !== null)
  expect(minutesUntilQuietEnds(prefs, hour, minute)).toBe(left)
})

test('hours as people say them', () => {
  expect([0, 6, 12, 21, 24, -1].map(hourLabel)).toEqual(['12am', '6am', '12pm', '9pm', '12am', '11pm'])
})

test('the text of an alert is one clean line that ends at a word', () => {
  expect(pushText('**Late**:\n  Fit &amp;amp; finish ')).toBe('Late: Fit & finish')
  expect(pushText(`${'a'.repeat(108)} ${'b'.repeat(200)}`)).toBe(`${'a'.repeat(108)} ${'b'.repeat(70)}…`)
  expect(pushText(`${'a'.repeat(108)}, ${'b'.repeat(200)}`)).toBe(`${'a'.repeat(108)}…`)
  expect(pushText('a'.repeat(180))).toHaveLength(180)
  expect(pushText(`${'a'.repeat(178)}👷 on site`)).toBe(`${'a'.repeat(178)}…`)
})

test('only browsers’ own push services are reached', () => {
  const allowed = (address: unknown) => webPushHostAllowed(address)
  expect(allowed('https://fcm.googleapis.com:443/fcm/send/x')).toBe(true)
  expect(allowed('https://wns2.notify.windows.com/w')).toBe(true)
  for (const address of [
    'https://notify.windows.com/w',
    'http://fcm.googleapis.com/x',
    'https://fcm.googleapis.com:8443/x',
    'https://me:secret@fcm.googleapis.com/x',
    'https://fcm.googleapis.com.other.host/x',
    'fcm.googleapis.com',
    null,
  ]) {
    expect(allowed(address)).toBe(false)
  }
  const keys = { p256dh: `${'k'.repeat(87)}=`, auth: 'a'.repeat(22) }
  const endpoint = 'https://web.push.apple.com/x'
  expect(isWebPushSubscription({ endpoint, keys })).toBe(true)
  expect(isWebPushSubscription({ endpoint, keys: { ...keys, auth: 'a+a'.repeat(8) } })).toBe(false)
  expect(isWebPushSubscription({ endpoint })).toBe(false)
})

test('tokens of the push relay', () => {
  expect(['ExponentPushToken[aB-1]', 'ExpoPushToken[a.b]'].every(isRelayPushToken)).toBe(true)
  expect(
    ['ExpoPushToken[]', 'PushToken[a]', 'ExpoPushToken[a]\n', `ExpoPushToken[${'a'.repeat(200)}]`].some(
      isRelayPushToken,
    ),
  ).toBe(false)
})

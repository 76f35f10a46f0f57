import { expect, test } from 'vitest'
import { changesOf } from '@/backend/web/money-basis'

test('of long words all that differs is told, and of those before as much as is needed to know them again', () => {
  const scope = `${'Sheets, flashings and gutters as drawn. '.repeat(3)}Scaffold by`
  const rest = `${'Clean up each day, and leave the site by four. '.repeat(3)}`.trim()
  const changes = (before: string, now: string) =>
    changesOf({
      proposed_on: { amount: 500, scope: before, section: '' },
      shown_on: { amount: 500, scope: now, section: 'Roofing' },
    })
  expect(changes(`${scope} us, and the skip too.`, `${scope} others.`)).toBe(
    'section Roofing, was not set; scope …drawn. Scaffold by others., was …drawn. Scaffold by us, and the skip too.',
  )
  expect(changes(`${scope} us. ${rest}`, `${scope} others. ${rest}`)).toBe(
    'section Roofing, was not set; scope …drawn. Scaffold by others. Clean up each day,…, was …drawn. Scaffold by us. Clean up each day,…',
  )
  // Two changes far apart.
  expect(changes(`${scope} us. ${rest}`, `${scope} others. ${rest} Not on Fridays.`)).toContain(
    `scope …drawn. Scaffold by others. ${rest} Not on Fridays., was …drawn. Scaffold by us. Clean up each day, and`,
  )
  // A passage that stands there twice.
  expect(changes(`${scope} us.`, `${scope} us. ${scope} us.`)).toContain(`by us. ${scope} us., was`)
})

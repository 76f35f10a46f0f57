import { expect, test } from 'vitest'
import { changesOf } from '@/backend/web/money-basis'

test('of long words the part is told in which they differ', () => {
  const scope = `${'Sheets, flashings and gutters as drawn. '.repeat(3)}Scaffold by`
  const changes = changesOf({
    proposed_on: { amount: 500, scope: `${scope} us, and the skip too.`, section: '' },
    shown_on: { amount: 500, scope: `${scope} others.`, section: 'Roofing' },
  })
  expect(changes).toBe(
    'scope …drawn. Scaffold by others., was …drawn. Scaffold by us, and the skip too.; section Roofing, was not set',
  )
})

import { expect, test } from 'vitest'
import { clientQuestionSide, sendIsToClientSide } from './rfi-client-side'

test.each([
  [{ recipient_email: 'ANITA@CARMODY.EXAMPLE ' }, true],
  [{ to_contact_id: 'anita' }, true],
  [{ to_contact_id: 'without e-mail' }, false],
  [{ recipient_email: '', to_contact_id: '' }, false],
  [null, false],
])('%j goes to the client: %s', (send, isTheirs) => {
  const side = clientQuestionSide([
    { email: ' Anita@Carmody.example', contact_id: ' anita ' },
    { email: 'by phone', contact_id: 'without e-mail' },
  ])
  expect(sendIsToClientSide(send, side)).toBe(isTheirs)
})

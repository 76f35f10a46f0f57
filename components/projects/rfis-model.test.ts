import { expect, test } from 'vitest'
import { countOverdue, duePills, EMPTY_RFI, filterRfis, newRfi, type RfiForm, rfiPills } from './rfis-model'

const TODAY = '2026-03-10'

test.each<[Partial<RfiForm>, object]>([
  [{ typedAddressee: ' Council ' }, { to_party: 'Council' }],
  [{ typedAddressee: ' ' }, {}],
  [
    { typedAddressee: 'mar', addressee: { label: 'Marlon', contactId: 'marlon', companyId: 'pelican' } },
    { to_contact_id: 'marlon', to_company_id: 'pelican' },
  ],
  [{ addressee: { label: 'Pelican', contactId: null, companyId: 'pelican' } }, { to_company_id: 'pelican' }],
  [
    { question: ' Why? ', due: 'w2', cost: true },
    { description: 'Why?', response_required_by: '2026-03-24', impact_on_cost: true },
  ],
])('of %j only what was filled in is sent', (form, sent) => {
  const asked = { subject: 'Beam', impact_on_cost: false, impact_on_programme: false, ...sent }
  expect(newRfi({ ...EMPTY_RFI, due: 'none', subject: ' Beam ', ...form }, TODAY)).toEqual(asked)
})

test('withdrawn RFIs stand with the closed ones, and only open ones are overdue', () => {
  const of = (status: string, response_required_by: string | null = null) => ({
    status,
    response_required_by,
    raised_date: TODAY,
  })
  const rfis = [
    of('open', '2026-03-09'),
    of('void', '2026-03-09'),
    of('closed'),
    of('responded', '2026-03-09'),
    of('Open'),
  ]
  expect(rfiPills(rfis).map(({ count }) => count)).toEqual([2, 1, 2, 5])
  expect(filterRfis(rfis, 'closed').map(({ status }) => status)).toEqual(['void', 'closed'])
  expect(countOverdue(rfis, TODAY)).toBe(1)
  expect(duePills(TODAY).at(-1)).toEqual({ id: 'none', label: 'No date' })
})

import { listCompanies, shownCompanies } from '@/components/contacts/directory-model'
import { bench } from '@/scripts/bench'

const companies = () =>
  Array.from({ length: 3_000 }, (_, at) => ({
    id: String(at),
    name: `${at % 2 ? 'Bolt' : 'Acme'} Trades ${at}`,
    roles: ['subcontractor'],
    trade: 'Plumbing',
    phone: `07 3123 ${at}`,
    people: [
      { id: `p${at}`, name: `Person ${at}`, company_id: String(at), is_primary: true, phone: `+61 491 570 ${at}` },
    ],
  }))

bench('3,000 companies made ready for the list', companies, listCompanies)
bench(
  'one more letter in the search of 3,000 companies',
  () => listCompanies(companies()),
  (listed) => shownCompanies(listed, 'subcontractor', '570 29'),
)

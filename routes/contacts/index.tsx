import { router } from 'expo-router'
import { useEffect, useMemo, useRef, useState } from 'react'
import { type ContactCompany, contactsApi } from '@/client/contacts-api'
import { COMPANIES_LISTED } from '@/client/list-limits'
import { CompanyRow } from '@/components/contacts/company-row'
import {
  type CompanyFilter,
  companyFilters,
  listCompanies,
  shownCompanies,
} from '@/components/contacts/directory-model'
import { EmptyState, ErrorState, Header, Loaded, Loading, Screen } from '@/components/ui'
import { SearchList } from '@/components/ui/search-list'
import { useLoad } from '@/components/ui/use-load'

const TYPING_PAUSE_MS = 250

interface Directory {
  companies: readonly ContactCompany[]
  /** Tells one load from the next. */
  load: number
}

const NOTHING: Directory = { companies: [], load: 0 }

/**
 * A search that the directory itself answers, for what a full list leaves out. Asked when the person stops typing, and
 * again when the list was: what was found before that may have changed too.
 */
function useFurtherSearch(search: string, { companies, load }: Directory) {
  const [asked, setAsked] = useState('')
  // Also those of earlier searches, so that no row vanishes while the next letters are looked up.
  const [found, setFound] = useState(NOTHING)
  const wanted = companies.length >= COMPANIES_LISTED ? search.trim() : ''
  useEffect(() => {
    const timer = setTimeout(() => setAsked(wanted), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [wanted])

  const answer = useLoad(
    asked === ''
      ? null
      : async () => {
          const more = await contactsApi.companies({ q: asked })
          setFound((before) => ({ load, companies: [...(before.load === load ? before.companies : []), ...more] }))
          return more.length
        },
    [asked, load],
  )
  const isSearching = wanted !== '' && (wanted !== asked || (answer.data === undefined && answer.error === null))
  return { ...answer, found: found.load === load ? found.companies : NOTHING.companies, isSearching }
}

export default function ContactsScreen() {
  const loads = useRef(0)
  const directory = useLoad(
    async (): Promise<Directory> => ({ companies: await contactsApi.companies(), load: ++loads.current }),
    [],
    { once: true },
  )
  const { companies } = directory.data ?? NOTHING
  const [filter, setFilter] = useState<CompanyFilter>('all')
  const [search, setSearch] = useState('')
  const further = useFurtherSearch(search, directory.data ?? NOTHING)

  const filters = useMemo(() => companyFilters(companies), [companies])
  const listed = useMemo(() => listCompanies([...companies, ...further.found]), [companies, further.found])
  const shown = useMemo(() => shownCompanies(listed, filter, search), [listed, filter, search])

  const empty = () => {
    if (further.isSearching) return <Loading />
    if (further.error !== null) return <ErrorState message={further.error} onRetry={further.reload} />
    const isNarrowed = search !== '' || filter !== 'all'
    return <EmptyState icon="people-outline" title={isNarrowed ? 'Nobody matches' : 'No contacts yet'} />
  }
  return (
    <Screen>
      <Header back eyebrow="directory" title="Contacts" subtitle="Clients, subbies, suppliers" />
      <Loaded from={directory}>
        {() => (
          <SearchList
            placeholder="Name, trade, person or number"
            onSearch={setSearch}
            filters={filters}
            filter={filter}
            onFilter={setFilter}
            items={shown}
            row={CompanyLine}
            from={directory}
            empty={empty()}
          />
        )}
      </Loaded>
    </Screen>
  )
}

const CompanyLine = (company: ContactCompany) => (
  <CompanyRow
    company={company}
    onPress={() => router.push({ pathname: '/contacts/[id]', params: { id: company.id } })}
  />
)

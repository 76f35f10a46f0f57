import { router } from 'expo-router'
import { useEffect, useMemo, useState } from 'react'
import { COMPANY_LIST_CAP, type ContactCompany, contactsApi } from '@/client/contacts-api'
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

/** A search that the directory itself answers, for what a full list leaves out. Asked when the person stops typing. */
function useFurtherSearch(search: string, isListFull: boolean) {
  const [asked, setAsked] = useState('')
  // Also those of earlier searches, so that no row vanishes while the next letters are looked up.
  const [found, setFound] = useState<readonly ContactCompany[]>([])
  const wanted = isListFull ? search.trim() : ''
  useEffect(() => {
    const timer = setTimeout(() => setAsked(wanted), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [wanted])

  const answer = useLoad(
    asked === ''
      ? null
      : async () => {
          const companies = await contactsApi.companies({ q: asked })
          setFound((before) => [...before, ...companies])
          return companies.length
        },
    [asked],
  )
  const isSearching = wanted !== '' && (wanted !== asked || (answer.data === undefined && answer.error === null))
  return { ...answer, found, isSearching }
}

export default function ContactsScreen() {
  const companies = useLoad(() => contactsApi.companies(), [], { once: true })
  const [filter, setFilter] = useState<CompanyFilter>('all')
  const [search, setSearch] = useState('')
  const further = useFurtherSearch(search, (companies.data?.length ?? 0) >= COMPANY_LIST_CAP)

  const filters = useMemo(() => companyFilters(companies.data ?? []), [companies.data])
  const listed = useMemo(
    () => listCompanies([...(companies.data ?? []), ...further.found]),
    [companies.data, further.found],
  )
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
      <Loaded from={companies}>
        {() => (
          <SearchList
            placeholder="Name, trade, person or number"
            onSearch={setSearch}
            filters={filters}
            filter={filter}
            onFilter={setFilter}
            items={shown}
            row={CompanyLine}
            from={companies}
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

import { EmptyState, Header, Screen } from '@/components/ui'

export default function InboxScreen() {
  return (
    <Screen>
      <Header title="Inbox" brand />
      <EmptyState icon="construct-outline" title="Nothing here yet." />
    </Screen>
  )
}

import { EmptyState, Header, Screen } from '@/components/ui'

export default function ChatScreen() {
  return (
    <Screen>
      <Header title="Ask Tarnel" brand />
      <EmptyState icon="construct-outline" title="Nothing here yet." />
    </Screen>
  )
}

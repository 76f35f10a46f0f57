import { EmptyState, Header, Screen } from '@/components/ui'

export default function HomeScreen() {
  return (
    <Screen>
      <Header title="Today" brand />
      <EmptyState icon="construct-outline" title="Nothing here yet." />
    </Screen>
  )
}

import { EmptyState, Header, Screen } from '@/components/ui'

export default function ProjectsScreen() {
  return (
    <Screen>
      <Header title="Projects" brand />
      <EmptyState icon="construct-outline" title="Nothing here yet." />
    </Screen>
  )
}

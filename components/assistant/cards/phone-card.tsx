import { DraftCard } from '@/components/assistant/cards/draft-card'
import { CrateCard, UnitCard } from '@/components/assistant/cards/joinery-cards'
import { CompanyCard, PersonCard } from '@/components/assistant/cards/people-cards'
import { ProjectCard } from '@/components/assistant/cards/project-card'
import { TasksCard } from '@/components/assistant/cards/tasks-card'
import type { BlockOf } from '@/domain/assistant/reply-grammar'

type PhoneCardProps = Pick<BlockOf<'phone-card'>, 'kind' | 'ids' | 'title'>

/** A small live view of a record that the assistant named, with what can be done about it on a phone. */
export function PhoneCard({ kind, ids, title }: PhoneCardProps) {
  const [id = ''] = ids
  switch (kind) {
    case 'tasks':
      return <TasksCard ids={ids} title={title} />
    case 'project':
      return <ProjectCard id={id} />
    case 'contact':
      return <PersonCard id={id} />
    case 'company':
      return <CompanyCard id={id} />
    case 'draft':
      return <DraftCard id={id} />
    case 'unit':
      return <UnitCard id={id} />
    case 'crate':
      return <CrateCard id={id} />
    default:
      return null
  }
}

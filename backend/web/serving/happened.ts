import type { Call } from '@/backend/web/serving/route'

/** When what is being saved has happened: it may have found no signal then. The clock of a phone may be ahead. */
export function happenedAt({ query, backend }: Pick<Call, 'query' | 'backend'>): Date {
  const now = backend.now()
  const told = new Date(query.get('happened_at') ?? '')
  return told < now ? told : now
}

import { normalisedText, type ScopeItem, type ScopeSource } from '@/domain/estimates/scope/scope-model'

/** An item as a save brings it; one without an id is new. */
export type ItemToSave = Partial<ScopeItem> & Pick<ScopeItem, 'kind' | 'text'>

export type MergedItem = ItemToSave & Pick<ScopeItem, 'source' | 'edited' | 'origin_text' | 'sort_order'>

/**
 * What a trade holds after a save. A person's save is the whole list, and marks what the person changed. A drafter's
 * save replaces only what no person has touched, and drafts nothing again that a person has re-worded.
 */
export const mergeTradeItems = (
  existing: readonly ScopeItem[],
  items: readonly ItemToSave[],
  source: ScopeSource,
): MergedItem[] => (source === 'user' ? mergeFromPerson(existing, items) : mergeFromDrafter(existing, items))

function mergeFromPerson(existing: readonly ScopeItem[], items: readonly ItemToSave[]): MergedItem[] {
  const byId = new Map(existing.map((item) => [item.id, item]))
  return items.map((item, position) => {
    const stored = item.id ? byId.get(item.id) : undefined
    const isReworded = !!stored && normalisedText(stored.text) !== normalisedText(item.text)
    const isChanged =
      !stored || isReworded || (stored.decision ?? null) !== (item.decision ?? null) || stored.kind !== item.kind
    return {
      ...item,
      source: isChanged ? 'user' : stored.source,
      edited: isChanged || stored.edited,
      origin_text: isReworded ? stored.origin_text || stored.text : (stored?.origin_text ?? item.origin_text ?? null),
      sort_order: item.sort_order ?? position,
    }
  })
}

function mergeFromDrafter(existing: readonly ScopeItem[], items: readonly ItemToSave[]): MergedItem[] {
  const kept = existing.filter(({ edited }) => edited)
  const taken = new Set(
    kept.flatMap(({ text, origin_text }) => [text, ...(origin_text ? [origin_text] : [])]).map(normalisedText),
  )
  const decided = new Map(
    existing
      .filter(({ kind, decision }) => kind === 'gap' && decision)
      .map(({ text, decision, decision_note }) => [normalisedText(text), { decision, decision_note }]),
  )
  const drafted = items
    .filter(({ text }) => !taken.has(normalisedText(text)))
    .map(({ id: _, ...item }, position): MergedItem => {
      const answer = item.kind === 'gap' ? (decided.get(normalisedText(item.text)) ?? item) : null
      return {
        ...item,
        source: 'ai',
        edited: false,
        origin_text: null,
        decision: answer?.decision ?? null,
        decision_note: answer?.decision_note ?? null,
        sort_order: item.sort_order ?? kept.length + position,
      }
    })
  return [...kept, ...drafted]
}

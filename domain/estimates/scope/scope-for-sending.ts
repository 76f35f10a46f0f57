import { findTrade, type ScopeTrade, scopeSectionKey, undecidedGaps } from '@/domain/estimates/scope/scope-model'
import { loadScope, type ScopeContext } from '@/domain/estimates/scope/scope-store'
import { tradeScopeText } from '@/domain/estimates/scope/scope-texts'
import { approvedScopeSnapshot } from '@/domain/estimates/scope/scope-versions'

export type ScopeForSending =
  | {
      level: 'approved'
      text: string
      trade: ScopeTrade
      versionId: string
      version: number
      tradeStatus: 'approved'
      staleReasons: string[]
    }
  | {
      level: 'draft'
      text: string
      trade: ScopeTrade
      versionId: null
      version: null
      tradeStatus: string
      staleReasons: string[]
    }
  | {
      level: 'none'
      text: null
      trade: null
      versionId: null
      version: null
      tradeStatus: string
      undecidedGaps: number
    }

const nothing = (tradeStatus = 'not_started', gaps = 0): ScopeForSending => ({
  level: 'none',
  text: null,
  trade: null,
  versionId: null,
  version: null,
  tradeStatus,
  undecidedGaps: gaps,
})

/** The text of a trade that may go out: the approved one, else that of a draft which a person has confirmed. */
export async function resolveScopeForSend(
  ctx: ScopeContext,
  sectionName: string,
  sendType?: string,
): Promise<ScopeForSending> {
  try {
    const approved = await approvedScopeSnapshot(ctx)
    const agreed = approved && findTrade(approved.snapshot, sectionName)
    const agreedText = approved && tradeScopeText(approved.snapshot, sectionName, sendType)
    if (agreed && agreedText) {
      const { versionId, version } = approved
      return {
        level: 'approved',
        text: agreedText,
        trade: agreed,
        versionId,
        version,
        tradeStatus: 'approved',
        staleReasons: [],
      }
    }
    const { scope, draft } = await loadScope(ctx)
    const trade = findTrade(draft, sectionName)
    if (!trade) return nothing()
    const { status } = trade
    const text = status === 'confirmed' || status === 'stale' ? tradeScopeText(draft, sectionName, sendType) : null
    if (!text) return nothing(status || undefined, undecidedGaps(trade).length)
    const key = scopeSectionKey(sectionName)
    const staleReasons = (scope?.stale_reasons ?? [])
      .filter((stale) => scopeSectionKey(stale.trade) === key)
      .flatMap(({ reasons }) => reasons)
    return { level: 'draft', text, trade, versionId: null, version: null, tradeStatus: status, staleReasons }
  } catch {
    return nothing()
  }
}

/** The foundation of a house, for screens, `client/` and `backend/`. A file in `domain/` imports the file it needs. */

export {
  DEFAULT_TOLERANCES,
  designFoundation,
  ENGINEER_STALE_FRACTION,
  type EngineerFootingDesign,
  type FoundationDesign,
  type FoundationStatus,
  foundationBasis,
} from '@/domain/foundations/foundation-design'
export { foundationEstimateLines } from '@/domain/foundations/foundation-estimate-lines'
export type { HandoffSection } from '@/domain/foundations/foundation-handoff'
export { type FoundationItem, foundationScene } from '@/domain/foundations/foundation-scene'

import { roundTo } from '@/domain/shared/rounding'

/**
 * Rounds dollars to whole cents for a variation that comes from estimate changes. Half a cent goes away from zero even
 * where the machine holds slightly less than half: 1.005 gives 1.01, and −1.005 gives −1.01. `cents` gives 1.00.
 */
export const variationCents = (value: number): number =>
  Math.round((value + Math.sign(value) * Number.EPSILON) * 100) / 100 + 0

/** The one mark-up on cost that gives the sell price, in percent. Columns that hold it are called `margin_pct`. */
export const blendedMarginPct = (cost: number, sell: number): number =>
  Math.abs(cost) < 0.005 ? 0 : roundTo(((sell - cost) / cost) * 100, 8)

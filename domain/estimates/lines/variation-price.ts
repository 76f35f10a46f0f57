import { resolveMargins, sellFromSplit } from '@/domain/estimates/lines/margins'
import { cents, roundTo } from '@/domain/shared/rounding'

interface RoughCosts {
  labour: number
  materials: number
  subcontractor: number
}

interface JobMargins {
  original_margin_pct: number | null
  labour_margin_pct: number | null
}

/** What a variation's rough costs sell for at the margins of its job, ex GST, and the one margin that this comes to. */
export function priceRoughCosts({ labour, materials, subcontractor }: RoughCosts, job: JobMargins) {
  const cost = { labour, material: materials + subcontractor }
  const margins = resolveMargins(null, { ...job, margin_pct: job.original_margin_pct })
  const price = sellFromSplit(cost, margins)
  const total = cents(cost.labour + cost.material)
  const margin = total !== 0 ? roundTo((price / total - 1) * 100, 8) : margins.material
  return { price: cents(price), margin }
}

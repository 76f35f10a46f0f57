import { isDiscountLine } from '@/domain/estimates/estimate-line-kinds'
import { builtUpCost, type EstimateLineAmounts } from '@/domain/estimates/estimate-records'
import { numberOrNull } from '@/domain/shared/numbers'

/**
 * What a line costs in the job's budget, ex GST and unrounded. Unlike `estimateLineValue` it counts the material and
 * labour amounts before the build-up from rates.
 */
export function estimateLineCost(line: EstimateLineAmounts | null | undefined): number {
  if (!line || isDiscountLine(line)) return 0
  const number = (value: unknown) => numberOrNull(value) ?? 0
  return (
    number(line.total_direct_cost) ||
    number(line.mat_amount) + number(line.labour_amount) ||
    builtUpCost(line) ||
    number(line.total)
  )
}

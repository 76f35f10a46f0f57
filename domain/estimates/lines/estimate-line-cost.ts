import { isDiscountLine } from '@/domain/estimates/lines/estimate-line-kinds'
import { builtUpCost, type EstimateLineAmounts } from '@/domain/estimates/lines/estimate-records'
import { numberOrZero } from '@/domain/shared/numbers'

/**
 * What a line costs in the job's budget, ex GST and unrounded. Unlike `estimateLineValue` it counts the material and
 * labour amounts before the build-up from rates.
 */
export function estimateLineCost(line: EstimateLineAmounts | null | undefined): number {
  if (!line || isDiscountLine(line)) return 0
  return (
    numberOrZero(line.total_direct_cost) ||
    numberOrZero(line.mat_amount) + numberOrZero(line.labour_amount) ||
    builtUpCost(line) ||
    numberOrZero(line.total)
  )
}

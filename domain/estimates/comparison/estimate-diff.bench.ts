import { diffEstimates } from '@/domain/estimates/comparison/estimate-diff'
import type { EstimateVersion } from '@/domain/estimates/comparison/estimate-diff-record'
import { bench } from '@/scripts/bench'
import { editedEstimate } from '@/tests/edited-estimate'

bench(
  'compare two estimates of 5,000 lines with 1,000 edits, moves, splits and merges',
  () => editedEstimate(5_000, 1_000),
  ({ a, b }) => diffEstimates(a, b),
)

const reworded = (version: EstimateVersion): EstimateVersion => ({
  ...version,
  items: version.items?.map((line) => ({ ...line, description: `${line.description} as drawn` })),
})

bench(
  'compare two estimates of 5,000 lines in which every description was reworded',
  () => editedEstimate(5_000, 1_000),
  ({ a, b }) => diffEstimates(a, reworded(b)),
)

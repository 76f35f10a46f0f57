import { expect, test } from 'vitest'
import { priceRoughCosts } from '@/domain/estimates/lines/variation-price'

const job = { original_margin_pct: 20, labour_margin_pct: 30 }

test.each([
  ['labour and materials each at their own margin', { labour: 100, materials: 50, subcontractor: 50 }, 250, 25],
  ['what is left out at the margin that it was sold with', { labour: -100, materials: 0, subcontractor: 0 }, -130, 30],
  ['a swap that costs nothing', { labour: 1914.49, materials: -1049.83, subcontractor: -864.66 }, 191.45, 20],
  ['without costs nothing, at the margin for materials', { labour: 0, materials: 0, subcontractor: 0 }, 0, 20],
])('%s', (_, costs, price, margin) => {
  expect(priceRoughCosts(costs, job)).toEqual({ price, margin })
})

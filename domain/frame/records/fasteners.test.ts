import { expect, test } from 'vitest'
import { fastenerText, mergeFasteners, NAIL, SCREW, scaleFasteners } from '@/domain/frame/records/fasteners'

const nails = (spec: string, qty: number) => ({ kind: 'nail', spec, qty })

test('equal fasteners add up where they first stood, and lines of nothing go', () => {
  const lines = [
    nails(NAIL.n75, 2),
    nails(NAIL.n30, 8),
    nails(NAIL.n75, 2),
    nails(NAIL.n65, 0),
    nails(NAIL.n65, Number.NaN),
  ]
  expect(mergeFasteners(lines)).toEqual([nails(NAIL.n75, 4), nails(NAIL.n30, 8)])
  expect(lines[0]).toEqual(nails(NAIL.n75, 2))
  expect(mergeFasteners([nails('Framing anchor', 1), nails('framing anchor', 1)])).toHaveLength(2)
  expect(mergeFasteners([nails('Strap', 1), { ...nails('Strap', 1), kind: 'strap' }])).toHaveLength(2)
})

test('fasteners as a text', () => {
  const lines = [{ kind: 'screw', spec: SCREW.flange, qty: 3 }, nails(NAIL.n30, 0), nails(NAIL.n75, 0.75)]
  expect(fastenerText(scaleFasteners(lines, 2))).toBe(`6 × ${SCREW.flange}; 1.5 × ${NAIL.n75}`)
  expect(fastenerText([])).toBe('')
})

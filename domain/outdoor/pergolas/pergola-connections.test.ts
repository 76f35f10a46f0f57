import { expect, test } from 'vitest'
import { detailsFor, type JointRequest, pickDetail } from '@/domain/outdoor/pergolas/pergola-connections'
import { PERGOLA_DETAILS } from '@/domain/outdoor/pergolas/pergola-details'

const joint = (given: Partial<JointRequest>) =>
  pickDetail({ id: 'J', kind: 'purlin-rafter', family: 'steel', where: 'Purlins', count: 4, demandUp: 0, ...given })

test.each<[Partial<JointRequest>, string, string]>([
  [{ demandUp: 5 }, 'P1A', 'ok'],
  [{ demandUp: 6 }, 'P1A', 'ok'],
  [{ demandUp: 12 }, 'P1B', 'ok'],
  [{ demandUp: 12.5 }, 'P1B', 'check'],
  [{ family: 'timber', demandUp: 4.6 }, 'PT1B', 'check'],
  [{ kind: 'tie' }, 'P10', 'ok'],
  [{ kind: 'beam-splice', family: 'timber' }, 'P9', 'nominal'],
  [{ kind: 'sheet-purlin', demandUp: 2000 }, 'P0', 'nominal'],
  [{ kind: 'post-base', demandUp: 30 }, 'P7', 'nominal'],
  [{ kind: 'post-base', demandUp: 30, force: 'P7A' }, 'P7A', 'check'],
  [{ kind: 'ledger-wall', demandUp: 6, force: 'P4' }, 'P4', 'check'],
  [{ kind: 'post-base', demandUp: 3, force: 'PT7' }, 'PT7', 'ok'],
  [{ demandUp: 5, force: 'P99' }, 'P1A', 'ok'],
])('%j is made as %s: %s', (given, detail, status) => {
  expect(joint(given)).toMatchObject({ detail, status })
})

test('a joint that no detail carries says by how much, unless the layout has a note', () => {
  const shortfall = (demand: string, capacity: string) =>
    `${demand} kN exceeds the strongest standard detail (${capacity} kN) — the engineer details this joint`
  expect(joint({ demandUp: 12.5 }).note).toBe(shortfall('12.5', '12'))
  expect(joint({ demandUp: 3.456, force: 'PT1' })).toMatchObject({ demandUp: 3.46, note: shortfall('3.5', '1.8') })
  expect(joint({ demandUp: 12.5, note: 'Thrust' })).toMatchObject({ status: 'check', note: 'Thrust' })
  expect(joint({ demandUp: 5 })).not.toHaveProperty('note')
})

test('the fasteners of a joint are its own', () => {
  const { fasteners } = joint({ demandUp: 5 })
  expect(fasteners).toEqual([{ kind: 'screw', spec: '14g-20×22 hex-head self-drilling screw, Class 3', qty: 4 }])
  for (const line of fasteners) line.qty = 0
  expect(joint({ demandUp: 5 }).fasteners[0]?.qty).toBe(4)
})

test('every kind of joint can be made in steel and in timber', () => {
  const kinds = new Set(PERGOLA_DETAILS.map((detail) => detail.kind))
  expect(kinds.size).toBe(12)
  for (const kind of kinds) {
    expect(detailsFor(kind, 'steel'), kind).not.toHaveLength(0)
    expect(detailsFor(kind, 'timber'), kind).not.toHaveLength(0)
  }
})

import { expect, test } from 'vitest'
import { planStair } from '@/domain/outdoor/stairs/plan-stair'
import { stairGaps } from '@/domain/outdoor/stairs/stair-gaps'
import type { StairBrief } from '@/domain/outdoor/stairs/stair-record'

test.each<[string, StairBrief, RegExp[]]>([
  ['straight', {}, []],
  ['dog-leg', { kind: 'half' }, []],
  ['quarter-turn', { kind: 'quarter', use: 'private' }, []],
  ['spiral', { kind: 'spiral' }, []],
  [
    'wide dog-leg',
    { kind: 'half', width: 1900 },
    [
      /^Landing L1: its 150PFC beams .* over 4260 mm at 1\d\d %/,
      /^Landing L1: its floor of 6 mm plate .* over 1900 mm/,
    ],
  ],
  [
    'public stair with treads of grating',
    { tread: { type: 'grating' } },
    [/^Treads: 25 mm grating is too weak for treads over 1000 mm \(\d+ %\)/],
  ],
  ['factory stair with treads of grating', { use: 'industrial' }, []],
  [
    'spiral with open treads',
    { kind: 'spiral', tread: { type: 'checker-plate' } },
    [/^Treads: 6 mm plate is too weak for treads that reach out 917 mm/],
  ],
  ['dog-leg round a wide well', { kind: 'half', landing: { gap: 400 } }, [/^Landing L1: an opening of 300 mm/]],
  [
    'quarter-turn with a landing longer than its second flight is wide',
    { kind: 'quarter', landing: { depth: 1500 } },
    [/^Landing L1: an opening of 270 mm/],
  ],
  ['low dog-leg round a wide well', { kind: 'half', landing: { gap: 400 }, total_rise: 1800 }, []],
  [
    'stair on a spine',
    { stringer: { type: 'mono' } },
    [/^Clear width: .* leaves 900 mm between its rails, 1000 needed/],
  ],
  [
    'stair with open treads on a spine',
    { stringer: { type: 'mono' }, tread: { type: 'timber' }, width: 1100 },
    [/^Open risers on a mono spine leave a 135 opening/],
  ],
  ['stair with open treads between stringers', { tread: { type: 'timber' } }, []],
  ['wider stair on a spine', { stringer: { type: 'mono' }, width: 1100 }, []],
  ['spiral, wide but for its rail', { kind: 'spiral', spiral: { outer_d: 2200 } }, [/^Clear width: .* leaves 956 mm/]],
])('a %s', (_, brief, gaps) => {
  const plan = planStair({ total_rise: 2800, ...brief })
  if ('error' in plan) throw new Error(plan.error)
  expect(stairGaps(plan)).toEqual(gaps.map((gap) => expect.stringMatching(gap)))
})

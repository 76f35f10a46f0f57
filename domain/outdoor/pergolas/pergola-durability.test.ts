import { expect, test } from 'vitest'
import type { MemberFamily } from '@/domain/outdoor/members/member-sections'
import { type DurabilitySite, durabilityFor } from '@/domain/outdoor/pergolas/pergola-durability'

const POST_BASE =
  'Post bases: concrete sloped away from the post, top of pier above finished ground — water must not sit at the post.'

test('steel near the surf', () => {
  expect(durabilityFor({ site: { distanceToSurf: 150 } }, 'steel', false)).toMatchObject({
    category: 'C5',
    screwClass: 'Stainless (304/316) or Class 5',
    notes: [
      'Corrosivity C5 (AS 4312 by distance to breaking surf): Stainless (304/316) or Class 5 screws; Hot-dip galvanised to AS/NZS 4680 + powdercoat (duplex system); seal cut ends and holes.',
      expect.stringMatching(/^Coastal: no Class 3 screws/),
      POST_BASE,
    ],
    bushfire: null,
    balFail: null,
  })
})

test('timber at a site that nobody described', () => {
  expect(durabilityFor({}, 'timber', false).notes).toEqual([
    expect.stringMatching(/^Distance to surf not given/),
    'Corrosivity C2 (AS 4312 by distance to breaking surf): AS 3566 Class 3 screws; H3 treated pine or durability class 1–2 hardwood above ground; seal end grain.',
    POST_BASE,
  ])
})

test.each<[MemberFamily, DurabilitySite, boolean | undefined, RegExp | null]>([
  ['timber', { bal: 'BAL-29' }, true, /^Timber frame within 6 m of a BAL-29 dwelling/],
  ['steel', { bal: 'BAL-29' }, true, null],
  ['timber', { bal: 'BAL-19', distanceToDwelling: 5.9 }, true, null],
  ['steel', { bal: 'BAL-FZ' }, true, /^BAL-FZ: flame zone/],
  ['timber', { bal: 'BAL-FZ' }, true, /^BAL-FZ: flame zone/],
  ['timber', { bal: 'BAL-40', distanceToDwelling: 6 }, false, null],
  ['timber', { bal: 'LOW' }, undefined, null],
])('a %s frame at %j: the level applies: %s', (system, site, applies, failure) => {
  const { bushfire, balFail } = durabilityFor({ site }, system, false)
  expect(bushfire?.applies).toBe(applies)
  expect(balFail).toEqual(failure && expect.stringMatching(failure))
})

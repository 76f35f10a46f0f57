import { expect, test } from 'vitest'
import type { MemberCheck } from '@/domain/outdoor/members/design-check'
import { type MemberSection, sectionsFor } from '@/domain/outdoor/members/member-sections'
import { dedupe, evenly, kneeBraceLeg, size } from '@/domain/outdoor/pergolas/member-sizing'

const POSTS = sectionsFor('steel', 'post')

const holdsFrom = (kgPerM: number) => (section: MemberSection) =>
  ({ section: section.key, status: section.kgPerM >= kgPerM ? 'pass' : 'fail', pinned: false }) as MemberCheck

test('a member gets the first section that holds, or the last one, failing', () => {
  const third = POSTS[2] as MemberSection
  expect(size(POSTS, null, holdsFrom(third.kgPerM))).toMatchObject({
    ok: true,
    check: { status: 'pass', pinned: false },
  })
  expect(size(POSTS, null, holdsFrom(1000))).toMatchObject({
    section: POSTS.at(-1),
    ok: false,
    check: { section: POSTS.at(-1)?.key, status: 'fail' },
  })
})

test('a section that the brief asked for stays, also when it fails', () => {
  const asked = POSTS[0] as MemberSection
  expect(size(POSTS, asked, holdsFrom(1000))).toMatchObject({ section: asked, ok: false, check: { pinned: true } })
})

test('positions, texts and knee braces', () => {
  expect(evenly(0, 6000, 4)).toEqual([0, 2000, 4000, 6000])
  expect(evenly(0, 6000, 1)).toEqual([3000])
  expect(evenly(0, 6000, 0)).toEqual([3000])
  expect(dedupe(['b', '', 'a', null, 'b'])).toEqual(['b', 'a'])
  expect([1500, 2400, 4500, Number.NaN].map(kneeBraceLeg)).toEqual([600, 720, 900, 600])
})

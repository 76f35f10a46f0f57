import { expect, it } from 'vitest'
import { factText, noticeTarget, totalOf } from '@/components/inbox/inbox-model'

const ID = '0a1b2c3d-0000-4000-8000-00000000000f'

it.each([
  [{ thread_id: 't', link: `/projects/${ID}` }, { thread: 't' }],
  [{ link: `/projects/${ID}` }, { project: ID, screen: 'home' }],
  [{ link: `/projects/${ID}/` }, { project: ID, screen: 'home' }],
  [{ link: `/projects/${ID}/tenders` }, { project: ID, screen: 'tenders' }],
  [{ link: `/projects/${ID}/tenders/` }, { page: `/projects/${ID}/tenders/` }],
  [{ link: `/projects/${ID}/budget` }, { page: `/projects/${ID}/budget` }],
  [{ link: `/projects/${ID.toUpperCase()}` }, { page: `/projects/${ID.toUpperCase()}` }],
  [{ link: '' }, null],
  [{}, null],
])('a notice with %o leads to %o', (notice, target) => {
  expect(noticeTarget({ thread_id: null, link: null, ...notice })).toEqual(target)
})

it('adds up amounts, missing ones as nothing', () => {
  expect(totalOf([{ amount: 10.5 }, { amount: null }, { amount: 2 }])).toBe(12.5)
})

it.each([
  ['Claim 3', 'Claim 3'],
  [0, '0'],
  [false, 'false'],
  [null, ''],
  [{}, ''],
])('a fact of %o shows as "%s"', (value, text) => {
  expect(factText(value)).toBe(text)
})

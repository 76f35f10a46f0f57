import { expect, test } from 'vitest'
import {
  cleanTemplateItems,
  expandTaskTemplate,
  TASK_STARTER_TEAMS,
  TASK_STARTER_TEMPLATES,
  taskStarterTeam,
} from '@/domain/tasks/templates'

const itemsOf = (key: string) => TASK_STARTER_TEMPLATES.find((template) => template.key === key)?.items ?? []
const occasion = { today: '2026-03-02', leadUserId: 'lead', subjectUserId: 'hire' }

test('a new hire in Australia', () => {
  const tasks = expandTaskTemplate(itemsOf('onboarding'), { ...occasion, country: 'au' })
  expect(tasks.map(({ title, due_date, assignee_user_id }) => [due_date, assignee_user_id, title])).toEqual([
    ['2026-03-02', 'lead', 'Employment contract signed and filed'],
    ['2026-03-03', 'lead', 'TFN declaration, super choice and bank details'],
    ['2026-03-04', 'hire', 'Collect white card and tickets'],
    ['2026-03-04', 'lead', 'Set up Tarnel login, phone and email'],
    ['2026-03-05', 'lead', 'Company induction and safety policies'],
    ['2026-03-05', 'lead', 'PPE and tool issue'],
    ['2026-03-16', 'lead', 'Two-week check-in'],
  ])
  expect(tasks[2]).toMatchObject({ requires_evidence: true, checklist: { length: 4 } })
  expect(tasks[2]?.checklist[0]).toEqual({ id: 'c2-0', text: 'White card', done: false })
})

test('a place keeps its own items and those for everywhere', () => {
  const items = [
    { title: 'Everywhere' },
    { title: 'Queensland', jurisdiction: 'AU-QLD' },
    { title: 'Austria', jurisdiction: 'AUT' },
  ]
  const titles = (country?: string) => expandTaskTemplate(items, { ...occasion, country }).map(({ title }) => title)
  expect(titles('AU')).toEqual(['Everywhere', 'Queensland'])
  expect(titles()).toEqual(['Everywhere'])
  expect(expandTaskTemplate(items, occasion)[0]).toEqual({
    title: 'Everywhere',
    due_date: '2026-03-02',
    assignee_user_id: null,
    checklist: [],
    requires_evidence: false,
  })
})

test('every starter template belongs to a starter team, and is clean as it stands', () => {
  for (const { team, items } of TASK_STARTER_TEMPLATES) {
    expect(TASK_STARTER_TEAMS.some(({ key }) => key === team)).toBe(true)
    expect(cleanTemplateItems(items)).toEqual(items)
  }
})

test.each([
  ['fleet', 'fleet'],
  [' Fleet ', 'fleet'],
  ['workshop & fleet', 'fleet'],
  ['workshop', undefined],
  ['  ', undefined],
])('the starter team "%s"', (value, key) => {
  expect(taskStarterTeam(value)?.key).toBe(key)
})

test('what a firm wrote itself is cleaned', () => {
  const items = [
    {
      title: ' Sign ',
      offset_days: '3.6',
      owner: 'boss',
      checklist: [' a ', '', 7],
      requires_evidence: 1,
      jurisdiction: ' uk ',
    },
    {
      title: 'Late',
      offset_days: 400,
      owner: 'subject',
      checklist: 'none',
      requires_evidence: true,
      jurisdiction: ' ',
    },
    { title: 'Early', offset_days: -4 },
    { title: ' ' },
    'Text',
    null,
  ]
  const plain = { offset_days: 0, owner: null, checklist: [], requires_evidence: false, jurisdiction: null }
  expect(cleanTemplateItems(items)).toEqual([
    { ...plain, title: 'Sign', offset_days: 4, checklist: ['a', '7'], jurisdiction: 'UK' },
    { ...plain, title: 'Late', offset_days: 365, owner: 'subject', requires_evidence: true },
    { ...plain, title: 'Early' },
  ])
  expect(cleanTemplateItems([...Array(40).fill(null), { title: 'Too far down' }])).toEqual([])
  expect(cleanTemplateItems({ title: 'No list' })).toEqual([])
})

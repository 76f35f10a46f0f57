/*
 * Checks the short texts and counts shown for crews, contacts, tasks and jobs, mostly with
 * incomplete input, where a fallback word must appear instead of a gap.
 */
import { expect, it } from 'vitest'
import { labourLine } from '@/domain/projects/diary-labour'
import { isWon } from '@/domain/projects/project-statuses'
import { initials, prettyNumber } from '@/domain/shared/contact-words'
import { countTaskChips, inTaskChip, taskWhere } from '@/domain/tasks/task-chips'

it.each([
  [[{ company_name: ' ', trade: 'Tiler', headcount: 2 }, { kind: 'own' }], [], 'Tiler ×2, Our crew'],
  [[{ workers: '1' }, 'nobody'], [{ name: 'Sam' }], 'Crew, Crew'],
  [[], [{ name: ' Sam ' }, { name: '' }, null], 'Sam'],
  [null, undefined, ''],
])('on site: %j and %j', (labour, people, line) => expect(labourLine(labour, people)).toBe(line))

// The first and last words give the letters, so the middle one is skipped, and an apostrophe parts
// words too. Without a letter or digit the result is "#".
it.each([
  ['Skylark', 'S'],
  ['Level best Plastering', 'LP'],
  ["O'Brien", 'OB'],
  ['0412 345 678', '06'],
  ['—', '#'],
  ['', '#'],
])('%s has the initials %s', (name, letters) => expect(initials(name)).toBe(letters))

// Only the unspaced mobile number is rewritten; one that already has spaces and a landline stay as
// they are.
it.each([
  ['+61412345678', '0412 345 678'],
  ['+61 412 345 678', '+61 412 345 678'],
  ['+61730001234', '+61730001234'],
])('%s reads %s', (number, pretty) => expect(prettyNumber(number)).toBe(pretty))

it('sorts tasks by where they live', () => {
  const tasks = [
    { project_id: 'p', lead_id: 'l', project: { name: 'Camp Hill' } },
    { lead_id: 'l', lead: { title: 'Deck' } },
    { lead_id: 'l', lead: null },
    { team: { name: 'Site' } },
    {},
  ]
  // A project wins over a lead, and a lead whose row is absent still reads "Lead".
  expect(tasks.map(taskWhere)).toEqual(['Camp Hill', 'Lead · Deck', 'Lead', 'Site', 'Company'])
  // Tasks of a lead, a team or nobody count as operations, so 4 and 1 add up to 5.
  expect(countTaskChips(tasks)).toEqual({ all: 5, operations: 4, projects: 1 })
  expect(tasks.map((task) => inTaskChip(task, 'operations'))).toEqual([false, true, true, true, true])
})

it('counts a finished job as won, and none without a status', () =>
  expect(['completed', 'quoting', null].map(isWon)).toEqual([true, false, false]))

import { expect, it } from 'vitest'
import { countTaskChips, inTaskChip, taskWhere } from '@/domain/tasks/task-chips'

it('sorts tasks by where they live', () => {
  const tasks = [
    { project_id: 'p', lead_id: 'l', project: { name: 'Camp Hill' } },
    { lead_id: 'l', lead: { title: 'Deck' } },
    { lead_id: 'l', lead: null },
    { team: { name: 'Site' } },
    {},
  ]
  expect(tasks.map(taskWhere)).toEqual(['Camp Hill', 'Lead · Deck', 'Lead', 'Site', 'Company'])
  expect(countTaskChips(tasks)).toEqual({ all: 5, operations: 4, projects: 1 })
  expect(tasks.map((task) => inTaskChip(task, 'operations'))).toEqual([false, true, true, true, true])
})

/*
 * Checks how recent tasks are grouped by project, in which order the groups stand, and what a
 * search finds.
 */
import { expect, test } from 'vitest'
import type { TaskRecord } from '../../../lib/turn/types'
import { recentTasks, tasksByProject } from './recent-tasks'

/**
 * The hour is the only part of the time that differs, so it alone sets the order: 8 becomes 08:00,
 * later than 07:00.
 */
const task = (id: string, title: string, projectName: string | null, hour: number): TaskRecord => ({
  id,
  title,
  projectName,
  messages: [],
  updatedAt: `2027-01-01T${String(hour).padStart(2, '0')}:00:00Z`,
})

test('recent tasks stand by project, the one worked in last first, and are found by both names', () => {
  const tasks = recentTasks([
    task('a', 'Sourdough', 'Baking', 8),
    task('b', 'Taxes', null, 9),
    task('c', 'Rye', 'Baking', 10),
    task('d', 'Baking powder', 'general', 7),
  ])
  const found = (query: string) =>
    tasksByProject(tasks, query).map(({ project, tasks }) => [
      project,
      ...tasks.map(({ id }) => id),
    ])
  // Baking leads because of c at 10, then b at 9, then d at 7. A null project becomes an empty
  // name, and 'general' is written with a capital.
  expect(found('')).toEqual([
    ['Baking', 'c', 'a'],
    ['', 'b'],
    ['General', 'd'],
  ])
  // Case is ignored. The project's name finds c and a, the title finds d.
  expect(found('BAKING')).toEqual([
    ['Baking', 'c', 'a'],
    ['General', 'd'],
  ])
  // 'Baking' has these three letters, but not in this order.
  expect(found('gin')).toEqual([])
})

/*
 * Checks sorting, search and activity of projects on four projects and four tasks. Times are
 * counted back from a fixed noon, so the results don't hang on the clock, and the listing is built
 * once for the sort and search tests.
 */
import { expect, test } from 'vitest'
import { isProjectActive, lastProjectTask } from '../../lib/project-facts'
import type { TaskRecord } from '../../lib/turn/types'
import { findProjects, listProjects, sortProjects, type ProjectSort } from './project-search'

const HOUR = 3_600_000
const now = Date.parse('2026-03-01T12:00:00Z')
const task = (id: string, hoursAgo: number, more: Partial<TaskRecord> = {}): TaskRecord => ({
  id,
  title: id,
  messages: [],
  updatedAt: now - hoursAgo * HOUR,
  ...more,
})

/**
 * Lent's own date is half an hour back, which puts it before Board, whose task is an hour old. The
 * task that names Lent must not count for it: under `least-active` it stands at 0, ahead of Board
 * with 1.
 */
const PROJECTS = [
  { name: 'general' },
  { name: 'Board', path: '/home/me/board' },
  { name: 'Garden' },
  { name: 'Lent', id: 'x', shared: true, modified_at: '2026-03-01T11:30:00Z' },
]
const TASKS = [
  task('one', 5, { projectName: 'general' }),
  task('two', 3, { projectName: 'general' }),
  task('three', 1, { projectPath: '/home/me/board' }),
  task('not theirs', 0, { projectName: 'Lent' }),
]
const listed = listProjects(PROJECTS, TASKS)

test.each<[ProjectSort, readonly string[]]>([
  ['recent', ['Garden', 'Lent', 'Board', 'general']],
  ['name', ['Garden', 'Board', 'general', 'Lent']],
  ['most-active', ['Garden', 'general', 'Board', 'Lent']],
  ['least-active', ['Garden', 'Lent', 'Board', 'general']],
])('sorted by %s, pinned ones first', (sort, expected) => {
  // Garden has no tasks and still leads each order, by its pin alone.
  const sorted = sortProjects(listed, sort, ({ name }) => name === 'Garden')
  expect(sorted.map(({ project }) => project.name)).toEqual(expected)
})

test('found by the name that people read', () => {
  // Neither the spaces around the query nor its case may matter.
  const found = findProjects(listed, ' GEN ')
  expect(found.map(({ project }) => project.name)).toEqual(['general'])
})

test('a project is active for an hour after its last task, and while one runs', () => {
  // That is 58.8 minutes against 61.2. In the third case one running task outweighs nine idle
  // hours.
  expect(isProjectActive([task('', 0.98)], 0, now)).toBe(true)
  expect(isProjectActive([task('', 1.02)], 0, now)).toBe(false)
  expect(isProjectActive([task('', 9)], 1, now)).toBe(true)
  // `new` and `also` are equally recent; the earlier in the array wins.
  expect(lastProjectTask([task('old', 3), task('new', 1), task('also', 1)])?.id).toBe('new')
})

/*
 * Checks the way from task records to the titles on screen: grouping by schedule, sorting,
 * filtering and the list of projects. Most cases share one small set of tasks, two of which are
 * runs of the same schedule, and compare titles in order. Records are built with a day of January
 * as their time, so a higher number means more recent.
 */
import { expect, test } from 'vitest'
import { groupTasksBySchedule, latestRun } from '../../components/task-rows/task-entries'
import type { TaskRecord } from '../../lib/turn/types'
import {
  filterEntries,
  projectsOfTasks,
  sortable,
  sortEntries,
  type SortableEntry,
} from './task-search'

/**
 * `more` is spread last, so it can replace a default such as the title as well as add a field.
 */
const task = (id: string, projectName: string, day: number, more: Partial<TaskRecord> = {}) => ({
  id,
  title: `Task ${id}`,
  messages: [],
  projectName,
  updatedAt: `2026-01-${String(day).padStart(2, '0')}T00:00:00Z`,
  ...more,
})

/**
 * Deliberately in no order of time or name, with a project in two spellings and a task without
 * one.
 */
const TASKS: readonly TaskRecord[] = [
  task('c', 'alpha', 1),
  task('run1', 'Alpha', 5, { scheduledId: 's' }),
  task('a', 'Alpha', 3),
  task('run2', 'Alpha', 9, { scheduledId: 's' }),
  task('b', '', 4),
]
const entries = groupTasksBySchedule(TASKS, [{ id: 's', title: 'Digest', project: 'Alpha' }]).map(
  (entry) => sortable(entry, 'Scheduled task'),
)
const titles = (shown: readonly SortableEntry[]) => shown.map(({ title }) => title)

// Covers ties, too: of two runs with the same time the first is the latest. Schedules given as
// `null` still leave a run grouped, with fallbacks for its title and project, whereas an empty
// list dissolves the group.
test('runs of a schedule are one entry, where the first of them stood', () => {
  expect(titles(entries)).toEqual(['Task c', 'Digest', 'Task a', 'Task b'])
  const runs = TASKS.filter(({ scheduledId }) => scheduledId)
  expect(latestRun(runs)?.id).toBe('run2')
  expect(latestRun([task('one', '', 1), task('two', '', 1)])?.id).toBe('one')
  const run = task('', '', 1, { title: '', scheduledId: 'x' })
  const [unknown] = groupTasksBySchedule([run], null)
  expect(unknown && sortable(unknown, 'Scheduled task')).toMatchObject({
    title: 'Scheduled task',
    project: 'general',
  })
  // Of a schedule that was deleted, each stands for itself.
  expect(groupTasksBySchedule([run, run], [])[0]).toEqual({ kind: 'task', task: run })
})

test.each([
  ['recent', ['Digest', 'Task b', 'Task a', 'Task c']],
  ['name', ['Digest', 'Task a', 'Task b', 'Task c']],
  ['project', ['Task b', 'Digest', 'Task a', 'Task c']],
] as const)('sorted by %s', (sort, expected) => {
  // The digest counts with day 9 of its later run, so it leads by time. By project, the empty name
  // comes first, then "Alpha" and "alpha" tie and fall back to time: days 9, 3, 1.
  expect(titles(sortEntries(entries, sort))).toEqual(expected)
})

test.each([
  ['  TASK ', 'all', ['Task c', 'Task a', 'Task b']],
  ['alpha', 'all', ['Task c', 'Digest', 'Task a']],
  ['', 'Alpha', ['Digest', 'Task a']],
  ['c alpha', 'all', ['Task c']],
  ['tásk c', 'all', ['Task c']],
])('found by "%s" in %s', (query, project, expected) => {
  // A search ignores case, accents and outer spaces, while a chosen project must match exactly:
  // "alpha" typed finds `Task c`, but "Alpha" chosen does not. "c alpha" matches across the end of
  // the title.
  expect(titles(filterEntries(entries, query, project))).toEqual(expected)
})

test('projects are offered in their own order, then those that only tasks know', () => {
  const known = [{ name: 'empty' }, { name: 'general' }, { name: 'Alpha' }]
  const tasks = [task('1', 'gone', 1), task('2', 'Alpha', 1), task('3', 'general', 1)]
  expect([...projectsOfTasks(tasks, known)]).toEqual([
    ['general', 'General'],
    ['Alpha', 'Alpha'],
    ['gone', 'gone'],
  ])
})

/*
 * Checks how tasks and pins become sidebar rows, how a task is traced to its schedule, and how
 * times are worded. Two small helpers make bare tasks and pins, and a test adds only the fields
 * that matter to it. The row builders are then judged by the ids, titles, order and number of the
 * rows that come back.
 */
import { describe, expect, test } from 'vitest'
import { relativeTimeAgo, relativeTimeSigned } from '../../../lib/relative-time'
import { buildScheduleResolver } from '../../../lib/schedules/schedule'
import type { TaskRecord } from '../../../lib/turn/types'
import { buildPinnedRows, buildRecentRows } from './sidebar-rows'

const task = (id: string, more: Partial<TaskRecord> = {}): TaskRecord => ({
  id,
  title: `Task ${id}`,
  messages: [],
  ...more,
})
const pin = (id: string) => ({ item_type: 'conversation', item_id: id, title: `Pin ${id}` })

describe('the sidebar lists', () => {
  test('recent tasks by their last change, however the time is written', () => {
    const tasks = [
      task('old', { updatedAt: '2026-01-01T00:00:00Z' }),
      task('new', { updatedAt: Date.parse('2026-03-01') }),
      task('timeless'),
      task('pinned', { updatedAt: '2026-05-01' }),
    ]
    // The pinned task has the latest date of all and still stays out. The one without any time
    // goes last.
    const rows = buildRecentRows(tasks, [pin('pinned')], [], '')
    expect(rows.map(({ id }) => id)).toEqual(['new', 'old', 'timeless'])
  })

  test('the runs of a schedule as one row, where its newest run is', () => {
    // The newest run comes second, so that neither the first nor the last one read can pass for
    // it.
    const runs = [1, 3, 2].map((day) =>
      task(`run${day}`, { scheduledId: 's1', updatedAt: `2026-02-0${day}` }),
    )
    const other = task('other', { updatedAt: '2026-02-02T12:00:00Z' })
    const [group, next] = buildRecentRows([...runs, other], [], [{ id: 's1', title: 'Digest' }], '')
    // 3 February puts the group ahead of the other task, which changed at noon on the 2nd.
    expect(group).toMatchObject({ id: 'sched:s1', title: 'Digest', updatedAt: '2026-02-03' })
    expect(group?.group?.runs).toBe(3)
    expect(next?.id).toBe('other')
    const rowsWith = (schedules: readonly [] | null) =>
      buildRecentRows([...runs, other], [], schedules, '').map(({ id }) => id)
    // It was deleted, or nobody knows yet.
    expect(rowsWith([])).toEqual(['run3', 'other'])
    // While the schedules are unread, the task's own `scheduledId` is enough for a group. Once
    // they are read and lack it, only the latest run is left, under its own id.
    expect(rowsWith(null)).toEqual(['sched:s1', 'other'])
  })

  test('pins in their own order, also of tasks that the list lacks, and at most eight', () => {
    // Ten pins, of which only `a` has a task: its title comes from there, the others keep the
    // pin's.
    const pins = 'b a c d e f g h i j'.split(' ').map(pin)
    const rows = buildPinnedRows([task('a')], pins)
    expect(rows.map(({ title }) => title).slice(0, 3)).toEqual(['Pin b', 'Task a', 'Pin c'])
    expect(rows).toHaveLength(8)
  })

  test('no more than a hundred recent tasks', () => {
    const many = Array.from({ length: 150 }, (_, n) => task(String(n)))
    expect(buildRecentRows(many, [], [], '')).toHaveLength(100)
  })
})

test('a task is traced to its schedule, unless two could have made it', () => {
  const digest = { id: 's1', projectId: 'p', title: 'Digest', createdAt: '2026-02-01' }
  const resolve = buildScheduleResolver([
    { ...digest, lastRun: { conversationId: 'c1' } },
    { id: 's2', projectId: 'p', title: 'Twin' },
    { id: 's3', projectId: 'p', title: 'Twin' },
  ])
  const found = (more: Partial<TaskRecord>) => resolve(task('t', { projectId: 'p', ...more }))
  // This one has no project and another title: the last run alone leads to the schedule.
  expect(resolve(task('c1'))).toBe('s1')
  expect(found({ title: 'Digest', createdAt: '2026-02-02' })).toBe('s1')
  // Made a day before the schedule was, so it cannot be a run of it.
  expect(found({ title: 'Digest', createdAt: '2026-01-31' })).toBeNull()
  expect(found({ title: 'Twin' })).toBeNull()
})

test('times as people say them', () => {
  // Without a zone this is local time, so the calendar day expected below is the same on any
  // machine.
  const now = Date.parse('2026-06-15T12:00:00')
  const minute = 60_000
  const ago = (ms: number) => relativeTimeAgo(now - ms, now)
  expect([ago(-5), ago(59_999), ago(61 * minute)]).toEqual(['just now', 'just now', '1h ago'])
  // Days are rounded down, and from seven full ones on the date is given.
  expect([ago(6.9 * 24 * 60 * minute), ago(7 * 24 * 60 * minute)]).toEqual(['6d ago', 'Jun 8'])
  const signed = (ms: number) => relativeTimeSigned(new Date(now + ms).toISOString(), now)
  // Here the nearest number counts: 100 seconds are 1.67 minutes and become 2.
  expect([signed(100_000), signed(-29.4 * 24 * 60 * minute)]).toEqual(['in 2m', '29d ago'])
  expect([relativeTimeAgo('soon'), relativeTimeSigned(null)]).toEqual([null, null])
})

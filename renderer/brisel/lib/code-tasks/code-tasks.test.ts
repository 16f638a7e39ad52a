import { beforeEach, expect, test } from 'vitest'
import {
  codeTaskProjectName,
  compareCodeTasks,
  isUnseenCompletion,
  laterTime,
  loadCodeTaskSeen,
  matchesCodeTaskQuery,
  readCodeTaskNavigation,
  saveCodeTaskSeen,
  shortenPath,
} from './list'
import { userMessageHistory } from './session'
import { describeCodeTaskStatus, type CodeTask } from './status'

const task = (more: Partial<CodeTask>): CodeTask => ({
  id: 'a',
  title: 'Mend the till',
  status: 'completed',
  updated_at: '2026-05-01T10:00:00Z',
  ...more,
})

beforeEach(() => localStorage.clear())

test.each<[string, Partial<CodeTask>, string | undefined]>([
  ['a machine that is away', { run_status: 'running', computer_status: 'offline' }, 'warning'],
  ['a run that ended there', { run_status: 'completed', computer_status: 'offline' }, 'success'],
  ['an open question', { status: 'awaiting_approval', pending_question: {} }, 'warning'],
  ['a plan to read', { task_mode: 'plan' }, 'warning'],
  ['a plan in the making', { task_mode: 'plan', status: 'running' }, 'accent'],
  ['a run that knows more', { status: 'running', run_status: 'recovering' }, 'accent'],
  ['a failure', { status: 'failed' }, 'danger'],
  ['something newer than this app', { status: 'dreaming' }, undefined],
])('the colour of %s', (_, fields, tone) =>
  expect(describeCodeTaskStatus(task(fields))?.tone).toBe(tone),
)

test('what needs the person comes first, or what changed last', () => {
  const tasks = [
    task({ id: 'done', updated_at: '2026-05-04T10:00:00Z' }),
    task({ id: 'works', status: 'running', updated_at: '2026-05-03T10:00:00Z' }),
    task({ id: 'asks', status: 'awaiting_approval', updated_at: '2026-05-02T10:00:00Z' }),
  ]
  const inOrder = (order: 'priority' | 'updated') =>
    tasks.toSorted((a, b) => compareCodeTasks(a, b, order)).map(({ id }) => id)
  expect(inOrder('priority')).toEqual(['asks', 'works', 'done'])
  expect(inOrder('updated')).toEqual(['done', 'works', 'asks'])
})

test('paths of both kinds', () => {
  const paths = ['/x/y/z', '/home/u/src/app/web', String.raw`D:\Users\u\repo\src`]
  expect(paths.map(shortenPath)).toEqual(['/x/y/z', '…/src/app/web', String.raw`…\u\repo\src`])
  const shop = task({ repository_root: 'D:\\work\\shop\\' })
  expect(codeTaskProjectName(shop)).toBe('shop')
  expect(['', 'till shop', 'bakery'].map((query) => matchesCodeTaskQuery(shop, query))).toEqual([
    true,
    true,
    false,
  ])
})

test('a task that ended is news until the person has looked', () => {
  const { baseline } = loadCodeTaskSeen()
  const later = (ms: number) => new Date(Date.parse(baseline) + ms).toISOString()
  const fresh = task({ updated_at: later(1000) })
  const isNews = (one: CodeTask, selected: string | null = null) =>
    isUnseenCompletion(one, loadCodeTaskSeen(), selected)
  expect(isNews(task({}))).toBe(false)
  expect(isNews(fresh)).toBe(true)
  expect(isNews(fresh, 'a')).toBe(false)
  expect(isNews({ ...fresh, task_mode: 'plan' })).toBe(false)
  expect(isNews({ ...fresh, updated_at: 'soon' })).toBe(false)
  saveCodeTaskSeen({ baseline, seen: { a: laterTime(baseline, later(1000)) } })
  expect(isNews(fresh)).toBe(false)
  expect(isNews({ ...fresh, updated_at: later(2000) })).toBe(true)
})

test('what is kept in another form reads as the usual', () => {
  localStorage.setItem('brisel:code-task-navigation:v1', '{"organization":"projects"}')
  expect(readCodeTaskNavigation()).toEqual({ organization: 'list', sortOrder: 'priority' })
})

test('messages come once, the newest first', () => {
  const events = ['a', 'b', 'c', 'b'].map((text) => ({
    type: 'user_message',
    phase: 'completed',
    text,
  }))
  expect(userMessageHistory(events)).toEqual(['b', 'c', 'a'])
})

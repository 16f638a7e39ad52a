/*
 * Checks how the stores for tasks, navigation and notices move together when the server answers
 * late, refuses or has lost something. The API client is stubbed method by method, while the
 * stores and actions are the real ones. These stores live as long as the module, so they are
 * emptied before each test. Most time is faked: a test moves the clock by hand and then counts the
 * calls that were made.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { readProject } from '../../api/coding/records/projects'
import { readSession, type CodingSession } from '../../api/coding/records/session'
import { ApiError } from '../../api/core'
import { codeNavigation, openCodeRoute, selectCodeTask } from './navigation'
import { takeNewSessionMark } from '../session/view/new-session-marks'
import {
  createCodeTask,
  runTaskAction,
  serverWordsOf,
  taskActionError,
  useCodeTaskActions,
  toggleArchived,
} from './task-actions'
import { codeTasks, loadCodeTasks } from './task-list'
import { loadCodeProjects, selectCodeProject, useCodeProjects } from './use-code-projects'
import { useCodeTaskList } from './use-code-task-list'
import { runProjectAction, useProjectActions } from './use-project-actions'
import { useQueuedResume } from './use-queued-resume'
import { applyLocale } from '../../../lib/i18n'
import { inTime } from '../../../lib/in-time'

/**
 * The id is also the day of the last update, so '3' is newer than '1'. It must be a single digit
 * from 1 to 9 for the date to be valid.
 */
const task = (id: string, rest: object = {}): CodingSession =>
  readSession({ id, updated_at: `2027-01-0${id}`, status: 'completed', ...rest })
const idsOf = (tasks: readonly CodingSession[]) => tasks.map(({ id }) => id).join()
const stub = <Name extends keyof typeof codingApi>(name: Name) => vi.spyOn(codingApi, name)

beforeEach(() => {
  vi.useFakeTimers()
  codeTasks.set([])
  codeNavigation.set({ selectedId: null, isNewTask: false, route: null, tasksProjectId: null })
  taskActionError.set('')
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('a light look keeps the archived tasks, and reads all where one is missing', async () => {
  const sessions = stub('sessions').mockResolvedValue([task('3'), task('1')])
  codeTasks.set([task('3'), task('2', { archived: true }), task('1')])
  await loadCodeTasks({ onlyUnarchived: true })
  // Task 2 is missing from the answer but is held as archived, so it is merged in by date: 3, 2,
  // 1, with a single call.
  expect([idsOf(codeTasks.get()), sessions.mock.calls]).toEqual(['3,2,1', [[false]]])
  sessions.mockClear().mockResolvedValue([task('3')])
  await loadCodeTasks({ onlyUnarchived: true })
  // Task 1 is held as unarchived and is now missing, so the light answer cannot be trusted to be
  // whole. A second call with true follows, and its answer replaces the list.
  expect([idsOf(codeTasks.get()), sessions.mock.calls]).toEqual(['3', [[false], [true]]])
  const [kept] = codeTasks.get()
  sessions.mockResolvedValue([task('4'), task('3')])
  await loadCodeTasks()
  // Compares identity: the answer holds a new but equal task 3, and in its new place the list
  // still has the object from before.
  expect(codeTasks.get()[1]).toBe(kept)
})

test('what is open exists, unless the person is elsewhere', async () => {
  const sessions = stub('sessions').mockResolvedValue([task('2', { archived: true }), task('1')])
  await loadCodeTasks()
  // The archived task 2 comes first in the answer, yet an unarchived one is preferred.
  expect(codeNavigation.get().selectedId).toBe('1')
  sessions.mockResolvedValue([])
  openCodeRoute('projects')
  await loadCodeTasks()
  expect(codeNavigation.get()).toMatchObject({ selectedId: '1', route: 'projects' })
  // Selecting a task clears the route, so the next look checks the selection again. With an empty
  // list it falls to the screen for a new task.
  selectCodeTask('1')
  await loadCodeTasks()
  expect(codeNavigation.get()).toMatchObject({ selectedId: null, isNewTask: true })
})

test('the answer of an older look is dropped', async () => {
  let answerLate: (tasks: readonly CodingSession[]) => void = () => undefined
  stub('sessions')
    .mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
    .mockResolvedValueOnce([task('2')])
  const older = loadCodeTasks()
  await loadCodeTasks()
  // The newer look has already filled the list with task 2. This answer comes after it and must
  // not overwrite it.
  answerLate([task('1')])
  await older
  expect(idsOf(codeTasks.get())).toBe('2')
})

const request = {
  prompt: 'Go',
  engineId: 'codex',
  model: 'gpt',
  permissionMode: 'supervised',
  attachments: [],
  sourceContexts: [],
  projectId: null,
  path: '/shop',
}

test('the list is read again and again, now and then with the archived tasks', async () => {
  const sessions = stub('sessions').mockRejectedValueOnce(new Error('Away'))
  sessions.mockResolvedValue([task('2'), task('1')])
  const { result, rerender, unmount } = renderHook(
    ({ current }) => useCodeTaskList(true, current),
    { initialProps: { current: null as CodingSession | null } },
  )
  // Moving the clock by nothing still lets the rejected first look settle and reach the hook.
  await act(() => vi.advanceTimersByTimeAsync(0))
  expect(result.current).toMatchObject({ tasks: [], loading: false, error: 'Away' })
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  // The first call is the failed one. Thirty seconds bring six more: five light looks, then a full
  // one. The light answers lack no task that is held, so none of them causes an extra full read.
  expect(sessions.mock.calls.map(([all]) => all)).toEqual([true, ...Array(5).fill(false), true])
  expect([idsOf(result.current.tasks), result.current.error]).toEqual(['2,1', ''])
  // What is open is known better than the list.
  rerender({ current: task('1', { title: 'New name' }) })
  expect(result.current.tasks[1]?.title).toBe('New name')
  unmount()
})

test('a task that has begun is opened, also where the list cannot be read', async () => {
  const create = stub('create').mockResolvedValue(task('5'))
  stub('sessions').mockRejectedValue(new Error('Gone.'))
  // The failed refresh does not count as a failed start: the task is put in the list and selected
  // before the list is read.
  expect(await createCodeTask(request)).toBe(true)
  // The round trip through JSON drops the keys that are undefined, such as resource_ids, as
  // sending the body would. Since projectId is null, path and allow_direct_folder stand in place
  // of project_id.
  expect(JSON.parse(JSON.stringify(create.mock.calls[0]?.[0]))).toEqual({
    path: '/shop',
    allow_direct_folder: true,
    prompt: 'Go',
    engine_id: 'codex',
    model: 'gpt',
    permission_mode: 'supervised',
    attachments: [],
    source_contexts: [],
  })
  expect([codeNavigation.get().selectedId, takeNewSessionMark('5')]).toEqual(['5', true])
  expect(taskActionError.get()).toBe('Task started. The task list could not be refreshed: Gone.')
})

test('what can be done about a refusal is known in every language', async () => {
  await applyLocale('de')
  const english = 'The backend is not running.'
  stub('create').mockRejectedValue(new ApiError(english, { status: 503, isQuoted: true }))
  await createCodeTask(request)
  const told = taskActionError.get()
  // The lookup compares with the text that was told at the time of the failure, so the change of
  // language does not disturb it. Later tests also expect English.
  await applyLocale('en')
  expect([told, serverWordsOf(told)]).toEqual(['Das Backend läuft nicht.', english])
  expect(serverWordsOf('Something else')).toBe('Something else')
})

test('a refusal is told, but not to who has opened another task meanwhile', async () => {
  stub('create').mockRejectedValue(new Error('The folder is busy'))
  expect(await createCodeTask(request)).toBe(false)
  expect(taskActionError.get()).toBe('The folder is busy')
  selectCodeTask('1')
  const refused = runTaskAction(async () => {
    // The action began with task 1 open. At the failure task 2 is open, so no notice is written,
    // but the caller still gets the rejection.
    selectCodeTask('2')
    throw new Error('Too late')
  })
  await expect(refused).rejects.toThrow('Too late')
  expect(taskActionError.get()).toBe('')
})

test('who writes during a commit waits for nothing, and hears that it failed', async () => {
  selectCodeTask('1')
  let fail: (reason: Error) => void = () => undefined
  const checks = new Promise((_, reject) => (fail = reject))
  // With letsWrite the action is not entered among the running ones, which is why isBusy stays
  // false while the promise is pending.
  const commit = runTaskAction(() => checks, { letsWrite: true })
  expect(renderHook(useCodeTaskActions).result.current.isBusy).toBe(false)
  // A second action starts and ends while the commit is pending. Its start clears the notice, and
  // the commit can still fill it later because task 1 stays open.
  await runTaskAction(async () => undefined)
  fail(new Error('Too long'))
  await expect(commit).rejects.toThrow()
  expect(taskActionError.get()).toBe('Too long')
})

test('putting the last task away leads to a new one', async () => {
  codeTasks.set([task('2', { archived: true }), task('1')])
  selectCodeTask('1')
  stub('setArchived').mockResolvedValue(task('1', { archived: true }))
  stub('sessions').mockResolvedValue([])
  // The only other task is archived, so there is no next one to open and the selection becomes
  // null. The reload then leaves the new task screen alone.
  expect(await toggleArchived(task('1'))).toBe(true)
  expect(codeNavigation.get()).toMatchObject({ selectedId: null, isNewTask: true })
})

test('what is queued goes on once the task rests, however often it is refused at first', async () => {
  const refused = new ApiError('Away', { status: 503 })
  const runQueued = stub('runQueued').mockRejectedValue(refused)
  const queued = { queued_instructions: [{ id: 'q', prompt: 'next' }] }
  const { rerender } = renderHook(({ session }) => useQueuedResume(session), {
    initialProps: { session: task('1', { ...queued, status: 'running' }) },
  })
  expect(runQueued).not.toHaveBeenCalled()
  rerender({ session: task('1', queued) })
  await vi.advanceTimersByTimeAsync(7000)
  // Nothing was sent while the task was running. At rest, the 503 leads to four tries within seven
  // seconds, each for the same queued item.
  expect(runQueued.mock.calls).toEqual(Array.from({ length: 4 }, () => ['1', 'q']))
  expect(taskActionError.get()).toBe('Away')
  runQueued.mockClear().mockRejectedValue(new ApiError('None', { status: 409 }))
  await vi.advanceTimersByTimeAsync(60_000)
  rerender({ session: task('1', { ...queued, status: 'failed' }) })
  await vi.advanceTimersByTimeAsync(60_000)
  // The count runs over both minutes and the change to failed: once the answer is a 409, a single
  // try is made in all that time.
  expect(runQueued).toHaveBeenCalledTimes(1)
})

test('who works without a project finds it so', async () => {
  vi.useRealTimers()
  stub('projects').mockResolvedValue([readProject({ id: 'p' }), readProject({ id: 'q' })])
  const { result } = renderHook(() => useCodeProjects(null))
  await vi.waitFor(() => expect(result.current.selected?.id).toBe('p'))
  // Null is a choice too: the reload must not fall back to the first project, as it did before
  // anything was chosen. Only an id given to the load changes it.
  selectCodeProject(null)
  await loadCodeProjects()
  expect(result.current.selected).toBeNull()
  await loadCodeProjects('q')
  await vi.waitFor(() => expect(result.current.selected?.id).toBe('q'))
})

test('what a command of the project shows belongs to the task that it was started in', async () => {
  const page = { items: [], preview_pending: false }
  const look = stub('projectActions').mockResolvedValue(page)
  const started = { terminal_id: 't', label: 'dev', preview_url: 'http://x', preview_pending: true }
  const run = stub('runProjectAction').mockResolvedValue(started)
  const { result, rerender } = renderHook(({ id }) => useProjectActions(id), {
    initialProps: { id: 'a' },
  })
  const command = { id: 'dev', label: 'dev', resource_id: 'r', resource_name: 'shop' }
  await act(() => runProjectAction(command))
  // The caller passes only the command. The task id 'a' comes from the hook that is mounted.
  expect(run).toHaveBeenCalledWith('a', { resource_id: 'r', command_id: 'dev', shell: 'auto' })
  expect(result.current).toMatchObject({ previewUrl: 'http://x', isPreviewPending: true })
  look.mockClear()
  await act(() => vi.advanceTimersByTimeAsync(1500))
  expect(look).toHaveBeenCalledTimes(1)
  const late = runProjectAction(command)
  // Nothing is awaited since the run began, so the hook moves to task b before the answer for a
  // can arrive. That answer must leave no preview and no busy state in b.
  rerender({ id: 'b' })
  await act(() => late)
  expect(result.current).toMatchObject({ taskId: 'b', previewUrl: null, isBusy: false })
})

test('nobody waits for ever', async () => {
  const waiting = inTime(new Promise(() => undefined), 20_000, 'It takes too long')
  // The expectation is attached before the clock moves, so that the rejection has a handler when
  // the timer fires.
  const told = expect(waiting).rejects.toThrow('It takes too long')
  await vi.advanceTimersByTimeAsync(20_000)
  await told
})

/*
 * Plays the stores and the browser's history against each other, with the fetching of tasks and
 * projects mocked, and then checks in tables how places become paths and paths become places.
 * `open` sets the window's path, starts the App from it and begins the watching, while `show`
 * changes the selection and waits until address and loading have followed. The state is set back
 * before each test and the watching ends after it, so that no listener acts in the next one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { fetchProjects } from '../api/projects'
import { currentPath, goInHistory, startAtAddress, watchAddress } from './address'
import { pathForRoute, placeAt, type Place } from './route-paths'
import { fetchConversationForRoute, loadOpenedConversation } from './settle/open-conversation'
import { projects, selectedProject } from './store/projects'
import { select, selection } from './store/selection'

vi.mock(import('./settle/open-conversation'), async (original) => ({
  ...(await original()),
  fetchConversationForRoute: vi.fn(),
  loadOpenedConversation: vi.fn(async () => {}),
}))
vi.mock(import('../api/projects'), async (original) => ({
  ...(await original()),
  fetchProjects: vi.fn(),
}))

const entered = vi.fn()
let end = () => {}

function open(path = '/'): void {
  // Has to come first, as the start reads the path that the window is at.
  window.history.replaceState(null, '', path)
  startAtAddress(entered)
  end = watchAddress()
}

/**
 * The address follows in a microtask and the mocked answers come through promises, so a short wait
 * lets both finish.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 20))
const show = async (change: Parameters<typeof select>[0]) => {
  select(change)
  await settle()
}

beforeEach(() => {
  select({ route: 'home', activeTaskId: null, selectedScheduleId: null })
  projects.set([])
  selectedProject.set(null)
  vi.mocked(fetchProjects).mockResolvedValue([{ id: 'p', name: 'one' }])
  vi.mocked(fetchConversationForRoute).mockImplementation(async (id) => ({
    status: 'ok',
    task: { id, title: id, messages: [] },
  }))
})
afterEach(() => {
  end()
  vi.clearAllMocks()
})

// In a plain page the window's own address is kept in step, as on a hosted one.
describe('the address and the App', () => {
  test('a task that is opened is in the address, and back leads home', async () => {
    open()
    await show({ route: 'task', activeTaskId: 'a' })
    expect(currentPath()).toBe('/c/a')
    const data = expect.objectContaining({ id: 'a', task: expect.anything() })
    expect(loadOpenedConversation).toHaveBeenCalledWith('a', data)
    goInHistory(-1)
    // The browser moves through its history asynchronously, so the result has to be waited for.
    await vi.waitFor(() => expect(selection.get().route).toBe('home'))
    goInHistory(1)
    const task = { route: 'task', activeTaskId: 'a' }
    await vi.waitFor(() => expect(selection.get()).toMatchObject(task))
  })

  test.each([
    ['home', { route: 'home', activeTaskId: null }],
    ['to a new task', { route: 'task', activeTaskId: 'tmp-1' }],
  ] as const)('who turns %s while a task loads is not called back', async (_, elsewhere) => {
    let answer = () => {}
    vi.mocked(fetchConversationForRoute).mockImplementationOnce(
      (id) =>
        new Promise((resolve) => {
          // Keeps the answer back until the test calls `answer`, by which time the person has gone
          // elsewhere.
          answer = () => resolve({ status: 'ok', task: { id, title: id, messages: [] } })
        }),
    )
    open()
    await show({ route: 'task', activeTaskId: 'slow' })
    await show(elsewhere)
    answer()
    await settle()
    // The two cases meet different guards in `loadTask`. Home is entered as a new place, so the
    // slow one is no longer the latest. A temporary task has no path and is not entered, so there
    // the changed `activeTaskId` discards the answer.
    expect(selection.get()).toMatchObject(elsewhere)
    expect(loadOpenedConversation).not.toHaveBeenCalled()
    // Coming back asks again, and now the default mock answers at once.
    await show({ route: 'task', activeTaskId: 'slow' })
    expect(loadOpenedConversation).toHaveBeenCalledOnce()
  })

  test('a task that is only here asks the server for nothing', async () => {
    open()
    await show({ route: 'task', activeTaskId: 'tmp-1' })
    expect(fetchConversationForRoute).not.toHaveBeenCalled()
    // `pathForRoute` gives null for it, so the address stays where it was.
    expect(currentPath()).toBe('/')
  })

  test('a task that is gone leads home, an unreachable one stays to be tried again', async () => {
    vi.mocked(fetchConversationForRoute).mockResolvedValueOnce({ status: 'not_found' })
    open()
    await show({ route: 'task', activeTaskId: 'gone' })
    expect(selection.get().route).toBe('home')
    expect(currentPath()).toBe('/')
    vi.mocked(fetchConversationForRoute).mockResolvedValueOnce({ status: 'unavailable', code: 0 })
    await show({ route: 'task', activeTaskId: 'far' })
    // The address keeps the id, from which `reloadPlace` can ask again.
    expect(loadOpenedConversation).toHaveBeenLastCalledWith('far', { id: 'far', unavailable: true })
    expect(currentPath()).toBe('/c/far')
  })

  test('a link to a project opens it, by its name too, or the list when there is none', async () => {
    open('/projects/one')
    await settle()
    expect(selectedProject.get()).toMatchObject({ id: 'p' })
    // The store was empty at the start, so the name is pending until the fetch. Then the address
    // is amended from the name to the id.
    expect(currentPath()).toBe('/projects/p')
    // Ends the first watching by hand, because `open` overwrites `end` and `afterEach` would reach
    // only the second.
    end()
    open('/projects/none')
    await settle()
    expect(selectedProject.get()).toBeNull()
    expect(currentPath()).toBe('/projects')
  })

  test('each screen that the address comes to hears of it once', async () => {
    open('/skills')
    await show({ route: 'memory' })
    goInHistory(-1)
    // `watchAddress` finds the path of the start already followed, so 'skills' is not reported
    // twice there. The last entry comes from going back.
    const calls = [['skills'], ['memory'], ['skills']]
    await vi.waitFor(() => expect(entered.mock.calls).toEqual(calls))
  })
})

const place = (change: Partial<Place>): Place => ({ ...placeAt('/'), ...change })

// A task route without an id has the path of home, and a temporary task has none. The slash in
// 'a/b' is escaped, so that the id stays one segment.
test.each([
  [place({ route: 'task' }), '/'],
  [place({ route: 'task', activeTaskId: 'tmp-7' }), null],
  [place({ route: 'task', activeTaskId: 'a/b' }), '/c/a%2Fb'],
  [place({ route: 'projects', selectedProjectId: 'p' }), '/projects/p'],
  [place({ route: 'customize' }), '/connect'],
  [place({ route: 'schedule-detail' }), '/scheduled'],
])('%o is at %s', (where, expected) => {
  expect(pathForRoute(where)).toBe(expected)
})

// '%E0%A4%A' is cut short and cannot be decoded, which leads to home or to the project list with
// nothing selected, and does not throw.
test.each([
  ['/connect', { route: 'customize' }],
  ['/customize', { route: 'home' }],
  ['/c/a%2Fb', { route: 'task', activeTaskId: 'a/b' }],
  ['/c/%E0%A4%A', { route: 'home', activeTaskId: null }],
  ['/projects/%E0%A4%A', { route: 'projects', selectedProjectId: null }],
  ['/scheduled/s1', { route: 'schedule-detail', selectedScheduleId: 's1' }],
])('a page at %s starts there', (path, route) => {
  expect(placeAt(path)).toMatchObject(route)
})

/*
 * Tests that the address and the App's selection follow each other without undoing what the person
 * did last. A small page feeds the selection store into the router's context, and mocked entry
 * functions write back to that store as the App would. The server's answer is mocked, so a test
 * can delay it or let it fail. The tables at the end check the paths for routes, and the routes
 * for paths.
 */
import { act, cleanup, render } from '@testing-library/react'
import { flushSync } from 'react-dom'
import { RouterProvider } from 'react-router'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { useStore } from '../../lib/store'
import { fetchConversationForRoute } from '../state/settle/open-conversation'
import { BriselProvider, type AppRouteContext } from './route-context'
import { initialRouteFromUrl, pathForRoute } from '../state/route-paths'
import { createAppRouter } from './router'
import { select, selection, type AppRouteName } from '../state/store/selection'

// Only the fetch is replaced; the rest of the module stays real.
vi.mock(import('../state/settle/open-conversation'), async (original) => ({
  ...(await original()),
  fetchConversationForRoute: vi.fn(),
}))

/**
 * The first three change the selection, which closes the circle from address to App. A project is
 * never found here, which the test of a missing project needs.
 */
const entered = {
  enterHome: vi.fn(() => select({ route: 'home' })),
  enterRoute: vi.fn((route: AppRouteName) => select({ route })),
  openConversation: vi.fn((id: string) => select({ route: 'task', activeTaskId: id })),
  enterProjectDetail: vi.fn(async () => false),
  enterScheduleDetail: vi.fn(),
}

/** The App's state and the address, without the App's screens. */
function open() {
  const router = createAppRouter()
  vi.spyOn(router, 'navigate')
  // Reading the store here draws the page again after each select; that is how RouteSync learns of
  // a new path.
  function Page() {
    const context: AppRouteContext = {
      ...useStore(selection),
      ...entered,
      selectedProjectId: null,
      shell: null,
    }
    return (
      <BriselProvider value={context}>
        <RouterProvider router={router} />
      </BriselProvider>
    )
  }
  render(<Page />)
  return router
}

/**
 * Loaders and navigations finish outside React, so the tests wait a real 20 ms inside act for them
 * and the drawing they cause.
 */
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve, 20)))
const show = async (change: Parameters<typeof select>[0]) => {
  act(() => select(change))
  await settle()
}

beforeEach(() => {
  // The selection store outlives a single test, so each one starts from home.
  select({ route: 'home', activeTaskId: null, selectedScheduleId: null })
  vi.mocked(fetchConversationForRoute).mockImplementation(async (id) => ({
    status: 'ok',
    task: { id, title: id, messages: [] },
  }))
})
afterEach(() => {
  cleanup()
  vi.clearAllMocks()
})

// In a plain page the router follows the window's own address, as on a hosted one.
describe('the address and the App', () => {
  // The browser router reads the window's address when it is created, so this has to come before
  // open().
  beforeEach(() => window.history.replaceState(null, '', '/'))

  test('a task that is opened is in the address, and back leads home', async () => {
    const router = open()
    await show({ route: 'task', activeTaskId: 'a' })
    expect(router.state.location.pathname).toBe('/c/a')
    // The loader's data is handed on along with the id, so the App need not fetch the task again.
    const data = expect.objectContaining({ id: 'a', task: expect.anything() })
    expect(entered.openConversation).toHaveBeenCalledWith('a', data)
    await act(() => router.navigate(-1))
    await settle()
    expect(selection.get().route).toBe('home')
  })

  // Going home selects '/', which differs from the pending '/c/slow', so RouteSync navigates and
  // calls off the load. The new task 'tmp-1' has no path, so nothing is called off: the address
  // still becomes '/c/slow', but the route sees that the App has gone on and does not open it.
  test.each([
    ['home', { route: 'home', activeTaskId: null }, '/'],
    ['to a new task', { route: 'task', activeTaskId: 'tmp-1' }, '/c/slow'],
  ] as const)('who turns %s while a task loads is not called back', async (_, elsewhere, path) => {
    let answer = () => {}
    vi.mocked(fetchConversationForRoute).mockImplementation(
      (id) =>
        new Promise((resolve) => {
          // Keeps the answer back until the test has turned elsewhere.
          answer = () => resolve({ status: 'ok', task: { id, title: id, messages: [] } })
        }),
    )
    const router = open()
    await show({ route: 'task', activeTaskId: 'slow' })
    await show(elsewhere)
    answer()
    await settle()
    expect(selection.get()).toMatchObject(elsewhere)
    expect(router.state.location.pathname).toBe(path)
  })

  test('who sends at once from a new home screen stays with the new task', async () => {
    open()
    await show({ route: 'task', activeTaskId: 'a' })
    await act(async () => {
      // flushSync runs the layout effects at once, so the navigation home starts here and not at
      // the end of act. When the home route is drawn at last, the selection is already on 'tmp-1',
      // and enterHome must not be called.
      flushSync(() => select({ route: 'home', activeTaskId: null }))
      // The address is home by now, and the page has not been drawn for it.
      await new Promise((resolve) => setTimeout(resolve))
      flushSync(() => select({ route: 'task', activeTaskId: 'tmp-1' }))
    })
    await settle()
    expect(selection.get()).toMatchObject({ route: 'task', activeTaskId: 'tmp-1' })
  })

  // Such an id gives the path null, so there is no navigation and the loader does not run.
  test('a task that is only here asks the server for nothing', async () => {
    open()
    await show({ route: 'task', activeTaskId: 'tmp-1' })
    expect(fetchConversationForRoute).not.toHaveBeenCalled()
  })

  test('a task that is gone leads home, an unreachable one stays to be tried again', async () => {
    // Holds for one call only. The loader redirects to '/', and the home route enters home
    // although the App still shows the task.
    vi.mocked(fetchConversationForRoute).mockResolvedValueOnce({ status: 'not_found' })
    const router = open()
    await show({ route: 'task', activeTaskId: 'gone' })
    expect(selection.get().route).toBe('home')
    vi.mocked(fetchConversationForRoute).mockResolvedValueOnce({ status: 'unavailable', code: 0 })
    await show({ route: 'task', activeTaskId: 'far' })
    // The unavailable mark reaches the App in place of a task, and the address keeps the id.
    expect(entered.openConversation).toHaveBeenLastCalledWith('far', {
      id: 'far',
      unavailable: true,
    })
    expect(router.state.location.pathname).toBe('/c/far')
  })

  // The project route replaces its own address with the list when enterProjectDetail answers
  // false; the list's route then enters 'projects'.
  test('a project that does not exist leads to the list of projects', async () => {
    const router = open()
    await act(() => router.navigate('/projects/none'))
    await settle()
    expect(router.state.location.pathname).toBe('/projects')
    expect(entered.enterRoute).toHaveBeenCalledWith('projects')
  })
})

// Null stands for a route without an address, as for 'tmp-7'. Without an id, a task leads to '/'
// and a schedule to its list.
test.each([
  [pathForRoute('task', null, null, null), '/'],
  [pathForRoute('task', 'tmp-7', null, null), null],
  [pathForRoute('projects', null, 'p', null), '/projects/p'],
  [pathForRoute('customize', null, null, null), '/connect'],
  [pathForRoute('schedule-detail', null, null, null), '/scheduled'],
])('%s is %s', (path, expected) => {
  expect(path).toBe(expected)
})

// An encoded slash stays within one id, so 'a%2Fb' becomes 'a/b'. '%E0%A4%A' is a broken escape
// that cannot be decoded: the page then starts at home or at the list of projects instead of
// failing.
test.each([
  ['/connect', { route: 'customize' }],
  ['/customize', { route: 'home' }],
  ['/c/a%2Fb', { route: 'task', activeTaskId: 'a/b' }],
  ['/c/%E0%A4%A', { route: 'home', activeTaskId: null }],
  ['/projects/%E0%A4%A', { route: 'projects', selectedProjectId: null }],
  ['/scheduled/s1', { route: 'schedule-detail', selectedScheduleId: 's1' }],
])('a page at %s starts there', (path, route) => {
  expect(initialRouteFromUrl(path)).toMatchObject(route)
})

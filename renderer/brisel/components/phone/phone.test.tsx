import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { sharedTranslator } from '../../../lib/i18n'
import type { TaskRecord } from '../../lib/turn/types'
import { artifacts } from '../../state/data/artifacts'
import { navPopoutOpen } from '../../state/store/frame'
import { projects, selectedProject } from '../../state/store/projects'
import { select, selection } from '../../state/store/selection'
import { setTasks } from '../../state/store/tasks'
import { mobileScreenTitle } from './mobile-title'
import { MobileShell } from './MobileShell'

const task = (number: number, projectName = 'Bakery'): TaskRecord => ({
  id: `task-${number}`,
  title: `Task ${number}`,
  subtitle: '',
  status: 'idle',
  messages: [],
  projectName,
})

const BAKERY = { id: 'p1', name: 'Bakery', path: '/bakery' }
const STALL = { id: 'p2', name: 'Market stall' }
const OF_COLLEAGUE = { id: 'p3', name: 'Recipes', shared: true }

beforeEach(() => {
  setTasks([1, 2, 3, 4, 5].map((number) => task(number)))
  projects.set([BAKERY, STALL])
  selectedProject.set(null)
  select({ route: 'home', activeTaskId: null })
})
afterEach(() => {
  cleanup()
  navPopoutOpen.set(false)
  setTasks([])
  projects.set([])
  selectedProject.set(null)
  select({ route: 'home', activeTaskId: null })
})

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))

test.each([
  ['home', null, 'New task'],
  ['home', BAKERY, 'New task · Bakery'],
  ['home', OF_COLLEAGUE, 'New task'],
  ['task', null, 'Conversation'],
  ['projects', BAKERY, 'Bakery'],
  ['schedule-detail', BAKERY, 'Scheduled'],
  ['publish', null, 'Verdile Brisel'],
] as const)('on %s, in %o, the bar says where one is', (route, project, title) => {
  const t = sharedTranslator('shell')
  expect(mobileScreenTitle(t, { route, project, task: undefined })).toBe(title)
})

describe('the drawer', () => {
  test('shows the newest tasks, and all when asked', () => {
    render(<MobileShell />)
    press('Open menu')
    const shown = () => screen.queryAllByText(/^Task \d$/).length
    expect(shown()).toBe(4)
    press('See all 5')
    expect(shown()).toBe(5)
    press('Show fewer')
    expect(shown()).toBe(4)
    fireEvent.click(screen.getByText('Task 2'))
    expect(selection.get()).toMatchObject({ route: 'task', activeTaskId: 'task-2' })
    expect(navPopoutOpen.get()).toBe(false)
  })

  test('opens one kind of thing at a time, and begins a task where a project has none', () => {
    render(<MobileShell />)
    press('Open menu')
    press(/^Scheduled Tasks/)
    press(/^Projects/)
    expect(screen.queryByText('All scheduled tasks')).toBeNull()
    expect(screen.getByText('5 tasks')).toBeTruthy()
    press(/Tap to start chatting/)
    expect([selection.get().route, selectedProject.get()]).toEqual(['home', STALL])
  })

  test('counts what the library lists, which leaves out small apps of a chat', () => {
    artifacts.set([{ path: '/menu.html' }, { path: '/timer.html', display: 'widget' }])
    render(<MobileShell />)
    press('Open menu')
    press(/^Live Artifacts ?1$/)
    expect(screen.getByText('1 total')).toBeTruthy()
    artifacts.set([])
  })

  test('finds the first thing that a colleague has shared since the page was loaded', async () => {
    vi.stubGlobal('fetch', async () => Response.json([{ path: '/menu.html' }]))
    render(<MobileShell />)
    press('Open menu')
    press(/^Live Artifacts/)
    expect(await screen.findByText('1 total')).toBeTruthy()
    vi.unstubAllGlobals()
    artifacts.set([])
  })
})

test('a colleague’s project is there to be read, and no task begins in it', async () => {
  projects.set([OF_COLLEAGUE])
  render(<MobileShell />)
  press('Open menu')
  press(/^Projects/)
  press(/Shared with you · Read only/)
  expect([selection.get().route, selectedProject.get()]).toEqual(['projects', OF_COLLEAGUE])
  press('Create new')
  await screen.findByText('New task')
  expect(screen.queryByText('in Recipes')).toBeNull()
})

test('what is begun from a project begins in it', async () => {
  selectedProject.set(BAKERY)
  select({ route: 'projects' })
  render(<MobileShell />)
  press('Create new')
  fireEvent.click(await screen.findByText('in Bakery'))
  expect([selection.get().route, selectedProject.get()]).toEqual(['home', BAKERY])
})

/*
 * Tests the sidebar as a person uses it, through its rows, menus and dialogs, and the filters and
 * relative times as plain functions. The sidebar tests render through open, whose mocked actions
 * stand for the server, and read the outcome from the DOM. Storage is cleared before each test and
 * the page is taken down after it, so that no preference or row leaks into the next.
 */
import { act, cleanup, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readProject } from '../../api/coding/records/projects'
import { readSession } from '../../api/coding/records/session'
import { formatCodeRelativeTime } from '../../lib/code-tasks/relative-time'
import { CodeSidebarSessions } from './CodeSidebarSessions'
import { projectLabels, projectOptions, shownTasks, type TaskChoices } from './task-filters'

beforeEach(() => localStorage.clear())
afterEach(cleanup)

/**
 * The tasks share one updated_at, so in the sidebar tests the order of the rows cannot come from
 * their age.
 */
const task = (id: string, fields: object = {}) =>
  readSession({
    id,
    title: id,
    status: 'completed',
    updated_at: '2026-05-01T10:00:00Z',
    project_name: 'Shop',
    ...fields,
  })

function open(
  sessions = [
    task('done'),
    task('runs', { status: 'running' }),
    task('failed', { status: 'failed' }),
  ],
) {
  // Does nothing until a pin is requested: the mocked onSetPinned then puts the reject function of
  // its pending promise here. That lets a test look at the rows before the refusal as well as
  // after it.
  let refuse: () => void = () => undefined
  const actions = {
    onSelect: vi.fn<(id: string) => void>(),
    onSetPinned: vi.fn<() => Promise<void>>(
      () => new Promise((_, reject) => (refuse = () => reject(new Error('no')))),
    ),
    onRename: vi.fn<(id: string, title: string) => Promise<void>>(async () => undefined),
    onSetArchived: vi.fn<() => Promise<void>>(),
    onDelete: vi.fn<() => Promise<void>>(),
  }
  render(<CodeSidebarSessions sessions={sessions} selectedId={null} {...actions} />)
  // Wrapped in act, so that React has applied the refusal before the test goes on.
  return { ...actions, refuse: () => act(async () => refuse()) }
}

const rows = () =>
  [...document.querySelectorAll('[data-task-row]')].map(
    (row) => row.querySelector('.cut')?.textContent,
  )

/**
 * The title must be the one on screen, as it is part of the button's accessible name. The entry is
 * awaited because the menu appears only after the click.
 */
async function choose(title: string, entry: RegExp) {
  await userEvent.click(screen.getByRole('button', { name: `Actions for ${title}` }))
  await userEvent.click(await screen.findByRole('menuitem', { name: entry }))
}

test('who waits for the person comes first; a pin shows at once and goes back when refused', async () => {
  const { onSetPinned, refuse } = open()
  expect(rows()).toEqual(['failed', 'runs', 'done'])
  await choose('done', /^Pin/)
  expect(onSetPinned.mock.calls).toEqual([['done', true]])
  // The promise is still pending here, so this order comes from the choice alone and not from an
  // answer.
  expect(rows()).toEqual(['done', 'failed', 'runs'])
  await refuse()
  expect(rows()).toEqual(['failed', 'runs', 'done'])
  expect(screen.getByRole('status').textContent).toBe('Could not pin this task.')
})

test('a task is renamed in a dialog, which says why that failed; one at work stays', async () => {
  const { onRename } = open()
  // Only the first call fails. The second falls back to the mock's default, which resolves and
  // lets the dialog close.
  onRename.mockRejectedValueOnce(new Error('Too long.'))
  await choose('runs', /^Rename/)
  const dialog = await screen.findByRole('dialog')
  const field = within(dialog).getByRole('textbox')
  await userEvent.clear(field)
  // The spaces around the name must be gone by the time onRename is called.
  await userEvent.type(field, '  Till {Enter}')
  expect(onRename.mock.calls).toEqual([['runs', 'Till']])
  expect((await within(dialog).findByRole('alert')).textContent).toBe('Too long.')
  // The dialog has to be open still and keep the typed text for this second try.
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())

  // The row keeps its old title, because the sessions given to the component never change in this
  // test.
  await userEvent.click(screen.getByRole('button', { name: 'Actions for runs' }))
  const remove = await screen.findByRole('menuitem', { name: /^Delete/ })
  expect(remove.getAttribute('aria-disabled')).toBe('true')
})

test('projects of one name are told apart, and a deleted one still has its tasks', () => {
  // The first task names a project that has no record, the second one that has, and the third none
  // at all.
  const sessions = [
    task('a', { project_id: 'gone', project_name: null }),
    task('b', { project_id: 'one', source_path: '/old' }),
    task('c', { project_id: null, archived: true }),
  ]
  // Both are called Shop, so the labels need their folders. For 'one' that is /one from its
  // resource, not the /old of its session.
  const projects = ['one', 'two'].map((id) =>
    readProject({ id, name: 'Shop', resources: [{ kind: 'local_folder', path: `/${id}` }] }),
  )
  const labels = projectLabels(sessions, projects)
  expect(projectOptions(labels, sessions, projects).map(({ label }) => label)).toEqual([
    'All projects',
    'No project',
    'Shop — /one',
    'Shop — /two',
    'Unavailable project',
  ])
  const found = (choices: Partial<TaskChoices>) =>
    shownTasks(sessions, labels, {
      query: '',
      project: 'all',
      status: 'all',
      isArchived: false,
      sort: 'title',
      ...choices,
    }).map(({ id }) => id)
  expect(found({})).toEqual(['a', 'b'])
  // The archived task shows up only when isArchived is true; the call before this one leaves it
  // out.
  expect(found({ project: 'none', isArchived: true })).toEqual(['c'])
  // The query matches despite its spaces and capitals. Task a is not found, since its project
  // reads as unavailable.
  expect(found({ query: ' SHOP ' })).toEqual(['b'])
  expect(found({ status: 'attention' })).toEqual([])
})

test('how long ago', () => {
  // Without a zone the text is read as local time, so the expected date does not hang on where the
  // test runs.
  const now = Date.parse('2026-05-10T12:00:00')
  // The values sit on the borders of rounding: 89 seconds still give one minute and 90 give two,
  // 59.5 minutes become an hour, and 6.5 days turn into a date. The negative age lies in the
  // future and reads as now.
  const ages = [-60, 44, 45, 89, 90, 59.5 * 60, 6.5 * 86_400]
  expect(
    ages.map((seconds) =>
      formatCodeRelativeTime(new Date(now - seconds * 1000).toISOString(), now),
    ),
  ).toEqual(['now', 'now', '1m ago', '1m ago', '2m ago', '1h ago', 'May 4'])
  expect(formatCodeRelativeTime('soon', now)).toBe('')
})

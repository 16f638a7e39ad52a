/*
 * Runs the new task screen against stubbed API calls and checks mainly what reaches
 * codingApi.create, and when. Before each test, storage, drafts and the project selection are
 * reset and the calls get default answers; a test then replaces just the answers it needs to
 * differ. Two of the tests hold a promise open to look at the time between pressing Enter and the
 * answer that the start is waiting for.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearComposerDrafts } from '../../../lib/drafts/composer-drafts'
import { host } from '../../../platform/host'
import { codingApi } from '../../api/coding/client'
import {
  readComputer,
  readEngine,
  readInspection,
  readWorkspaceModes,
} from '../../api/coding/records/computers'
import { readProject } from '../../api/coding/records/projects'
import { readSession, readSourceContext } from '../../api/coding/records/session'
import { refreshAgentCatalog } from '../../state/data/agent-catalog'
import { savedConnections } from '../../state/data/connections'
import { taskActionError } from '../data/task-actions'
import { loadCodeProjects, selectCodeProject } from '../data/use-code-projects'
import { CodeNewTaskView } from './CodeNewTaskView'

/**
 * Stubbing a name again inside a test overrides the answer given in beforeEach.
 */
const stub = <Name extends keyof typeof codingApi>(name: Name) => vi.spyOn(codingApi, name)
const here = readComputer({ id: 'local', name: 'This computer', is_local: true, status: 'online' })
const ferry = readProject({
  id: 'ferry',
  name: 'Ferry',
  resources: [
    { kind: 'repository', id: 'web', name: 'ferry-web' },
    { kind: 'repository', id: 'api', name: 'ferry-api' },
  ],
})
/**
 * The id serves as name and path too, which is why a missing folder is later reported as "api".
 */
const folderOf = (id: string) => ({
  folder: { id, name: id, path: `/${id}`, base_branch: 'main' },
  inspection: readInspection({ exists: true, is_directory: true }),
  base_branch_available: true,
})

beforeEach(async () => {
  localStorage.clear()
  clearComposerDrafts()
  taskActionError.set('')
  stub('projects').mockResolvedValue([ferry])
  stub('engines').mockResolvedValue([
    readEngine({
      id: 'codex',
      label: 'Codex',
      available: true,
      features: { planning: 'supported' },
    }),
  ])
  stub('models').mockResolvedValue(['gpt'])
  stub('computers').mockResolvedValue([here])
  stub('projectComputers').mockResolvedValue([here])
  stub('projectResources').mockResolvedValue([])
  stub('projectFolders').mockResolvedValue(['web', 'api'].map(folderOf))
  stub('repositoryStatus').mockResolvedValue([])
  stub('skillLibrary').mockResolvedValue({ sources: [], items: [] })
  stub('sessions').mockResolvedValue([])
  stub('inspect').mockResolvedValue(readInspection({ exists: true, is_directory: true }))
  stub('workspaceModes').mockResolvedValue(
    readWorkspaceModes({ supported: ['in_place', 'worktree'], default: 'worktree' }),
  )
  // The projects are kept outside the component, so they are loaded once the stubs stand, and the
  // selection is cleared lest one test's project carries over into the next.
  await loadCodeProjects()
  selectCodeProject(null)
})
// Unmounts while the stubs still answer. In the other order, a screen that is still mounted could
// reach the real API.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const field = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Task prompt' })
/**
 * Matches the beginning only, because the label can also be "Start planning".
 */
const startButton = () => screen.getByRole<HTMLButtonElement>('button', { name: /^Start/ })
/**
 * Takes any text that ends in an ellipsis as a sign of loading, so a lasting text of that form
 * would make this wait until it times out.
 */
const untilNothingLoads = () => waitFor(() => expect(screen.queryByText(/…$/)).toBeNull())

test('a task that was begun without a folder begins once one is chosen', async () => {
  const create = stub('create').mockResolvedValue(readSession({ id: 'new' }))
  // Answers the folder dialog at once, so the single Enter below is enough: the start goes on by
  // itself when the path is there.
  vi.spyOn(host, 'pickCodeFolder').mockResolvedValue({ ok: true, path: '/home/ann/tides' })
  render(<CodeNewTaskView />)
  await screen.findByText('Choose a folder to start.')
  await userEvent.type(field(), 'Read the tides{Enter}')
  await waitFor(() => expect(create).toHaveBeenCalledOnce())
  // The mode is the default of the workspaceModes stub, hence the flag beside it, and the model is
  // the only one that the models stub offers.
  expect(create.mock.calls[0]?.[0]).toMatchObject({
    path: '/home/ann/tides',
    allow_direct_folder: true,
    prompt: 'Read the tides',
    workspace_mode: 'worktree',
    workspace_mode_is_default: true,
    model: 'gpt',
  })
  // The prompt is cleared only after the start has succeeded, which takes a moment longer than the
  // call.
  await waitFor(() => expect(field().value).toBe(''))
})

test('a task begins as soon as it can for who has sent it off before', async () => {
  // A remembered folder is what marks a person who has started a task before.
  localStorage.setItem('verdile-code:last-folder', '/home/ann/tides')
  const create = stub('create').mockResolvedValue(readSession({ id: 'new' }))
  let tell: (answer: ReturnType<typeof readInspection>) => void = () => undefined
  // The promise hands its resolver to tell as soon as it is made, so the test decides when the
  // inspection ends.
  stub('inspect').mockReturnValue(new Promise((resolve) => (tell = resolve)))
  render(<CodeNewTaskView />)
  await userEvent.type(field(), 'Read the tides{Enter}')
  // Enter came before the folder was known to exist. The start must wait for that, and then happen
  // without a second Enter.
  expect(create).not.toHaveBeenCalled()
  await act(async () => tell(readInspection({ exists: true, is_directory: true })))
  await waitFor(() => expect(create).toHaveBeenCalledOnce())
})

test('a refused start leaves everything as it was written, also for the next screen', async () => {
  localStorage.setItem('verdile-code:last-folder', '/home/ann/tides')
  stub('create').mockRejectedValue(new Error('The disk is full.'))
  const { unmount } = render(<CodeNewTaskView />)
  await userEvent.type(field(), 'Read the tides')
  // A click on a disabled button does nothing, so the test waits until the start is possible.
  await waitFor(() => expect(startButton().disabled).toBe(false))
  await userEvent.click(startButton())
  await screen.findByText('The disk is full.')
  expect(field().value).toBe('Read the tides')
  // Unmounting throws away the component's state, so the text on the second screen can only come
  // from the saved draft.
  unmount()
  render(<CodeNewTaskView />)
  expect(field().value).toBe('Read the tides')
})

test('a folder from last time that is gone is forgotten without a word', async () => {
  localStorage.setItem('verdile-code:last-folder', '/gone')
  stub('inspect').mockResolvedValue(readInspection({ exists: false }))
  render(<CodeNewTaskView />)
  await screen.findByText('Choose a folder to start.')
  // The key must be gone from storage too, or the next screen would try the same folder again.
  expect(localStorage.getItem('verdile-code:last-folder')).toBeNull()
  expect(screen.queryByRole('alert')).toBeNull()
})

test('who writes on while the folders are looked at has not started yet', async () => {
  const create = stub('create').mockResolvedValue(readSession({ id: 'new' }))
  render(<CodeNewTaskView />)
  // The selection changes outside React's own events, so act lets the screen render it before the
  // typing goes on.
  act(() => selectCodeProject('ferry'))
  await userEvent.type(field(), 'Mend the till')
  await waitFor(() => expect(startButton().disabled).toBe(false))
  let answer = () => {}
  // Put in place only after the button is enabled, so it catches the look that Enter sets off. It
  // holds for one call; later looks get the default answer again.
  stub('projectFolders').mockReturnValueOnce(
    new Promise((resolve) => {
      answer = () => resolve(['web', 'api'].map(folderOf))
    }),
  )
  // The words after Enter change the prompt while that look is still open. The answer then finds a
  // prompt other than the one sent off, and no task may be created from either.
  await userEvent.type(field(), '{Enter} and the lamp')
  await act(async () => answer())
  expect(create).not.toHaveBeenCalled()
  await waitFor(() => expect(startButton().disabled).toBe(false))
  // A second Enter is needed, and it sends the whole text.
  await userEvent.type(field(), '{Enter}')
  await waitFor(() => expect(create).toHaveBeenCalledOnce())
  expect(create.mock.calls[0]?.[0]).toMatchObject({
    project_id: 'ferry',
    prompt: 'Mend the till and the lamp',
    computer_id: 'local',
    resource_ids: undefined,
  })
})

test('a folder that is gone keeps the project from starting, and Enter leads to its settings', async () => {
  const openSettings = vi.fn<() => void>()
  const [web, api] = ['web', 'api'].map(folderOf)
  const gone = { ...api, inspection: readInspection({ exists: false }) }
  // One good folder does not make up for the missing one: the project as a whole cannot start. The
  // cast lets these short fixtures pass the type of the stub.
  stub('projectFolders').mockResolvedValue([web, gone] as never)
  render(<CodeNewTaskView onOpenProjectSettings={openSettings} />)
  act(() => selectCodeProject('ferry'))
  await screen.findByText('api no longer exists or is not a folder.')
  // With the start blocked, Enter opens the settings instead, where the folder can be mended.
  await userEvent.type(field(), 'Mend the till{Enter}')
  expect(startButton().disabled).toBe(true)
  expect(openSettings).toHaveBeenCalledOnce()
})

test('linked work words the prompt until the person does', async () => {
  savedConnections.set([{ engine: 'github', name: 'team', status: 'connected' } as never])
  stub('searchWorkItems').mockResolvedValue({ incomplete: false, items: [] })
  // Echoes the address that was typed, while the id and title are fixed; the prompt expected below
  // is made of those two.
  stub('readSourceContext').mockImplementation(async (_, { url }) =>
    readSourceContext({ provider: 'github', url, external_id: '#7', title: 'Charged twice' }),
  )
  render(<CodeNewTaskView />)
  const link = async () => {
    await userEvent.click(screen.getByRole('button', { name: /^Link/ }))
    const address = screen.getByRole('textbox', { name: 'Work item link' })
    await userEvent.type(address, 'https://github.com/a/b/issues/7{Enter}')
    await screen.findByText('Charged twice')
  }
  await link()
  expect(field().value).toBe('Work on #7: Charged twice')
  // Nobody has edited the suggested words, so they leave together with the link.
  await userEvent.click(screen.getByRole('button', { name: 'Remove #7' }))
  expect(field().value).toBe('')
  // From here on the prompt is the person's own, and linking the same item again must not replace
  // it.
  await userEvent.type(field(), 'My own words')
  await link()
  expect(field().value).toBe('My own words')
})

test('plan mode is turned on by its command, and asked for', async () => {
  localStorage.setItem('verdile-code:last-folder', '/home/ann/tides')
  const create = stub('create').mockResolvedValue(readSession({ id: 'new' }))
  render(<CodeNewTaskView />)
  // The engine stub reports planning as supported, and the command is typed only after that has
  // loaded.
  await untilNothingLoads()
  // The beginning of the command is enough. Enter takes the match and empties the field instead of
  // starting a task.
  await userEvent.type(field(), '/pl{Enter}')
  expect(field().value).toBe('')
  await userEvent.type(field(), 'Split the reader')
  await userEvent.click(await screen.findByRole('button', { name: 'Start planning' }))
  await waitFor(() => expect(create).toHaveBeenCalledOnce())
  expect(create.mock.calls[0]?.[0]).toMatchObject({ task_mode: 'plan' })
})

test('a task waits for a choice while nobody knows which model answers in chats', async () => {
  stub('models').mockResolvedValue(['', 'gpt-5.5'])
  // The catalog lives outside the screen and may still hold the models of an earlier test, so it
  // is refreshed after the new stub is in place.
  refreshAgentCatalog()
  selectCodeProject('ferry')
  render(<CodeNewTaskView />)
  await userEvent.type(field(), 'Read the tides')
  await screen.findByText('Choose another model.')
  expect(startButton().disabled).toBe(true)
})

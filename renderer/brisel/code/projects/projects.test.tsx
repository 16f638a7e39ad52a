/*
 * Runs the project dialogs as a person would, with the calls to the coding API mocked: once to
 * create a project from a repository address, once to leave half-done changes for the skills and
 * come back to them. The dialogs are opened and left through the same functions that the screens
 * use, so the shared stores are tested along with them.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { readProject } from '../../api/coding/records/projects'
import { loadCodeProjects } from '../data/use-code-projects'
import { goBack, visitSkills } from '../places/connectors-return'
import { openProjectSettings, projectDialog } from '../places/project-dialog'
import { watchCodePlace } from '../workspace/watch-place'
import { ProjectDialogs } from './ProjectDialogs'

// `scrollIntoView` is set by hand because simulated DOMs such as jsdom lack it, and the repository
// picker calls it when it appears.
beforeEach(() => {
  Element.prototype.scrollIntoView = vi.fn()
  vi.spyOn(codingApi, 'engines').mockResolvedValue([])
  vi.spyOn(codingApi, 'models').mockResolvedValue([])
  vi.spyOn(codingApi, 'computers').mockResolvedValue([])
  vi.spyOn(codingApi, 'workspaceModes').mockRejectedValue(new Error())
  vi.spyOn(codingApi, 'projectResources').mockResolvedValue([])
  vi.spyOn(codingApi, 'skillLibrary').mockResolvedValue({ sources: [], items: [] })
})
afterEach(() => {
  // The store belongs to the module and outlives the rendered tree, so an open dialog would show
  // up in the next test.
  projectDialog.set(null)
  cleanup()
  vi.restoreAllMocks()
})

test('a repository makes a project, and gives it its name', async () => {
  vi.spyOn(codingApi, 'projects').mockResolvedValue([])
  const create = vi.spyOn(codingApi, 'createProject').mockResolvedValue(readProject({ id: 'new' }))
  const user = userEvent.setup()
  render(<ProjectDialogs />)
  openProjectSettings(null)
  await user.click(await screen.findByText('Clone a repository'))
  await user.click(screen.getByText('Paste a repository URL'))
  // Enter adds the address, with no click on the button beside it. The project's name comes from
  // its last part without the ending: `Ferry.git` gives `Ferry`.
  await user.type(screen.getByLabelText('Repository URL'), 'git@example.org:team/Ferry.git{Enter}')
  await user.click(screen.getByText('Create project'))
  expect(create).toHaveBeenCalledWith(expect.objectContaining({ name: 'Ferry' }))
})

test('what was typed is there again after a look at the skills, and only that is saved', async () => {
  const shop = readProject({
    id: 'shop',
    name: 'Shop',
    resources: [{ kind: 'repository', id: 'web', name: 'web', source_url: 'https://x.org/web' }],
  })
  vi.spyOn(codingApi, 'projects').mockResolvedValue([shop])
  vi.spyOn(codingApi, 'project').mockResolvedValue(shop)
  const update = vi.spyOn(codingApi, 'updateProject').mockResolvedValue(shop)
  // The settings of an existing project show only once it is in the known list, so it has to be
  // loaded before they are opened.
  await loadCodeProjects()
  const endWatch = watchCodePlace()
  const user = userEvent.setup()
  render(<ProjectDialogs />)
  act(() => openProjectSettings('shop'))
  await user.type(await screen.findByLabelText('Project name'), ' 2')
  act(() => visitSkills('shop'))
  // The field is gone while the visit lasts, but the dialog's entry stays in the store with the
  // same opening number. The component is therefore not mounted anew, and `Shop 2` is still there
  // after `goBack`.
  await waitFor(() => expect(screen.queryByLabelText('Project name')).toBeNull())
  act(goBack)
  expect((await screen.findByLabelText<HTMLInputElement>('Project name')).value).toBe('Shop 2')
  await user.click(screen.getByText('Save changes'))
  expect(update).toHaveBeenCalledWith('shop', expect.objectContaining({ name: 'Shop 2' }))
  // Only the name was touched, so the resources must be left out of what is sent.
  expect(update.mock.calls[0]?.[1]).not.toHaveProperty('resources')
  endWatch()
})

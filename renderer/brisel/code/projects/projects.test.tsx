import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { readProject } from '../../api/coding/records/projects'
import { openProjectSettings, projectDialog } from '../workspace/project-dialog'
import { ProjectDialogs } from './ProjectDialogs'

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
  await user.type(screen.getByLabelText('Repository URL'), 'git@example.org:team/Ferry.git{Enter}')
  await user.click(screen.getByText('Create project'))
  expect(create).toHaveBeenCalledWith(expect.objectContaining({ name: 'Ferry' }))
})

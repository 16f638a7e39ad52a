/*
 * Tests the skills page, the editor and the dialog for a new source through what a person sees and
 * types. The API client is replaced by spies, so each test sets the answers it needs. Two tests
 * follow a failed read to its retry, the third the Enter key.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { CodeSkillsView } from './CodeSkillsView'
import { PersonalSkillEditor } from './editor/PersonalSkillEditor'
import { AddSkillSourceDialog } from './sources/AddSkillSourceDialog'

// Spies sit on the shared codingApi object and would reach into the next test if they weren't
// restored.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('a library that cannot be read is not called empty, and is read again', async () => {
  const read = vi.spyOn(codingApi, 'skillLibrary')
  // The one-time rejection is used up by the first read, so the retry gets the empty library.
  read.mockRejectedValueOnce(new Error('The server is away.'))
  read.mockResolvedValue({ sources: [], items: [] })
  render(<CodeSkillsView />)
  await screen.findByText('The server is away.')
  expect(screen.queryByText('No personal skills yet')).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await screen.findByText('No personal skills yet')
})

test('a skill that cannot be read can be asked for again', async () => {
  const skill = { name: 'Review', description: 'a', instructions: 'b', enabled: true, projects: [] }
  const read = vi.spyOn(codingApi, 'personalSkill')
  // The error has no message, so the dialog has to fall back on its own words.
  read.mockRejectedValueOnce(new Error())
  read.mockResolvedValue(skill)
  render(<PersonalSkillEditor open id="one" onClose={() => {}} />)
  await screen.findByText('Could not load this skill.')
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect((await screen.findByLabelText<HTMLInputElement>('Name')).value).toBe('Review')
})

test('Enter in a field adds the source, once there is one', async () => {
  const source = {
    id: 's',
    name: 'standards',
    repository: '/srv/standards',
    branch: 'main',
    revision: '',
    diff: '',
    enabled: true,
    item_count: 1,
    enabled_project_count: 0,
    update_available: false,
  }
  const add = vi.spyOn(codingApi, 'addSkillSource').mockResolvedValue(source)
  const onClose = vi.fn()
  render(<AddSkillSourceDialog open onClose={onClose} />)
  // No click is needed, as the repository field has the focus from the start. It is still empty,
  // so Enter must not add anything.
  await userEvent.keyboard('{Enter}')
  expect(add).not.toHaveBeenCalled()
  await userEvent.keyboard('/srv/standards{Enter}')
  // Adding is asynchronous, so the close has to be waited for.
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledWith(true))
})

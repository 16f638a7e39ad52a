import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { CodeSkillsView } from './CodeSkillsView'
import { PersonalSkillEditor } from './editor/PersonalSkillEditor'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('a library that cannot be read is not called empty, and is read again', async () => {
  const read = vi.spyOn(codingApi, 'skillLibrary')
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
  read.mockRejectedValueOnce(new Error())
  read.mockResolvedValue(skill)
  render(<PersonalSkillEditor open id="one" onClose={() => {}} />)
  await screen.findByText('Could not load this skill.')
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect((await screen.findByLabelText<HTMLInputElement>('Name')).value).toBe('Review')
})

/*
 * Drives the whole files panel through one visit: search, open a hit, pick lines, add them to the
 * prompt, page back, and meet a failed read. The API calls are replaced by spies, and each step
 * starts from the state the step before it left, so their order matters.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { workspaceFilesApi, type WorkspaceFileWindow } from '../../api/coding/operations/files'
import { readSession } from '../../api/coding/records/session'
import { readTaskDraft } from '../composer/task-draft'
import { CodeFilesPanel } from './CodeFilesPanel'

const LINES = 250
const windowOf = (
  resource: string,
  path: string,
  [first, last]: readonly [number, number],
): WorkspaceFileWindow => {
  // The file ends at 250, so a request for 220 to 419 yields 220 to 250.
  const end = Math.min(last, LINES)
  return {
    resource_id: resource,
    resource_name: 'api',
    path,
    name: path,
    content: Array.from({ length: end - first + 1 }, (_, at) => `line ${first + at}\n`).join(''),
    line_start: first,
    line_end: end,
    line_count: LINES,
    truncated: true,
    content_hash: 'one',
  }
}

// A stub, so that bringing the selected line into view needs no real layout.
Element.prototype.scrollIntoView = vi.fn()
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('a hit opens around its line, and picked lines go into the prompt', async () => {
  const folders = [
    { id: 'a', name: 'api' },
    { id: 'w', name: 'web' },
  ]
  vi.spyOn(workspaceFilesApi, 'resources').mockResolvedValue(folders)
  vi.spyOn(workspaceFilesApi, 'entries').mockResolvedValue([])
  const hit = { resource_id: 'a', resource_name: 'api', path: 'hold.ts', line: 240 }
  const search = vi.spyOn(workspaceFilesApi, 'search').mockResolvedValue([hit])
  const file = vi.spyOn(workspaceFilesApi, 'file')
  file.mockImplementation(async (_, resource, path, lines) => windowOf(resource, path, lines))
  render(<CodeFilesPanel session={readSession({ id: 'ferry' })} />)

  const field = await screen.findByLabelText('Search task files')
  // Blanks alone count as no query, so nothing may be sent even after the typing pause.
  fireEvent.change(field, { target: { value: '  ' } })
  await screen.findByText('No matches')
  expect(search).not.toHaveBeenCalled()
  fireEvent.change(field, { target: { value: 'hold' } })
  fireEvent.click(await screen.findByText('hold.ts'))
  const line = await screen.findByRole('option', { selected: true })
  expect(line.textContent).toBe('line 240')
  // The window begins 20 lines above the hit, 240 - 20 = 220, and asks for 200 lines, which makes
  // 419 the last.
  expect(file).toHaveBeenLastCalledWith('ferry', 'a', 'hold.ts', [220, 419])
  expect(screen.getAllByRole('option')).toHaveLength(31)

  // The pick grows upwards from 240 to 232, yet the reference must name the lower number first.
  // The `api/` in front of its name is there because the task has two folders.
  fireEvent.click(screen.getByText('line 232'), { shiftKey: true })
  fireEvent.click(screen.getByText('Add to prompt'))
  expect(readTaskDraft('ferry').references).toMatchObject([
    {
      name: 'api/hold.ts:232-240',
      path: 'a:hold.ts#L232-240',
      line_start: 232,
      line_end: 240,
      content_hash: 'one',
    },
  ])

  expect(screen.getByLabelText('Next').hasAttribute('disabled')).toBe(true)
  await act(async () => fireEvent.click(screen.getByLabelText('Previous')))
  // One window back from 220 starts at 220 - 200 = 20.
  expect(file).toHaveBeenLastCalledWith('ferry', 'a', 'hold.ts', [20, 219])
  file.mockRejectedValue(new Error('This file is not there any more.'))
  await act(async () => fireEvent.click(screen.getByLabelText('Previous')))
  expect(screen.getByRole('alert').textContent).toBe('This file is not there any more.')
  // A failed read leaves the last good window on screen beside the alert.
  expect(screen.getByText('line 20')).toBeTruthy()
})

/*
 * Uses the review of a task as a person would: components are rendered, clicked and typed into,
 * and then the calls that reach the mocked server are compared with what was meant. Requests,
 * drafts and navigation are the real ones, so a test also covers what they keep between two
 * renders. The server mocks and the `isOccupied` switch are shared by the whole file, and the
 * hooks around each test put the switch, the drafts and the recorded calls back.
 */
import { act, cleanup, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearComposerDrafts } from '../../../lib/drafts/composer-drafts'
import { ApiError } from '../../api/core'
import { readDiffFile } from '../../api/coding/records/review'
import { readSession } from '../../api/coding/records/session'
import { openCodeRoute, selectCodeTask } from '../data/navigation'
import { useProjectActions } from '../data/use-project-actions'
import { reviewNotePrompt } from './changes/note-prompt'
import { FileReview } from './changes/FileReview'
import { ApplyLocally } from './deliver/ApplyLocally'
import { GitIdentityForm } from './deliver/GitIdentityForm'
import { ProjectChecks } from './deliver/ProjectChecks'
import { commitChanges } from './requests'
import { canApplyLocally, isTracked, offersGitOptions, offersPullRequests } from './task-folders'

/**
 * `vi.mock` is moved above the imports. Its factories can use this object only because
 * `vi.hoisted` is moved up with them.
 */
const server = vi.hoisted(() => ({
  apply: vi.fn<() => Promise<unknown>>(async () => ({})),
  commit: vi.fn<(id: string, message: string) => Promise<unknown>>(),
  setGitIdentity: vi.fn<(identity: object) => Promise<unknown>>(async () => null),
  validate: vi.fn<() => Promise<unknown>>(async () => []),
  refreshProjectCommands: vi.fn<() => Promise<unknown>>(),
  projectActions: vi.fn<() => Promise<unknown>>(),
  reviewFile: vi.fn<(id: string, review: object) => Promise<unknown>>(async () => []),
}))
vi.mock('../../api/coding/client', () => ({ codingApi: server }))
/**
 * An object, so that tests can change its field after the mocked hooks were made. Nothing tells
 * React of a change: a component sees it at its next render.
 */
const task = vi.hoisted(() => ({ isOccupied: false }))
vi.mock('./use-can-change', () => ({
  useCanChange: () => !task.isOccupied,
  useIsOccupied: () => task.isOccupied,
}))

// Drafts outlive the component they were typed into. Left in place, the note of one test would
// stand in the field of the next, as both use task 'one' and the same path.
beforeEach(() => {
  clearComposerDrafts()
  task.isOccupied = false
})
afterEach(() => {
  cleanup()
  // Forgets the calls, which several tests count exactly. The default answers given to `vi.fn`
  // stay.
  vi.clearAllMocks()
})

test.each([
  ['a copy in a project', { project_id: 'p', workspace_kind: 'git_worktree' }, 'apply pulls'],
  ['a copy of a folder', { workspace_kind: 'git_worktree' }, 'apply git'],
  ['elsewhere', { workspace_kind: 'git_worktree', computer_is_local: false }, ''],
  [
    'the person’s own folder',
    {
      project_id: 'p',
      workspace_mode: 'in_place',
      workspace_kind: 'direct_folder',
      base_revision: 'a',
    },
    'git',
  ],
  ['a folder without git', { workspace_kind: 'direct_folder' }, 'untracked'],
])('what can be done with the changes of a task in %s', (_, fields, expected) => {
  const session = readSession({ id: 'one', ...fields })
  // The words are joined in this order, and what does not apply drops out. The empty string
  // expected for 'elsewhere' thus means that git tracks the folder, but nothing is offered.
  const found = [
    canApplyLocally(session) && 'apply',
    offersPullRequests(session) && 'pulls',
    offersGitOptions(session) && 'git',
    !isTracked(session) && 'untracked',
  ]
  expect(found.filter(Boolean).join(' ')).toBe(expected)
})

test('a note names its file and lines to the agent, and stays where it is not sent', async () => {
  const file = readDiffFile({ path: 'src/pay.ts', unstaged: true })
  expect(reviewNotePrompt(file, 'ferry', 'Shorter', 'lines 12–15')).toMatch(
    /^Address this review note for ferry\/src\/pay\.ts at lines 12–15:\n\nShorter\n\nInspect/,
  )
  const onNote = vi.fn<(note: string) => Promise<unknown>>()
  // Only the first sending fails. Later calls answer undefined, which counts as sent.
  onNote.mockRejectedValueOnce(new Error('The server is away.'))
  const review = { taskId: 'one', file, selectionLabel: '', editsOriginal: false, onNote }
  render(<FileReview {...review} />)
  await userEvent.click(screen.getByRole('button', { name: 'Ask Codex' }))
  // Two spaces are no note, so the shortcut sends nothing. They stay in the field, and the next
  // line types after them: what is sent is 'Shorter', without them.
  await userEvent.keyboard('  {Control>}{Enter}{/Control}')
  expect(onNote).not.toHaveBeenCalled()
  await userEvent.keyboard('Shorter{Control>}{Enter}{/Control}')
  expect(onNote).toHaveBeenCalledExactlyOnceWith('Shorter')
  // Takes the component away together with its state. The text found after the next render can
  // only come from the kept draft.
  cleanup()
  render(<FileReview {...review} />)
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  expect(field.value.trim()).toBe('Shorter')
  await userEvent.click(screen.getByRole('button', { name: 'Send to Codex' }))
  // The field closes once the note has been sent, in contrast to the failed attempt, after which
  // the text was still there.
  await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
})

test('a note that is sent while something else is being done waits for that, unless it is changed', async () => {
  const file = readDiffFile({ path: 'src/pay.ts', unstaged: true })
  const onNote = vi.fn<(note: string) => Promise<unknown>>(async () => null)
  const review = { taskId: 'one', file, selectionLabel: '', editsOriginal: false, onNote }
  const { rerender } = render(<FileReview {...review} />)
  // The rerender is needed for the component to notice the switch.
  const occupy = (isOccupied: boolean) => {
    task.isOccupied = isOccupied
    rerender(<FileReview {...review} />)
  }
  await userEvent.click(screen.getByRole('button', { name: 'Ask Codex' }))
  occupy(true)
  // Sends 'Short' while the task is occupied, then types on. The change calls the waiting note
  // off, so nothing goes out when the task is free again.
  await userEvent.keyboard('Short{Control>}{Enter}{/Control}er')
  occupy(false)
  expect(onNote).not.toHaveBeenCalled()
  occupy(true)
  // This time the text stays as it was sent, and the note leaves by itself as soon as the task is
  // free.
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  expect(onNote).not.toHaveBeenCalled()
  occupy(false)
  await waitFor(() => expect(onNote).toHaveBeenCalledExactlyOnceWith('Shorter'))
})

test('nothing is discarded before the person has confirmed it', async () => {
  const file = readDiffFile({ path: 'a.ts', staged: true })
  const note = async () => null
  render(<FileReview taskId="one" file={file} selectionLabel="" editsOriginal onNote={note} />)
  await userEvent.click(screen.getByRole('button', { name: 'Discard changes to a.ts' }))
  expect(screen.getByText(/any edits made before this task started/)).toBeTruthy()
  expect(server.reviewFile).not.toHaveBeenCalled()
  // A name given as a string has to match in full, so this finds the button that confirms, not the
  // one that names the file.
  await userEvent.click(screen.getByRole('button', { name: 'Discard changes' }))
  // The file was read without a folder, and the request then carries 'folder'.
  const review = { folder_id: 'folder', path: 'a.ts', action: 'discard' }
  expect(server.reviewFile).toHaveBeenCalledExactlyOnceWith('one', review)
})

test('a commit waits until git knows who makes it, and is then made', async () => {
  // The code makes the difference: `commitChanges` answers false for this one and throws other
  // failures on.
  const refusal = { status: 409, code: 'git_identity_missing' }
  server.commit.mockRejectedValueOnce(new ApiError('Who are you?', refusal))
  server.commit.mockResolvedValueOnce(null)
  // The refused message is now kept for the task. The form rendered next is given only the task id
  // and finds the message there.
  expect(await commitChanges('one', 'Hold seats')).toBe(false)
  render(<GitIdentityForm taskId="one" />)
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save and commit' })
  await userEvent.type(screen.getByLabelText('Name for Git commits'), ' Ada ')
  await userEvent.type(screen.getByLabelText('Email for Git commits'), 'ada@')
  // 'ada@' is not yet an address that can be saved. The rest is typed into the same field, which
  // still has the focus.
  expect(save.disabled).toBe(true)
  await userEvent.keyboard('example.org{Enter}')
  await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
  // The spaces typed around the name are gone.
  expect(server.setGitIdentity).toHaveBeenCalledWith({ name: 'Ada', email: 'ada@example.org' })
  expect(server.commit).toHaveBeenLastCalledWith('one', 'Hold seats')
})

test('a task offers the commands that its project has by now', async () => {
  server.projectActions.mockResolvedValueOnce({ items: [], preview_pending: false })
  // The hook loads the empty list first. It is not rendered again by the test, so the new commands
  // have to reach it through what it shares with `ProjectChecks`.
  const { result } = renderHook(() => useProjectActions('ferry'))
  const items = [{ id: 'dev', resource_id: 'shop' }]
  // Holds for all later calls, unlike the single answer above.
  server.projectActions.mockResolvedValue({ items, preview_pending: false })
  server.refreshProjectCommands.mockResolvedValue({ validate_count: 0, run_count: 1 })
  render(<ProjectChecks taskId="ferry" />)
  await userEvent.click(screen.getByText('Run checks'))
  await userEvent.click(await screen.findByText('Use latest project commands'))
  await waitFor(() => expect(result.current.actions).toEqual(items))
})

// Both files have status 'A', so the words depend on `is_committed` alone: a file that git has
// never stored cannot be brought back.
test.each([
  [{ is_committed: true }, 'a.txt will go back to its last committed version'],
  [{ is_committed: false }, '"a.txt" will be permanently deleted'],
])('says what becomes of a file whose changes are discarded: %j', async (state, words) => {
  const file = readDiffFile({ path: 'a.txt', status: 'A', unstaged: true, ...state })
  const onNote = async () => undefined
  render(<FileReview taskId="one" file={file} selectionLabel="" editsOriginal onNote={onNote} />)
  await userEvent.click(screen.getByRole('button', { name: 'Discard changes to a.txt' }))
  expect(screen.getByRole('dialog').textContent).toContain(words)
})

test('what was applied can be applied again once another task was chosen', async () => {
  const session = readSession({ id: 'one', workspace_kind: 'git_worktree' })
  const files = [readDiffFile({ path: 'a.txt', status: 'M', patch: '+a' })]
  selectCodeTask('one')
  const { rerender } = render(<ApplyLocally session={session} files={files} />)
  await userEvent.click(screen.getByRole('button', { name: 'Apply locally' }))
  await userEvent.click(screen.getByRole('button', { name: 'Apply changes' }))
  await screen.findByRole('button', { name: 'Applied' })
  // Going to the list chooses no other task, so the button still says 'Applied'. The component
  // stays mounted throughout, which means that the reset below comes from the choice of 'two' and
  // not from a fresh start.
  openCodeRoute('tasks')
  rerender(<ApplyLocally session={session} files={files} />)
  // `getByRole` throws where nothing matches, so the bare call is the check.
  screen.getByRole('button', { name: 'Applied' })
  // `act` lets React render the change before the next query looks for the button.
  act(() => selectCodeTask('two'))
  screen.getByRole('button', { name: 'Apply locally' })
})

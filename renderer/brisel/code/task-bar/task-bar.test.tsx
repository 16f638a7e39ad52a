/*
 * Checks recovery and project commands through what a person clicks and sees, with the real hooks
 * and stores and only the API calls replaced. The first test follows a saved copy, which needs no
 * question, and then a fresh one, which does. The second starts a command, first with success and
 * then with a failure. Both use the session 'ferry', which has to be the selected task.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { readRecoveryOption } from '../../api/coding/records/computers'
import { readProjectAction } from '../../api/coding/records/review'
import { readSession } from '../../api/coding/records/session'
import { selectCodeTask } from '../data/navigation'
import { taskActionError } from '../data/task-actions'
import { useProjectActions } from '../data/use-project-actions'
import { openPanels } from '../places/open-panels'
import { RecoveryDialog } from './RecoveryDialog'
import { RunTools } from './RunTools'
import { useRecovery } from './use-recovery'

/**
 * The capability is needed: without it RunTools renders nothing and no button would be found.
 */
const session = readSession({ id: 'ferry', task_capabilities: { project_actions: true } })

beforeEach(() => {
  // Selected before each test because the code under test compares with the selected task when a
  // reply arrives.
  selectCodeTask('ferry')
  // A plain assignment, not a spy, so restoreAllMocks does not put the former value back.
  Element.prototype.scrollIntoView = vi.fn()
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * Joins the hook and the dialog as the application would, with a button to begin, so the whole way
 * from click to request is covered.
 */
function Recovery() {
  const recovery = useRecovery(session)
  return (
    <>
      <button type="button" onClick={recovery.begin}>
        Begin
      </button>
      <RecoveryDialog recovery={recovery} />
    </>
  )
}

test('a saved copy is reopened at once, and a fresh one only once the person has agreed', async () => {
  // Both options are on the same computer, so the mode alone makes the difference between the two
  // halves.
  const option = (mode: string) => readRecoveryOption({ mode, computer: { id: 'local' } })
  const options = vi.spyOn(codingApi, 'recoveryOptions').mockResolvedValue([option('restore')])
  const recover = vi.spyOn(codingApi, 'recover').mockResolvedValue(session)
  vi.spyOn(codingApi, 'sessions').mockResolvedValue([session])
  render(<Recovery />)
  fireEvent.click(screen.getByText('Begin'))
  // The last argument is false for a saved copy; it was sent without anything being clicked in the
  // dialog.
  await vi.waitFor(() => expect(recover).toHaveBeenLastCalledWith('ferry', 'local', false))

  options.mockResolvedValue([option('recreate')])
  // Clearing forgets the call from the first half, or the check below that nothing was sent yet
  // would fail.
  recover.mockClear().mockRejectedValueOnce(new Error('The disk is full'))
  fireEvent.click(screen.getByText('Begin'))
  const agree = await screen.findByText('Start fresh copy')
  expect(recover).not.toHaveBeenCalled()
  fireEvent.click(agree)
  await screen.findByText('The disk is full')
  // After agreeing, the same call is made with true.
  expect(recover).toHaveBeenLastCalledWith('ferry', 'local', true)
  // The failure belongs to the open dialog and must not show up a second time as an error of the
  // task.
  expect(taskActionError.get()).toBe('')
})

test('a command of the project runs in a terminal, which opens', async () => {
  const action = readProjectAction({ id: 'dev', label: 'Start the site', resource_id: 'shop' })
  const page = { items: [action], preview_pending: false }
  vi.spyOn(codingApi, 'projectActions').mockResolvedValue(page)
  const run = vi.spyOn(codingApi, 'runProjectAction')
  run.mockResolvedValue({ terminal_id: 'first', label: 'dev', preview_pending: false })
  // RunTools only reads actions that are already known; this hook loads them for it.
  renderHook(() => useProjectActions('ferry'))
  render(<RunTools session={session} />)
  fireEvent.click(await screen.findByLabelText('Run Start the site'))
  // The id from the reply has reached the panel, so this is more than the terminal panel merely
  // being open.
  await vi.waitFor(() => expect(openPanels.get().below?.at).toBe('first'))
  run.mockRejectedValue(new Error('No such command'))
  await act(async () => fireEvent.click(screen.getByLabelText('Run Start the site')))
  await vi.waitFor(() => expect(taskActionError.get()).toBe('No such command'))
})

/*
 * Renders the button with a real viewer session on a host posing as the phone app, presses
 * Download, and checks where the message ends up: in a toast, not in the session's failure.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, onTestFinished, vi } from 'vitest'
import { host } from '../../../../platform/host'
import { mobileDownloadMessage } from '../../../state/auth-files'
import { connectToasts } from '../../../state/store/toasts'
import { createViewerSession, SessionContext } from '../session'
import { OpenButton } from './OpenButton'

it('says once in the phone app that no file can be saved there, and calls that no failure', async () => {
  // The host is one object shared by all who import it, so the flag is put back even if the test
  // fails.
  Object.assign(host, { isMobileShell: true })
  onTestFinished(() => {
    Object.assign(host, { isMobileShell: false })
    cleanup()
  })
  const told = vi.fn()
  connectToasts({ add: ({ title }) => told(title), close: () => {} })
  const artifact = { path: '/p/menu.html', serveUrl: '/api/v1/previews/t/menu.html' }
  const session = createViewerSession({
    artifact,
    number: 1,
    taskId: null,
    asksToShare: false,
    showsComments: false,
    view: null,
  })
  render(
    <SessionContext value={session}>
      <OpenButton artifact={artifact} />
    </SessionContext>,
  )
  await userEvent.click(screen.getByRole('button', { name: 'Download' }))
  // The click does not wait for the download. Comparing the whole list of calls also proves that
  // the toast came just once.
  await vi.waitFor(() => expect(told.mock.calls).toEqual([[mobileDownloadMessage()]]))
  expect(session.failure.get()).toBe('')
})

/*
 * Runs the Drive path for a message from the account lookup to the attachments, with the network
 * and the picker replaced. It checks that a partly refused pick both throws and keeps the granted
 * file.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import { composerAttachments } from '../../state/store/composer'
import { addDriveFilesToMessage } from './drive'

test('who picks a file that Google keeps back is told, and has the others', async () => {
  // Registered first, so the stubs are also undone when an expectation fails.
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })
  const account = {
    engine: 'google_drive',
    name: 'ines',
    fields: { account_email: 'ines@b.example' },
  }
  // The list request gets one account, which avoids the account dialog; other requests get the
  // account itself, whose email the picker needs.
  vi.stubGlobal('fetch', async (url: string) =>
    Response.json(String(url).endsWith('/connections/') ? [account] : account),
  )
  const prices = { id: 'p', name: 'Prices' }
  vi.spyOn(host, 'pickDriveFiles').mockResolvedValue({
    ok: true,
    files: [prices],
    newFiles: [prices],
    failed: [{ id: 'w', name: 'Wages', reason: 'notFound' }],
  })
  await expect(addDriveFilesToMessage('new', 'general')).rejects.toThrow(
    /Google didn't actually grant access to this file .* Wages$/,
  )
  // Checked after the rejection: the attachment must already be there when the error is thrown.
  expect(composerAttachments('new').map(({ name }) => name)).toEqual(['Prices'])
})

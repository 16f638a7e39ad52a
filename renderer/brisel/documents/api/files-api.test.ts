import { expect, it, onTestFinished, vi } from 'vitest'
import { host } from '../../../platform/host'
import { mobileDownloadMessage } from '../../state/auth-files'
import { downloadDocExport } from './files-api'

it('has no file made in the phone app, which could not save it', async () => {
  const fetched = vi.fn(async () => new Response('# Menu'))
  vi.stubGlobal('fetch', fetched)
  Object.assign(host, { isMobileShell: true })
  onTestFinished(() => {
    Object.assign(host, { isMobileShell: false })
    vi.unstubAllGlobals()
  })
  await expect(downloadDocExport('general', 'menu', 'md')).rejects.toThrow(mobileDownloadMessage())
  expect(fetched).not.toHaveBeenCalled()
})

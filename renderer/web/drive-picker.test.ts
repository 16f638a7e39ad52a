/*
 * Runs picks through the real picker module against a fake widget and a stubbed fetch. One pick is
 * followed from the token request to the saved files, then one is cancelled and one is refused for
 * its file id. The picks share one widget object, so its shown flag must be false again before the
 * second wait means anything.
 */
import { expect, test, vi } from 'vitest'
import { cancelDrivePickerInPage, pickDriveFilesInPage } from './drive-picker'

const account = { engine: 'google_drive', name: 'work', accountEmail: 'mara@example.com' }

/** Google's widget, of which this page sees little: each step answers the builder itself. */
function installWidget() {
  const widget = { title: '', isShown: false, tell: (_news: object) => {} }
  const builder: object = new Proxy(
    {},
    {
      // Whatever step is asked for exists and returns the same object, so chains of any length
      // work, for views as well as for the builder.
      get: (_, step) => (given: never) => {
        if (step === 'setTitle') widget.title = given
        if (step === 'setCallback') widget.tell = given
        return step === 'build' ? { setVisible: (is: boolean) => (widget.isShown = is) } : builder
      },
    },
  )
  // What a constructor answers takes the place of what it made.
  const Made = function Made() {
    return builder
  }
  const picker = { PickerBuilder: Made, DocsView: Made, ViewId: {}, Feature: {} }
  vi.stubGlobal('google', { picker })
  // With gapi already present, no script element is added to the document.
  vi.stubGlobal('gapi', { load: (_: string, done: { callback: () => void }) => done.callback() })
  return widget
}

test('files are picked in the page and kept with their project', async () => {
  const widget = installWidget()
  const asked: [string, unknown][] = []
  vi.stubGlobal('fetch', async (address: string, request: { readonly body: string }) => {
    asked.push([new URL(address, 'http://page').pathname, JSON.parse(request.body)])
    return Response.json({ access_token: 't', account_email: 'mara@example.com' })
  })
  const picking = pickDriveFilesInPage({ ...account, projectName: 'Bakery' })
  await vi.waitFor(() => expect(widget.isShown).toBe(true))
  expect(widget.title).toBe('Choose files from mara@example.com')
  // This news ends nothing: the pick has to stay open until the files arrive.
  widget.tell({ action: 'loaded' })
  widget.tell({ action: 'picked', docs: [{ id: 'recipes', name: 'Recipes' }] })
  // The stubbed answer holds no list of files, so the picked ones are returned.
  expect(await picking).toMatchObject({ ok: true, newFiles: [{ id: 'recipes' }] })
  expect(widget.isShown).toBe(false)
  expect(asked).toEqual([
    ['/api/v1/connectors/oauth/google_drive/picker/token', { name: 'work' }],
    [
      '/api/v1/connectors/connections/google_drive/work/picked-files',
      { files: [expect.objectContaining({ id: 'recipes', projects: ['Bakery'] })] },
    ],
  ])

  const given = pickDriveFilesInPage(account)
  await vi.waitFor(() => expect(widget.isShown).toBe(true))
  cancelDrivePickerInPage()
  expect(await given).toEqual({ ok: false, reason: 'cancelled' })
  // The slash and dots fail the id check before any request is made.
  expect(await pickDriveFilesInPage({ ...account, fileIds: ['../x'] })).toMatchObject({ ok: false })
})

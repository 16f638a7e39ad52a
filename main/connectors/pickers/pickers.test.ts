import { expect, test, vi } from 'vitest'
import type { PostResult } from '../../../shared/ipc-records'
import { publishWithApproval } from '../publish-approval'
import { postWithAppSecret } from '../app-secret-post'
import {
  cancelCurrentDrivePicker,
  isValidDriveFileIds,
  openDrivePickerFlow,
} from './drive-picker-service'
import { fetchNotionPage, searchNotionPages } from './notion-pages'
import { pickDriveFiles } from './pick-drive-files'
import { verifyPickedFiles } from './picked-files'
import { parseAppIdFromClientId } from './picker-access'

/**
 * The token and the address carry markup on purpose: one stands inside a script and the other in
 * the page's text, and each needs its own escaping.
 */
const page = {
  accessToken: 'secret-token</script>',
  apiKey: 'k',
  appId: '1',
  accountEmail: 'ann@<b>.test',
  fileIds: ['f1'],
}

/** What a browser does with the page: opens it, and reports. */
const report = (address: string, values: object) => {
  const state = new URL(address).searchParams.get('state')
  // The values come after the state, so a test can overwrite it with a wrong one.
  const body = JSON.stringify({ state, ...values })
  return fetch(new URL('/result', address), { method: 'POST', body })
}

test('the page with the token is served once, and only its own report counts', async () => {
  const statuses: number[] = []
  let html = ''
  const result = await openDrivePickerFlow(page, {
    openBrowser: async (address) => {
      const visit = async (url: string | URL) => {
        const response = await fetch(url)
        statuses.push(response.status)
        return response.text()
      }
      // The wrong guess goes first, to show that it doesn't use up the single serving.
      await visit(new URL('/?state=guessed', address))
      html = await visit(address)
      // The same correct address again, as from the browser's history.
      await visit(address)
      statuses.push((await report(address, { state: 'guessed', files: [] })).status)
      // Of the three entries one survives: '../b' is no valid id, and 'x' is no record.
      await report(address, { files: [{ id: 'a', name: 'A', extra: 1 }, { id: '../b' }, 'x'] })
    },
  })
  // In order: the guessed state, the first true visit, the second visit and the report with a
  // wrong state. The status of the last report isn't collected.
  expect(statuses).toEqual([403, 200, 403, 403])
  expect(html).toContain(String.raw`secret-token\u003c/script>`)
  expect(html).not.toContain('ann@<b>')
  // The extra field is gone, and what the page left out is filled with empty text or null.
  const file = { id: 'a', name: 'A', mimeType: '', iconUrl: '', url: '', resourceKey: null }
  expect(result).toEqual({ ok: true, files: [file] })
})

// Covers four endings: a timeout, a cancel, a newer attempt and a browser that doesn't open.
test('a wait ends with a reason, and with advice where the account seems to be another', async () => {
  const signal = 'suspected-account-mismatch'
  const late = await openDrivePickerFlow(page, {
    // Long enough for the report to come first on a busy machine.
    timeoutMs: 2000,
    openBrowser: async (address) => {
      await report(address, { signal })
    },
  })
  expect(late).toMatchObject({ reason: expect.stringMatching(/^Picker timed out.*active Google/) })
  // The same signal as before, but the wait ends by a cancel, so the advice must not appear.
  const cancelled = openDrivePickerFlow(page, {
    openBrowser: async (address) => {
      await report(address, { signal })
      cancelCurrentDrivePicker()
    },
  })
  expect(await cancelled).toEqual({ ok: false, reason: 'Picker cancelled.' })
  // This browser never reports, so just the start of the second attempt can end the first. That
  // happens while the first is still opening its port, before it waits for the files.
  const first = openDrivePickerFlow(page, { openBrowser: async () => {} })
  const second = openDrivePickerFlow(page, {
    openBrowser: () => Promise.reject(new Error('none')),
  })
  expect(await first).toEqual({ ok: false, reason: 'Picker cancelled.' })
  expect(await second).toEqual({
    ok: false,
    reason: 'Could not open a browser for the Drive picker: none',
  })
})

test('a file counts once it can be read', async () => {
  // Counts the requests for each id, so that the answer can depend on the try.
  const tries = new Map<string, number>()
  const send = async (url: string) => {
    const id = /files\/(\w+)/.exec(url)?.[1] ?? ''
    tries.set(id, (tries.get(id) ?? 0) + 1)
    // The third request succeeds, which means after two of the three delays. The other file is
    // refused all four times.
    if (id === 'slow' && tries.get(id) === 3) return Response.json({ id })
    return Response.json({ error: { errors: [{ reason: 'notFound' }] } }, { status: 404 })
  }
  const files = [
    { id: 'slow', name: 'Slow' },
    { id: 'never', name: 'Never', resourceKey: 'k' },
  ]
  // Short delays keep the retries without the seconds of waiting.
  expect(await verifyPickedFiles('t', files, { send, delays: [1, 1, 1] })).toEqual({
    verified: [files[0]],
    failed: [{ id: 'never', name: 'Never', reason: 'notFound, has resourceKey' }],
  })
})

test('what was picked is kept for its project, and a failed save is told', async () => {
  const connection = { engine: 'google_drive', name: 'Work', accountEmail: 'a@b' }
  // One file for each fate: already kept, newly saved, and picked but not readable.
  const [kept, fresh, lost] = ['kept', 'fresh', 'lost'].map((id) => ({ id, name: id }))
  const failed = [{ id: 'lost', name: 'lost', reason: 'gone' }]
  // Puts the kept file in front, as a server would that adds to its list.
  const saved = vi.fn(async (_e: string, _n: string, files: readonly object[]) => ({
    ok: true as const,
    files: [kept, ...files],
  }))
  const access = { ok: true, accessToken: 't', expiresAt: '', apiKey: 'k', appId: '1' } as const
  const world = {
    getPickerAccess: async () => access,
    openDrivePickerFlow: async () => ({ ok: true, files: [fresh, lost] }) as const,
    verifyPickedFiles: async () => ({ verified: [fresh], failed }),
    getPickedFiles: async () => [kept],
    savePickedFiles: saved,
  } as unknown as Parameters<typeof pickDriveFiles>[2]
  const focus = vi.fn()
  // Just the readable file gets the project's name.
  const newFiles = [{ ...fresh, projects: ['Bakery'] }]
  const options = { ...connection, projectName: 'Bakery' }
  expect(await pickDriveFiles(options, focus, world)).toEqual({
    ok: true,
    files: [kept, ...newFiles],
    newFiles,
    failed,
  })
  expect(focus).toHaveBeenCalledOnce()
  // Nothing picked: the kept list comes back, and the result has no failed field because no check
  // ran.
  const closed = { ...world, openDrivePickerFlow: async () => ({ ok: true, files: [] }) as const }
  expect(await pickDriveFiles(options, focus, closed as typeof world)).toEqual({
    ok: true,
    files: [kept],
    newFiles: [],
  })
  const fileIds = ['a"b']
  expect(isValidDriveFileIds(fileIds)).toBe(false)
  // The required names are all there, so the refusal can come from nothing but the id.
  expect(await pickDriveFiles({ ...connection, fileIds }, focus, world)).toEqual({
    ok: false,
    reason: 'Invalid file id.',
  })
  expect(['123-x.apps', 'x-1'].map(parseAppIdFromClientId)).toEqual(['123', ''])
})

test('the server’s secret routes get only what they take', async () => {
  const post = vi.fn(async (): Promise<PostResult> => ({ ok: true, data: null }))
  // Exactly at the limit, so it must still be sent. The first refused call below is one character
  // longer.
  await searchNotionPages('Work', 'x'.repeat(200), post)
  expect(post).toHaveBeenCalledOnce()
  const refused = [
    await searchNotionPages('Work', 'x'.repeat(201), post),
    await searchNotionPages('', 'x', post),
    await fetchNotionPage('Work', '', post),
    await publishWithApproval({ kind: 'publish', path: '/a', approvedDatasources: [] }, post),
  ]
  expect(refused.every(({ ok }) => !ok)).toBe(true)
  // Still the one call from above: none of the four refused requests was sent.
  expect(post).toHaveBeenCalledOnce()
  // The secret is there to prove that it is left out of what is posted.
  const approvedDatasources = [{ engine: 'pg', name: 'Sales', secret: 's' }]
  const options = { path: '/a', access: { kind: 'public' }, approvedDatasources }
  await publishWithApproval({ kind: 'update', ...options }, post)
  expect(post).toHaveBeenLastCalledWith('/publish/update', {
    path: '/a',
    approved_datasources: [{ engine: 'pg', name: 'Sales' }],
  })
})

test('the server’s own refusal comes back as it is, and an unproved server gets nothing', async () => {
  const ask = vi.fn(
    async () => new Response('slow down', { status: 429, headers: { 'Retry-After': '9' } }),
  )
  // Both the server and the check that comes before it are replaced, so each can be tried alone.
  const post = (refusal: () => { ok: false; reason: string } | null) =>
    postWithAppSecret('/publish', {}, { ask, refusal })
  // Status, text and the Retry-After header arrive unchanged, so a caller can tell how long to
  // wait.
  expect(await post(() => null)).toEqual({
    ok: false,
    status: 429,
    text: 'slow down',
    retryAfter: '9',
  })
  expect(await post(() => ({ ok: false, reason: 'no' }))).toEqual({ ok: false, reason: 'no' })
  // The count is from the first post. The second was refused before anything was asked.
  expect(ask).toHaveBeenCalledOnce()
})

import { beforeEach, expect, test, vi } from 'vitest'
import type { PostResult } from '../../../../shared/ipc-records'
import { tryApi } from '../testing'

const trial = tryApi()

/** What the main process offers. Members can be missing, as in an older shell. */
const offer = (members: object) => Object.assign(window.vekkotron ?? {}, members)

beforeEach(() => {
  trial.answerJson({ results: [{ id: 'from the page' }] })
  offer({
    notionSearchPages: undefined,
    publishWithApproval: undefined,
    setConnectionAccessMode: undefined,
  })
})

const approvedDatasources = [{ engine: 'pg', name: 'Sales', secret: 'stays here' }]

test('the main process asks where it can prove that it is the app', async () => {
  const { api } = trial
  const publishWithApproval = vi.fn(async (): Promise<PostResult> => ({
    ok: true,
    data: { url: 'u' },
  }))
  offer({
    publishWithApproval,
    notionSearchPages: async () => ({ ok: true, data: { results: [{ id: 'n' }, null] } }),
    setConnectionAccessMode: async () => ({ ok: true, access_mode: 'read' }),
  })
  expect(await api.searchNotionPages('Work', 'plan')).toEqual([{ id: 'n' }])
  expect(await api.patchConnectionAccessMode('drive', 'Work', 'read')).toMatchObject({ ok: true })
  expect(await api.updateArtifact('/f', { approvedDatasources })).toEqual({ url: 'u' })
  expect(publishWithApproval).toHaveBeenCalledWith({
    kind: 'update',
    path: '/f',
    approvedDatasources: [{ engine: 'pg', name: 'Sales' }],
  })
  expect(trial.asked).toEqual([])
})

test('what it is refused reads as if the page had asked', async () => {
  const { api } = trial
  const refusal = { ok: false, status: 429, text: '{"detail":"Slow down"}', retryAfter: '9' }
  offer({
    publishWithApproval: async () => refusal,
    notionSearchPages: async () => ({ ok: false, reason: 'The backend is not running.' }),
    setConnectionAccessMode: async () => ({ ok: false, reason: 'Not now' }),
  })
  await expect(api.publishArtifact('/f', null, { approvedDatasources })).rejects.toMatchObject({
    message: 'Slow down',
    status: 429,
    retry_after: 9,
  })
  await expect(api.searchNotionPages('Work', 'x')).rejects.toThrow('The backend is not running.')
  await expect(api.patchConnectionAccessMode('d', 'n', 'none')).rejects.toThrow('Not now')
})

test('the page asks by itself in an older shell and for an organisation', async () => {
  const { api } = trial
  expect(await api.searchNotionPages('Work', 'x')).toEqual([{ id: 'from the page' }])
  const publication = api.publishArtifact('/f', null, { approvedDatasources })
  await expect(publication).rejects.toMatchObject({ code: 'publish_shell_too_old' })

  const notionSearchPages = vi.fn()
  offer({ notionSearchPages })
  api.setOrgMode(true)
  expect(await api.searchNotionPages('Work', 'x')).toHaveLength(1)
  api.setOrgMode(false)
  expect(notionSearchPages).not.toHaveBeenCalled()
})

test('who gives a search up is not kept waiting', async () => {
  offer({ notionSearchPages: () => new Promise(() => undefined) })
  const controller = new AbortController()
  const search = trial.api.searchNotionPages('Work', 'x', { signal: controller.signal })
  controller.abort()
  await expect(search).rejects.toMatchObject({ name: 'AbortError' })
  await expect(
    trial.api.searchNotionPages('Work', 'x', { signal: controller.signal }),
  ).rejects.toMatchObject({ name: 'AbortError' })
})

test.each([
  [405, {}, 'Update Brisel to use SharePoint.', 'sharepoint_unavailable'],
  [404, { detail: 'Not Found' }, 'Update Brisel to use SharePoint.', 'sharepoint_unavailable'],
  [404, { detail: 'No such site' }, 'No such site', null],
])('SharePoint answers %i with %j', async (status, body, message, code) => {
  trial.answerJson(body, status)
  const libraries = trial.api.listSharePointLibraries('Work', 'site')
  await expect(libraries).rejects.toMatchObject({ message, status, code })
})

const frame = (event: object) => `data: ${JSON.stringify(event)}\n\n`

test.each([
  ['done', [{ type: 'response.completed' }], ['done', 'c1']],
  ['failed', [{ type: 'response.failed' }], ['error', 'Form processing failed']],
  ['cut off', [], ['error', expect.stringContaining('submission was interrupted')]],
  [
    'cancelled',
    [{ type: 'response.cancelled' }],
    ['error', expect.stringContaining('submission was interrupted')],
  ],
])('a submitted form is %s', async (_, events, end) => {
  const started = { type: 'response.created', conversation_id: 'c1' }
  trial.answer((__, response) => response.end([started, ...events].map(frame).join('')))
  const told = await new Promise((resolve) => {
    trial.api.streamDataVaultSubmission({
      formId: 'f',
      formSpec: { name: 'Sales', _existing_name: '' },
      onDone: (id) => resolve(['done', id]),
      onError: (message) => resolve(['error', message]),
    })
  })
  expect(told).toEqual(end)
  expect(JSON.parse(trial.asked[0]?.body ?? '')).toEqual({
    form_id: 'f',
    conversation_id: null,
    name: 'Sales',
    method: null,
    values: {},
    skipped: [],
    form_spec: { name: 'Sales', _existing_name: '' },
  })
})

test('comments are followed until they end, the sign-in runs out, or the page leaves', async () => {
  const [onEvent, onError, onExpired] = [vi.fn(), vi.fn(), vi.fn()]
  const callbacks = { onEvent, onError, onExpired }
  const follow = () => trial.api.openCommentsStream('artifact', 'a', 'now', callbacks)
  trial.answer((_, response) =>
    response.end(frame({ type: 'ping' }) + frame({ type: 'thread.updated' })),
  )
  follow()
  await vi.waitFor(() => expect(onError).toHaveBeenCalledWith(new Error('stream ended')))
  expect(onEvent.mock.calls).toEqual([[{ type: 'thread.updated' }]])

  trial.answerJson({}, 403)
  follow()
  await vi.waitFor(() => expect(onExpired).toHaveBeenCalledOnce())
  trial.answer((_, response) => response.write(frame({ type: 'ping' })))
  const controller = follow()
  await vi.waitFor(() => expect(trial.asked).toHaveLength(1))
  controller.abort()
  await new Promise((resolve) => setTimeout(resolve, 30))
  expect([onError.mock.calls.length, onExpired.mock.calls.length]).toEqual([1, 1])
})

import { asText, textOrNull } from '../../shared/json'
import { empty, json, refuse } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { CommentStore } from '../publishing/comment-store'
import type { Stores } from '../stores'

/** What the main process hands over after a start, and asks for before a stop. */
export const runtimeRoutes = (
  { hosted, browserBridge, settings }: Stores,
  comments: CommentStore,
) => [
  route('PUT /runtime-credential/quorl', async ({ fromWindow, json: body }) => {
    if (!fromWindow) return refuse(403, 'Only the app itself may hand over an account’s key.')
    const { value, organization_id: organization } = await body()
    hosted.set(asText(value), textOrNull(organization))
    // What they wrote before goes along when they share it.
    await comments.author(asText(value))
    return json({ status: 'ok' })
  }),
  route('PUT /runtime-credential/browser', async ({ fromWindow, json: body }) => {
    if (!fromWindow) return refuse(403, 'Only the app itself may offer its browser.')
    const { url, token } = await body()
    return typeof url === 'string' && typeof token === 'string' && browserBridge.set({ url, token })
      ? json({ status: 'ok' })
      : refuse(422, 'That is no address of the app’s browser.')
  }),
  route('GET /browse/status', () =>
    json({
      enabled: settings.value('browser_enabled') === 'true',
      available: browserBridge.address() !== null,
      status: browserBridge.address() ? 'ready' : 'unavailable',
      // The model that answers picks the browser's steps too.
      decisions_model: 'same',
    }),
  ),
  route('GET /runtime-credential/quorl/inference-key', ({ fromWindow }) => {
    if (!fromWindow) return refuse(403, 'Keys are shown in the app’s own window only.')
    return hosted.value()
      ? json({ value: hosted.value() })
      : refuse(409, 'No account is signed in.', 'signed_out')
  }),
  route('GET /runtime-credential/quorl/organization', () =>
    json({ organizationId: hosted.organizationId() }),
  ),
  route('POST /runtime-credential/quorl/prepare-shutdown', () => empty),
  route('POST /coding/runtime/prepare-shutdown', () => empty),
]

import { textOrNull } from '../../../shared/json'
import { text } from '../../http/calls'
import { empty, json, refuse } from '../../http/replies'
import { route } from '../../http/router'
import type { Stores } from '../store/stores'

/** What the main process hands over after a start, and asks for before a stop. */
export const runtimeRoutes = ({ hosted }: Stores) => [
  route('PUT /runtime-credential/quorl', async ({ fromWindow, json: body }) => {
    if (!fromWindow) return refuse(403, 'Only the app itself may hand over an account’s key.')
    const { value, organization_id: organization } = await body()
    hosted.set(text(value), textOrNull(organization))
    return json({ status: 'ok' })
  }),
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

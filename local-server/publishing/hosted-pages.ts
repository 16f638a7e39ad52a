import { systemFetch } from '../../node/system-fetch'
import { openQueues } from '../../shared/queues'
import type { Call } from '../../node/http/calls'
import { json, refuse } from '../../node/http/replies'
import type { EventChannel, Reply } from '../../node/http/replies'
import { asRecord, asText, type JsonRecord, parseJson, recordsOf } from '../../shared/json'
import { createFrameReader } from '../../shared/event-frames'
import type { Stores } from '../stores'

/** Who asks, by what came along with the request. */
export type Asking = Pick<Call, 'headers'>

/** Where pages are shared, in the name of whoever is signed in. */
export interface HostedPages {
  /**
   * On a hosted server nobody hands a key over: what it does by itself is done in the name of the
   * person whose server it is, as they last came in.
   */
  readonly meet: (call: Asking) => void
  /** What the service answers. Without one, the refusal that the app is to hear. */
  readonly ask: (call: Asking, method: string, path: string, body?: object) => Promise<Answer>
  /** Hands a request on as it is, and its answer back. */
  readonly pass: (call: Call, method: string, path: string) => Promise<Reply>
  readonly follow: (call: Call, path: string) => Reply
  /** What others in the organisation share with this person. On a desktop there are no others. */
  readonly ofColleagues: (call: Asking) => Promise<readonly JsonRecord[]>
  /** As a list tells of it: an organisation's keeps back who can open a page, which is asked for apart. */
  readonly listed: (artifact: JsonRecord) => JsonRecord
  /** One after the other, for all that concerns one artifact's page: the last answer is what is true. */
  readonly inTurn: <T>(artifact: string, task: () => Promise<T>) => Promise<T>
}

export type Answer =
  | { readonly ok: true; readonly body: JsonRecord }
  | { readonly ok: false; readonly status: number; readonly reply: Reply }

const AWAY = refuse(503, 'Verdile can’t be reached.', 'stats_temporarily_unavailable')
const SIGNED_OUT = refuse(401, 'Sign in to share.', 'publish_credential_missing')
const EXPIRED = refuse(401, 'Sign in again to share.', 'publish_credential_rejected')

const KEPT_BACK = {
  orgAllowed: null,
  allowedTeamIds: null,
  allowedUserIds: null,
  accessEmails: null,
  ownerOnly: null,
}

/** @param origin of the service, where the settings don't say it */
export function openHostedPages({ hosted, settings }: Stores, origin?: string): HostedPages {
  let lastMet = ''
  const ownToken = ({ headers }: Asking) => asText(headers['x-verdile-authorization'])
  const headersOf = (call: Asking) => {
    const token = ownToken(call) || (hosted.value() ? `Bearer ${hosted.value()}` : lastMet)
    return token ? { Authorization: token } : null
  }
  const request = async (call: Asking, path: string, init: Omit<RequestInit, 'headers'>) => {
    const own = headersOf(call)
    if (!own) return null
    const type = call.headers['content-type'] ?? 'application/json'
    const url = (origin ?? settings.value('quorl_url')) + path
    return systemFetch(url, { ...init, headers: { 'Content-Type': type, ...own } })
  }
  const refused = (status: number, body: JsonRecord): Reply =>
    status === 401 ? EXPIRED : json(body, status)

  const ask: HostedPages['ask'] = async (call, method, path, body) => {
    const response = await request(call, path, {
      method,
      ...(body && { body: JSON.stringify(body) }),
    }).catch(() => 'away' as const)
    if (response === null) return { ok: false, status: 401, reply: SIGNED_OUT }
    if (response === 'away') return { ok: false, status: 503, reply: AWAY }
    const answer = asRecord(parseJson(await response.text()))
    const { ok, status } = response
    return ok ? { ok, body: answer } : { ok, status, reply: refused(status, answer) }
  }
  const turns = openQueues()

  return {
    meet(call) {
      if (origin) lastMet = ownToken(call) || lastMet
    },
    inTurn: turns.take,
    ask,
    async ofColleagues(call) {
      const answer = origin && (await ask(call, 'GET', '/v1/publications'))
      return answer && answer.ok ? recordsOf(answer.body.pages) : []
    },
    listed: (artifact) =>
      origin && artifact.publishedUrl ? { ...artifact, ...KEPT_BACK } : artifact,
    async pass(call, method, path) {
      const body = method === 'GET' ? undefined : new Uint8Array(await call.bytes())
      const response = await request(call, path, {
        method,
        body,
      }).catch(() => 'away' as const)
      if (response === null) return SIGNED_OUT
      if (response === 'away') return AWAY
      if (response.status === 401) return EXPIRED
      return {
        kind: 'bytes',
        status: response.status,
        body: Buffer.from(await response.arrayBuffer()),
        type: response.headers.get('content-type') ?? 'application/json',
        headers: { 'Cache-Control': 'no-store' },
      }
    },
    follow: (call, path) => ({
      kind: 'events',
      open(channel) {
        const end = new AbortController()
        request(call, path, { signal: end.signal })
          .then((response) => copyEvents(response, channel))
          .catch(() => {})
          .finally(channel.end)
        return () => end.abort()
      },
    }),
  }
}

async function copyEvents(response: Response | null, channel: EventChannel): Promise<void> {
  const decoder = new TextDecoder()
  const read = createFrameReader()
  for await (const chunk of response?.body ?? []) {
    for (const event of read(decoder.decode(chunk, { stream: true }))) channel.send(event)
  }
}

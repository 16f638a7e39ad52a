import type { RequestListener } from 'node:http'
import { createServer, request, type RequestOptions } from 'node:https'
import type { AddressInfo } from 'node:net'
import { onTestFinished, vi } from 'vitest'
import type { JsonRecord } from '../../../shared/json'
import { secrets } from '../../keychain/secrets'
import { newAppSecret, setServerTrust } from '../../server/app-secret'
import { server as serverState } from '../../server/server-state'
import type { GuardedFetch, GuardedFetchOptions, GuardedRequest } from './guarded-fetch'

/** A server for every name below example.com, with a key that opens nothing else. */
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgJ7kajRvWtJQKRcWT
XEoLnd3aCy/1UxcFQJMozQMbtuGhRANCAASZNfScX6506WxmSBfx0qRJCrf+qoal
6OM619j74jAplRz0Q+t1hcl2Txb2R3exUtgVn9wzr35Ud1YKflLuFNFK
-----END PRIVATE KEY-----
`
export const cert = `-----BEGIN CERTIFICATE-----
MIIBmzCCAUCgAwIBAgIBATAKBggqhkjOPQQDAjAdMRswGQYDVQQDDBJCcmlzZWwg
dGVzdCBzZXJ2ZXIwIBcNMjAwMTAxMDAwMDAwWhgPMjEyMDAxMDEwMDAwMDBaMB0x
GzAZBgNVBAMMEkJyaXNlbCB0ZXN0IHNlcnZlcjBZMBMGByqGSM49AgEGCCqGSM49
AwEHA0IABJk19JxfrnTpbGZIF/HSpEkKt/6qhqXo4zrX2PviMCmVHPRD63WFyXZP
FvZHd7FS2BWf3DOvflR3Vgp+Uu4U0UqjbzBtMDsGA1UdEQQ0MDKCDSouZXhhbXBs
ZS5jb22CCWxvY2FsaG9zdIcEfwAAAYcQAAAAAAAAAAAAAAAAAAAAATAPBgNVHRMB
Af8EBTADAQH/MB0GA1UdDgQWBBRezdFsXjhsnhNdK0Ry/InJ4uvSJDAKBggqhkjO
PQQDAgNJADBGAiEAhlMeZhTMCdayVEezZEYuEKbZ5fkhZkjDWvfgfRiWNX8CIQDx
aboldnv5ppD4lZE7mOUTwfywr7OnVSmGUxjJhnMeJA==
-----END CERTIFICATE-----
`

/**
 * Hands the guarded fetch an internet that lies on this machine: every name leads here, and what is
 * served here has a certificate that counts.
 */
export const LOCAL_INTERNET = {
  lookupAll: async () => [{ address: '127.0.0.1', family: 4 }],
  isAllowedAddress: (address) => address === '127.0.0.1',
  request: (options: RequestOptions) => request({ ...options, ca: cert }),
} satisfies GuardedFetchOptions

/** Serves over HTTPS until the test ends. Answers the origin under a name of its own. */
export async function serveOnInternet(name: string, listener: RequestListener): Promise<string> {
  const server = createServer({ key, cert }, listener)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.close()
    server.closeAllConnections()
  })
  return `https://${name}.example.com:${(server.address() as AddressInfo).port}`
}

type Page = JsonRecord | number | Response

/** A web of a few addresses. All others answer 404. */
export function webOf(pages: Readonly<Record<string, Page | ((request: GuardedRequest) => Page)>>) {
  const asked: { readonly url: string; readonly request: GuardedRequest }[] = []
  const fetchFn: GuardedFetch = async (input, request = {}) => {
    const url = String(input)
    asked.push({ url, request })
    const found = pages[url] ?? 404
    const page = typeof found === 'function' ? found(request) : found
    if (page instanceof Response) return page.clone()
    return typeof page === 'number'
      ? new Response('<p>Sorry', { status: page })
      : Response.json(page)
  }
  return { fetchFn, asked }
}

/** Puts a keychain in memory in the place of the system's. */
export function useMemoryKeychain() {
  const entries = new Map<string, string>()
  /** Throws where a test wants a keychain that does not answer. */
  const state = { reach: (_what: 'read' | 'write' | 'remove') => {} }
  const key = (service: string, account: string) => `${service}/${account}`
  vi.spyOn(secrets, 'get').mockImplementation(async (service, account) => {
    state.reach('read')
    return entries.get(key(service, account)) ?? null
  })
  vi.spyOn(secrets, 'set').mockImplementation(async (service, account, value) => {
    state.reach('write')
    entries.set(key(service, account), value)
  })
  vi.spyOn(secrets, 'remove').mockImplementation(async (service, account) => {
    state.reach('remove')
    return entries.delete(key(service, account))
  })
  vi.spyOn(secrets, 'list').mockImplementation(async (service) => {
    state.reach('read')
    return [...entries]
      .filter(([name]) => name.startsWith(`${service}/`))
      .map(([name, secret]) => ({ account: name.slice(service.length + 1), secret }))
  })
  return { entries, state }
}

/** Makes this process believe that a proved server runs on these data. Null: none does. */
export function runServerOn(storeRoot: string | null, port = 1): string {
  const secret = newAppSecret()
  setServerTrust(storeRoot === null ? 'none' : 'protected', { customMcp: 1 })
  const stores = { accountRoot: null, accountDataRoot: '', storeRoot: storeRoot ?? '', orgId: null }
  Object.assign(serverState, {
    port,
    started: storeRoot !== null,
    handedOff: true,
    running: storeRoot === null ? null : stores,
  })
  return secret
}

/** Answers for the local server's routes, as far as this process relies on them. */
export function pretendServer() {
  /** What each connection was handed. A record without an entry here is gone. */
  const held = new Map<string, JsonRecord>()
  const state = {
    tools: [] as readonly JsonRecord[],
    /** A refusal for a request, or none. */
    refuse: (_method: string, _path: string): Response | null => null,
  }
  const answers: Readonly<Record<string, (id: string, body: JsonRecord) => Response>> = {
    'POST /check-url': (_id, { url }) => Response.json({ url }),
    'POST ': (_id, { id, ...record }) => {
      held.set(String(id), record)
      return Response.json({})
    },
    'PUT /held': (id, body) => {
      held.set(id, { ...held.get(id), ...body })
      return Response.json({})
    },
    'PUT /allowed-tools': (id, { tools }) => {
      held.set(id, { ...held.get(id), allowed_tools: tools })
      return Response.json({})
    },
    'GET /tools': () => Response.json({ tools: state.tools }),
    'GET /held-summary': (id) => Response.json(held.get(id)),
    'DELETE ': (id) => new Response(null, { status: held.delete(id) ? 200 : 404 }),
  }
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit) => {
    const path = new URL(address).pathname.replace('/api/v1/connectors/connections', '')
    const refused = state.refuse(method, path)
    if (refused) return refused
    if (path === '') {
      return Response.json([...held.keys()].map((name) => ({ engine: 'custom_mcp', name })))
    }
    const [, id = '', rest = ''] = /^\/custom_mcp(?:\/(cm-\w+))?(.*)$/.exec(path) ?? []
    if (id !== '' && !held.has(id)) {
      return Response.json({ detail: 'custom_connection_missing' }, { status: 404 })
    }
    const sent = typeof body === 'string' ? (JSON.parse(body) as JsonRecord) : {}
    return answers[`${method} ${rest}`]?.(id, sent) ?? new Response(null, { status: 405 })
  })
  return { held, state }
}

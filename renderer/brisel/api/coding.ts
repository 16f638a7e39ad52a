/** The local server's service for code tasks. What it refuses comes with words for people. */
import { sharedTranslator } from '../../lib/i18n'
import { host } from '../../platform/host'
import { recordsOf, shaped, type Shaped } from '../lib/records'
import {
  ApiError,
  apiJson,
  apiRecord,
  refusalStatus,
  route,
  sending,
  type ApiRequest,
} from './core'

/**
 * Does nothing outside the desktop app, which alone can start the server here. A failed start is
 * thrown with status 0, since no server has answered, and with the host's own words where it gives
 * some.
 */
async function startService(): Promise<void> {
  if (!host.isDesktop) return
  const { running, error } = await host.serverStart()
  if (running) return
  const words = error || sharedTranslator('code')('api.serviceStartFailed')
  throw new ApiError(words, { status: 0 })
}

/** The server's own words for a missing route. */
const isRouteMissing = (error: unknown): boolean =>
  error instanceof ApiError && error.status === 404 && error.message === 'Not Found'

/**
 * Sends one request below `/coding`. A change makes sure first that the service runs; a read goes
 * out at once and starts the service only if nobody answers.
 */
async function request<Answer>(
  ask: (path: string, request?: ApiRequest) => Promise<Answer>,
  path: string,
  options: ApiRequest = {},
): Promise<Answer> {
  // A read is told by its missing method, so a caller that spells out `GET` would be treated as
  // making a change.
  const isRead = options.method === undefined
  try {
    if (!isRead) await startService()
    return await ask(`/coding${path}`, options).catch(async (error: unknown) => {
      // Only a read is tried again, and only once: a change whose answer got lost may already have
      // been carried out, and sending it twice could do it twice.
      if (!isRead || refusalStatus(error) !== 0 || !host.isDesktop) throw error
      await startService()
      return ask(`/coding${path}`, options)
    })
  } catch (error) {
    // Failures of the second try and of the start come through here as well. Only the server's
    // plain 404 gets new words; a 404 with its own message, such as for an unknown computer, keeps
    // it.
    if (!isRouteMissing(error)) throw error
    throw new ApiError(sharedTranslator('code')('api.outdatedBackend'), { status: 404 })
  }
}

const ENGINE = { id: 'text', label: 'text', available: 'flag', reason: 'text' } as const
export type CodingEngine = Shaped<typeof ENGINE>

const SHELL = { id: 'text', label: 'text' } as const
export type ShellItem = Shaped<typeof SHELL>

const COMPUTER = {
  id: 'text',
  name: 'text',
  is_local: 'flag',
  status: 'text',
  last_seen_at: 'text',
  active_run_count: 'number',
  capabilities: 'record',
} as const
export type CodeComputer = Shaped<typeof COMPUTER>

const TOKEN = { registration_token: 'text', expires_in_seconds: 'number' } as const

/**
 * Engines are read as a bare list, while shells and computers lie under `items`. Entries pass
 * through `shaped`, so callers get the declared fields and not the raw answer.
 */
export const codingApi = {
  engines: async (): Promise<readonly CodingEngine[]> =>
    recordsOf(await request(apiJson, '/engines')).map((engine) => shaped(engine, ENGINE)),
  terminalShells: async (): Promise<readonly ShellItem[]> =>
    recordsOf((await request(apiRecord, '/terminal-shells'))['items']).map((shell) =>
      shaped(shell, SHELL),
    ),
  computers: async (): Promise<readonly CodeComputer[]> =>
    recordsOf((await request(apiRecord, '/computers'))['items']).map((computer) =>
      shaped(computer, COMPUTER),
    ),
  renameComputer: async (id: string, name: string): Promise<CodeComputer> =>
    shaped(await request(apiRecord, route`/computers/${id}`, sending('PATCH', { name })), COMPUTER),
  revokeComputer: (id: string): Promise<unknown> =>
    request(apiJson, route`/computers/${id}`, { method: 'DELETE' }),
  // A POST, so it starts the service first, unlike the lists above.
  computerRegistrationToken: async (): Promise<Shaped<typeof TOKEN>> =>
    shaped(await request(apiRecord, '/runtime/registration-token', { method: 'POST' }), TOKEN),
}

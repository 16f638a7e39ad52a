import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { asking } from '../ask'
import { ApiError, BASE, authFetch, refusalStatus, toApiError } from '../core'
import { workspaceModeReason } from './workspace-mode-reason'

async function ensureServiceRuns(): Promise<void> {
  if (!host.isDesktop) return
  const { running, error } = await host.serverStart()
  if (running) return
  const words = error || sharedTranslator('code')('api.serviceStartFailed')
  throw new ApiError(words, { status: 0 })
}

/** Lists are read all the time: with them a server that its person has stopped would be back at once. */
async function isStopped(): Promise<boolean> {
  const { running, starting, lastError, lastStopIntentional } = await host.serverDiagnostics()
  return !running && !starting && !lastError && lastStopIntentional === true
}

/**
 * One exchange with the local server's service for code tasks. What changes something starts the
 * server first; what only reads starts one that has fallen, and then asks once more.
 * @param path below `/coding`, with its query
 */
export async function codingRequest(
  path: string,
  init: RequestInit = {},
  { ensureService = true } = {},
): Promise<unknown> {
  const isRead = ['GET', 'HEAD'].includes((init.method ?? 'GET').toUpperCase())
  const headers = new Headers(init.headers)
  if (!headers.has('Content-Type')) headers.set('Content-Type', 'application/json')
  const send = () => authFetch(`${BASE}/coding${path}`, { ...init, headers })
  if (!isRead && ensureService) await ensureServiceRuns()
  const response = await send().catch(async (error: unknown) => {
    const wasNotSent = error instanceof ApiError && refusalStatus(error) === 0
    if (!isRead || !host.isDesktop || !wasNotSent || (await isStopped())) throw error
    await ensureServiceRuns()
    return send()
  })
  if (!response.ok) throw await refusal(response)
  return response.status === 204 ? undefined : response.json()
}

export const ask = asking<'/coding'>(codingRequest)
/** For what people do many times a second: it must not wait for a server that is away. */
export const askAtOnce = asking<'/coding'>((path, init) =>
  codingRequest(path, init, { ensureService: false }),
)

async function refusal(response: Response): Promise<ApiError> {
  const { status, headers } = response
  const t = sharedTranslator('code')
  const general = t('api.requestFailed', { status })
  const error = await toApiError(response, general)
  const said = error.body ? error.message : general
  // The server's own words for a missing route.
  const isOutdated = status === 404 && said === 'Not Found'
  const code = headers.get('X-Verdile-Error-Code') ?? error.code
  const words = isOutdated ? t('api.outdatedBackend') : said
  const message = workspaceModeReason(code, folderOf(headers), words)
  return new ApiError(message, { status, code, body: error.body })
}

function folderOf(headers: Headers): string | null {
  try {
    return decodeURIComponent(headers.get('X-Verdile-Error-Folder') ?? '') || null
  } catch {
    return null
  }
}

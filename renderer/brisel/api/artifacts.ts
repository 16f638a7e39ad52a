import { browserPageType } from '../../../shared/web-page/browser-pages'
import type { OpenOutcome, Outcome } from '../../../shared/ipc-records'
import { isRecord, type JsonRecord, recordsOf, textOf } from '../../../shared/json'
import { messageOf } from '../../lib/message-of'
import { host } from '../../platform/host'
import { readArtifact, type ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import { artifactUuid } from '../lib/artifacts/artifact-keys'
import { isOrgMode } from '../lib/feature-flags'
import { parseWebUrl } from '../lib/web-url'
import {
  BASE,
  SHORT_REQUEST_TIMEOUT_MS,
  apiJson,
  apiRecord,
  authFetch,
  dedupeRequest,
  refusalStatus,
  route,
  sending,
  toApiError,
  whenRefused,
  withQuery,
} from './core'

interface ArtifactScope {
  readonly projectId?: string | null
  /** Counts where no id is given. */
  readonly projectPath?: string | null
}

const listPath = ({ projectId, projectPath }: ArtifactScope): string =>
  withQuery('/artifacts/', {
    project_id: projectId || undefined,
    project_path: projectId ? undefined : projectPath || undefined,
  })

export const fetchArtifactsStrict = async (
  scope: ArtifactScope = {},
): Promise<readonly ArtifactRecord[]> => recordsOf(await apiJson(listPath(scope))).map(readArtifact)

/**
 * The same without a failure: none where the server cannot be asked.
 * @planned
 */
export const fetchArtifacts = (scope: ArtifactScope = {}): Promise<readonly ArtifactRecord[]> =>
  dedupeRequest(`artifacts ${listPath(scope)}`, () => fetchArtifactsStrict(scope)).catch(() => [])

/** How an artifact stands published. Null where that cannot be told. */
export async function fetchArtifactStatus(path: string): Promise<JsonRecord | null> {
  if (!path || isOrgMode()) return null
  return apiRecord(withQuery('/artifacts/status', { path })).catch(() => null)
}

// --- Looking at artifacts -------------------------------------------------------------------

export const previewArtifact = (path: string): Promise<JsonRecord> =>
  apiRecord(withQuery('/artifacts/preview', { path }))

/** @param target `project_id` and `artifact_id` of what another member shares */
export const fetchSharedArtifactPreview = async (
  target: JsonRecord,
  signal?: AbortSignal,
): Promise<ArtifactRecord> =>
  readArtifact(await apiRecord('/artifacts/shared-preview', { ...sending('POST', target), signal }))

export interface MountedPreview {
  readonly kind: string
  readonly token: string
  readonly entry: string
  readonly artifactDir: string
  readonly port: number | null
  readonly url: string
  readonly proxyUrl: string
  readonly serveUrl: string
  readonly publishedUrl: string
  readonly backendRunning: boolean
  readonly launchError: string
}

/** Serves an artifact and its neighbours, so that a frame can show it. Unknown texts are empty. */
export async function mountArtifactPreview(path: string): Promise<MountedPreview> {
  const answer = await apiRecord('/artifacts/preview-mount', sending('POST', { path }))
  const text = (name: string) => textOf(answer[name])
  const relUrl = text('relUrl')
  const serveUrl = text('serveUrl') && host.getApiOrigin() + text('serveUrl')
  const port = answer['port']
  return {
    kind: text('kind') || (relUrl && 'static'),
    token: text('token'),
    entry: text('entry'),
    artifactDir: text('artifactDir'),
    port: typeof port === 'number' ? port : null,
    url: serveUrl || (relUrl && BASE + relUrl),
    proxyUrl: text('proxyUrl'),
    serveUrl,
    publishedUrl: text('publishedUrl'),
    backendRunning: answer['backendRunning'] !== false,
    launchError: text('launchError'),
  }
}

/** The whole address at which the local server shows an artifact. Empty where it does not. */
export function artifactServeUrl({ serveUrl }: Pick<ArtifactRecord, 'serveUrl'>): string {
  if (!serveUrl || serveUrl.startsWith('http')) return serveUrl ?? ''
  return host.getApiOrigin() + serveUrl
}

/** Opens a file with the program that this machine has for it. */
export const openArtifact = (path: string): Promise<unknown> =>
  apiJson('/artifacts/open', sending('POST', { path }))

const isOnThisMachine = (): boolean => host.isDesktop && host.isLocalApiOrigin()

/**
 * Opens a file of this machine with the program that it has for it. Pages of the agent's have an address: from the
 * disk, they could read what lies around them.
 */
export async function openLocalFile(path: string): Promise<OpenOutcome> {
  if (!isOnThisMachine() || !browserPageType(path)) return host.openPath(path)
  const asked = apiRecord('/artifacts/address', sending('POST', { path }))
  try {
    // Older servers know none.
    const answer: JsonRecord = await whenRefused([404], {}, asked)
    const address = textOf(answer['address'])
    if (!address) return await host.openPath(path)
    await host.openExternal(address)
    return { ok: true }
  } catch (error) {
    return { ok: false, reason: messageOf(error) }
  }
}

/** Opens an artifact outside the app: its file where it lies on this machine, else its address. */
export async function openArtifactFile(artifact: ArtifactRecord): Promise<Outcome> {
  if (isOnThisMachine()) {
    const answer = await openArtifact(artifact.path ?? '')
    const isRefused = isRecord(answer) && answer['ok'] === false
    return isRefused ? { ok: false, reason: textOf(answer['reason']) } : { ok: true }
  }
  const address = artifactServeUrl(artifact) || artifact.publishedUrl
  if (!address) return { ok: false, reason: 'no-serve-url' }
  if (!parseWebUrl(address)) return { ok: false, reason: 'open-failed' }
  return host.openExternal(address).then(
    () => ({ ok: true }),
    () => ({ ok: false, reason: 'open-failed' }),
  )
}

/** Shows a file in its folder. */
export const revealArtifact = (path: string): Promise<unknown> =>
  apiJson('/artifacts/reveal', sending('POST', { path }))

export const revealProjectInFinder = async (path: string | null | undefined): Promise<unknown> =>
  path ? revealArtifact(path).catch(() => null) : null

// --- Changing artifacts ---------------------------------------------------------------------

export async function deleteArtifact(
  artifact: ArtifactRecord | string,
): Promise<{ readonly status: 'deleted' }> {
  const response = await authFetch(BASE + deletionPath(artifact), { method: 'DELETE' })
  if (!response.ok) throw await toApiError(response, `Delete failed (${response.status})`)
  return { status: 'deleted' }
}

function deletionPath(artifact: ArtifactRecord | string): string {
  if (typeof artifact === 'string') return withQuery('/artifacts/', { path: artifact })
  const { projectId, slug, folder, path } = artifact
  const id = artifactUuid(artifact) || slug
  return projectId && id
    ? withQuery(route`/artifacts/${id}`, { project_id: projectId })
    : withQuery('/artifacts/', { path: folder || path || '' })
}

/** Hands the agent what the page found when it tried an artifact. */
export async function submitArtifactCheck(id: string, check: JsonRecord): Promise<JsonRecord> {
  if (!id) return { status: 'not_found' }
  const request = { ...sending('POST', check), timeoutMs: SHORT_REQUEST_TIMEOUT_MS }
  return apiRecord(route`/artifacts/checks/${id}`, request).catch((error: unknown) => ({
    status: refusalStatus(error) === 404 ? 'not_found' : 'error',
  }))
}

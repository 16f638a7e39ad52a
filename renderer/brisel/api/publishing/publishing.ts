import { asRecord, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import type { ConnectionRef, PostResult } from '../../../../shared/ipc-records'
import { host } from '../../../platform/host'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { shaped, type Shaped } from '../../lib/records'
import { apiJson, apiRecord, route, sending, toApiError, whenRefused, withQuery } from '../core'

/** The path by which publishing knows an artifact. */
export const publishTargetPath = (artifact: ArtifactRecord): string =>
  artifact.folder || artifact.canonicalPath || artifact.file_path || artifact.path || ''

export const fetchPublishable = (): Promise<unknown> => apiJson('/publish')

export interface Approval {
  /** Connections that the person was shown, and lets the published page read from. */
  readonly approvedDatasources?: readonly ConnectionRef[]
}

interface Publication {
  readonly kind: 'publish' | 'update'
  readonly path: string
  readonly access?: JsonRecord
}

/** @param access who may see it, as the sharing rules write it */
export const publishArtifact = (
  path: string,
  access?: JsonRecord | null,
  { approvedDatasources }: Approval = {},
): Promise<JsonRecord> => {
  const chosen = access?.['mode'] ? access : { mode: 'public' }
  return postPublishRequest({ kind: 'publish', path, access: chosen }, approvedDatasources)
}

export const updateArtifact = (
  path: string,
  { approvedDatasources }: Approval = {},
): Promise<JsonRecord> => postPublishRequest({ kind: 'update', path }, approvedDatasources)

/**
 * On the desktop a publication that reads from connections goes through the main process, which
 * proves that it comes from the app. It has no time-out: a whole application takes minutes.
 */
async function postPublishRequest(
  publication: Publication,
  approved: readonly ConnectionRef[] = [],
): Promise<JsonRecord> {
  const { kind, path, access } = publication
  const to = kind === 'publish' ? '/publish' : '/publish/update'
  const approvedDatasources = approved.map(({ engine, name }) => ({ engine, name }))
  if (approvedDatasources.length === 0) return apiRecord(to, sending('POST', { path, access }))

  const answer = await host.publishWithApproval({ ...publication, approvedDatasources })
  if (!answer) {
    const body = { path, access, approved_datasources: approvedDatasources }
    return apiRecord(to, sending('POST', body))
  }
  if ('reason' in answer && answer.reason === 'unsupported') {
    throw Object.assign(new Error(answer.reason), { code: 'publish_shell_too_old' })
  }
  const { data } = await unwrapBridgeResult(answer, to)
  return asRecord(data)
}

/** What the main process was told for the page, or the error of a refusal as if asked from here. */
export async function unwrapBridgeResult(
  answer: PostResult,
  to: string,
): Promise<{ readonly data: unknown }> {
  if (answer.ok) return { data: answer.data }
  if (!('status' in answer)) throw new Error(answer.reason)
  const { status, text, retryAfter } = answer
  const headers = { get: (name: string) => (name === 'Retry-After' ? retryAfter : null) }
  const refused = { status, headers, text: async () => text }
  throw await toApiError(refused, `API ${to} returned ${status}`)
}

/** Its `status` is "gone" when it was not published any more. */
export const unpublishArtifact = (path: string): Promise<JsonRecord> => {
  const request = { method: 'DELETE', failure: 'Unpublish failed' }
  const deletion = apiRecord(withQuery('/publish', { path }), request)
  return whenRefused([404], { status: 'gone' }, deletion)
}

const PENDING_CONNECTION = { engine: 'text', name: 'text', label: 'text' } as const

/** The connections that an artifact reads from and nobody approved yet. */
export async function fetchPendingDatasources(
  path: string,
): Promise<readonly Shaped<typeof PENDING_CONNECTION>[]> {
  const { pending } = await apiRecord(withQuery('/publish/datasources', { path }))
  return recordsOf(pending).map((connection) => shaped(connection, PENDING_CONNECTION))
}

export type ArtifactVersion = JsonRecord & { readonly md5: string }

export async function listArtifactVersions(
  path: string,
): Promise<JsonRecord & { readonly versions: readonly ArtifactVersion[] }> {
  const answer = await apiRecord(withQuery('/publish/versions', { path }))
  const versions = recordsOf(answer['versions'])
  return {
    ...answer,
    versions: versions.map((version) => ({ ...version, md5: textOf(version['md5']) })),
  }
}

export const activateArtifactVersion = (path: string, md5: string): Promise<unknown> =>
  apiJson('/publish/activate', sending('POST', { path, md5 }))

// --- Who looked at a published artifact -----------------------------------------------------

function requirePath(path: string): void {
  if (!path) throw new Error('Artifact has no path')
}

export async function fetchPublishStats(path: string): Promise<JsonRecord> {
  requirePath(path)
  return apiRecord(withQuery('/publish/stats', { path }))
}

export async function fetchPublishStatsViewer(path: string, viewer: string): Promise<JsonRecord> {
  requirePath(path)
  if (!viewer) throw new Error('No viewer')
  return apiRecord(withQuery(route`/publish/stats/viewers/${viewer}`, { path }))
}

export type Tracking = boolean | { readonly tracking?: boolean; readonly require_email?: boolean }

export async function setPublishTracking(path: string, tracking: Tracking): Promise<unknown> {
  requirePath(path)
  const body = { path, ...normalizeTrackingBody(tracking) }
  return apiJson('/publish/stats/tracking', sending('PUT', body))
}

export const normalizeTrackingBody = (
  tracking: Tracking,
): { readonly enabled?: boolean; readonly require_email?: boolean } =>
  typeof tracking === 'boolean'
    ? { enabled: tracking }
    : { enabled: tracking.tracking, require_email: tracking.require_email }

export async function deletePublishStats(path: string): Promise<unknown> {
  requirePath(path)
  return apiJson(withQuery('/publish/stats', { path }), { method: 'DELETE' })
}

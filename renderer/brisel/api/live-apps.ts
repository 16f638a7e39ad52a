/*
 * Talks to the server about live apps: who may duplicate an app, previews of a running one, and
 * notices that apps are available again. Listings are normalised before callers see them, while
 * commands such as withdrawing a share hand the answer back as unknown. A preview is created from
 * a launch id, kept by its own id, and revoked singly or together with the others. Calls for
 * previews and availability carry the short time-out; those for sharing set none here.
 */
import { asRecord, isText, type JsonRecord } from '../../../shared/json'
import { readArtifact, type ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import {
  liveAppStatesByKey,
  normalizeLiveAppShares,
  normalizeSharedLiveApps,
  type LiveAppShare,
  type LiveAppStates,
  type SharedLiveApp,
} from '../lib/artifacts/live-apps'
import {
  SHORT_REQUEST_TIMEOUT_MS,
  apiJson,
  apiRecord,
  dedupeRequest,
  route,
  sending,
  whenRefused,
  withQuery,
} from './core'

const timeoutMs = SHORT_REQUEST_TIMEOUT_MS

/** The runs of the person's own apps. */
export const fetchMyLiveApps = (): Promise<LiveAppStates> =>
  dedupeRequest('live-apps-mine', async () => liveAppStatesByKey(await apiJson('/live-apps/mine')))

// --- Letting others duplicate ---------------------------------------------------------------

interface AppRef {
  readonly projectId: string
  readonly slug: string
}

export const shareLiveApp = ({
  projectId,
  slug,
  email,
  everyone = false,
}: AppRef & { readonly email?: string; readonly everyone?: boolean }): Promise<unknown> => {
  // Only one kind of recipient goes into the body. With `everyone` true an email passed along is
  // dropped, so the request holds projectId, slug and `everyone: true`.
  const recipient = everyone ? { everyone } : { email }
  return apiJson('/artifacts/live-app-share', sending('POST', { projectId, slug, ...recipient }))
}

export const fetchLiveAppShares = async ({
  projectId,
  slug,
}: AppRef): Promise<readonly LiveAppShare[]> =>
  normalizeLiveAppShares(
    await apiJson(withQuery('/artifacts/live-app-shares', { projectId, slug })),
  )

export const withdrawLiveAppShare = (shareId: string): Promise<unknown> =>
  apiJson(route`/artifacts/live-app-share/${shareId}`, { method: 'DELETE' })

export const fetchSharedLiveApps = async (): Promise<readonly SharedLiveApp[]> =>
  normalizeSharedLiveApps(await apiJson('/artifacts/shared-live-apps'))

/** Call it only after the person read what the copy may do. */
export const duplicateLiveApp = async (
  shareId: string,
  projectId: string,
): Promise<ArtifactRecord> => {
  // The flag is fixed, not a parameter: this function cannot tell whether the person was asked, so
  // calling it is the confirmation.
  const body = { shareId, projectId, confirmed: true }
  return readArtifact(await apiRecord('/artifacts/live-app-duplicate', sending('POST', body)))
}

// --- Previews of a running app: they end unless they are kept -------------------------------

export const createLiveAppPreview = (launchId: string): Promise<JsonRecord> =>
  apiRecord('/live-apps/previews', { ...sending('POST', { launchId }), timeoutMs })

export const keepLiveAppPreview = (id: string): Promise<unknown> =>
  apiJson(route`/live-apps/previews/${id}/keepalive`, { method: 'POST', timeoutMs })

/** It also arrives when the page closes. */
export const revokeLiveAppPreview = (id: string): Promise<unknown> =>
  apiJson(route`/live-apps/previews/${id}`, { method: 'DELETE', keepalive: true, timeoutMs })

export async function revokeLiveAppPreviews(): Promise<void> {
  await whenRefused([404], null, apiJson('/live-apps/previews', { method: 'DELETE', timeoutMs }))
}

// --- Notices that apps are available again --------------------------------------------------

export interface LiveAppAvailability {
  readonly scope: string
  readonly waiting: boolean
  /**
   * Null says outright that there is nothing to tell. A field that is absent altogether is refused
   * by the parser.
   */
  readonly notice: { readonly id: string; readonly message: string } | null
}

export const fetchLiveAppAvailability = async (): Promise<LiveAppAvailability> =>
  parseLiveAppAvailability(
    await apiJson('/live-apps/availability', { cache: 'no-store', timeoutMs }),
  )

/**
 * Throws instead of filling in defaults, so a malformed answer rejects the fetch. The result is
 * built anew from the checked fields, and extra ones do not get through.
 */
function parseLiveAppAvailability(answer: unknown): LiveAppAvailability {
  const { scope, waiting, notice } = asRecord(answer)
  // With `waiting: false` and no `notice` field this throws; with `notice: null` the same answer
  // is accepted.
  if (!isText(scope) || typeof waiting !== 'boolean' || notice === undefined) {
    throw new TypeError('Invalid live-app availability response')
  }
  // Null has to leave here, before the notice's own fields are required.
  if (notice === null) return { scope, waiting, notice }
  const { id, message } = asRecord(notice)
  if (!isText(id) || !isText(message)) {
    throw new TypeError('Invalid live-app availability notice')
  }
  return { scope, waiting, notice: { id, message } }
}

export const acknowledgeLiveAppAvailability = (noticeId: string): Promise<unknown> =>
  apiJson(route`/live-apps/availability/${noticeId}/ack`, { method: 'POST', timeoutMs })

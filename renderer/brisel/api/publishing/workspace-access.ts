/** Publishing within an organisation, which knows an artifact by its project and its id. */
import type { JsonRecord } from '../../../../shared/json'
import { workspaceBase } from '../artifact-workspace'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { apiJson, apiRecord, route, sending } from '../core'
import { normalizeTrackingBody, type Tracking } from './publishing'

export const fetchWorkspaceAccess = (artifact: ArtifactRecord): Promise<JsonRecord> =>
  apiRecord(`${workspaceBase(artifact)}/access`)

/**
 * The record goes out one level down, as `{ access: … }`, to the path that `fetchWorkspaceAccess`
 * reads.
 */
export const saveWorkspaceAccess = (
  artifact: ArtifactRecord,
  access: JsonRecord,
): Promise<JsonRecord> => apiRecord(`${workspaceBase(artifact)}/access`, sending('PUT', { access }))

export const republishWorkspaceArtifact = (artifact: ArtifactRecord): Promise<JsonRecord> =>
  apiRecord(`${workspaceBase(artifact)}/republish`, { method: 'POST' })

// --- Who looked at it -------------------------------------------------------------------------

export const fetchWorkspaceStats = async (artifact: ArtifactRecord): Promise<JsonRecord> =>
  apiRecord(`${workspaceBase(artifact)}/stats`)

/**
 * The base is joined with `+` and kept outside the `route` template, so the tag receives `viewer`
 * as its one value and not a path that is already built.
 */
export const fetchWorkspaceStatsViewer = async (
  artifact: ArtifactRecord,
  viewer: string,
): Promise<JsonRecord> => apiRecord(workspaceBase(artifact) + route`/stats/viewers/${viewer}`)

/**
 * Being `async`, it turns anything thrown while the body or the path is built into a rejected
 * promise. `fetchWorkspaceAccess`, which is not, would throw that straight at its caller.
 */
export const setWorkspaceStatsTracking = async (
  artifact: ArtifactRecord,
  tracking: Tracking,
): Promise<unknown> => {
  const body = normalizeTrackingBody(tracking)
  return apiJson(`${workspaceBase(artifact)}/stats/tracking`, sending('PUT', body))
}

/**
 * Addresses the path that `fetchWorkspaceStats` reads, not `/stats/tracking`, which
 * `setWorkspaceStatsTracking` writes.
 */
export const deleteWorkspaceStats = async (artifact: ArtifactRecord): Promise<unknown> =>
  apiJson(`${workspaceBase(artifact)}/stats`, { method: 'DELETE' })

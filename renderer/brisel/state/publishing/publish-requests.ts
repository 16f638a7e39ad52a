/** How an artifact is published: by its path for a person, by its id within an organisation. */
import type { JsonRecord } from '../../../../shared/json'
import { workspacePath } from '../../api/artifact-workspace'
import { fetchArtifactStatus } from '../../api/artifacts'
import {
  activateArtifactVersion,
  fetchPendingDatasources,
  listArtifactVersions,
  publishArtifact,
  publishTargetPath,
  unpublishArtifact,
  updateArtifact,
  type Approval,
  type ArtifactVersion,
} from '../../api/publishing/publishing'
import {
  fetchWorkspaceAccess,
  republishWorkspaceArtifact,
  saveWorkspaceAccess,
} from '../../api/publishing/workspace-access'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import type { ArtifactAccessPayload } from '../../lib/sharing/access-form'

/**
 * One shape for both ways of publishing, so that the controller and the share acts need not know
 * which is in use. They test `own` for null before they offer the rest.
 */
export interface PublishRequests {
  readonly publish: (access: ArtifactAccessPayload, approval: Approval) => Promise<JsonRecord>
  readonly update: (approval: Approval) => Promise<JsonRecord>
  /** Null where there was no answer. */
  readonly read: () => Promise<JsonRecord | null>
  /** What follows is not offered within an organisation. */
  readonly own: null | {
    readonly unpublish: () => Promise<JsonRecord>
    readonly pending: () => Promise<readonly JsonRecord[]>
    readonly versions: () => Promise<readonly ArtifactVersion[]>
    readonly activate: (md5: string) => Promise<unknown>
  }
}

/** Null for what cannot be published. */
export function publishRequestsFor(
  artifact: ArtifactRecord,
  orgMode: boolean,
): PublishRequests | null {
  // The mode is settled here once; the returned functions keep to the artifact or path they were
  // made with.
  if (orgMode) {
    if (!workspacePath(artifact)) return null
    return {
      // The access is all that goes along: an approval given by the caller is not passed on, and
      // `update` takes none either.
      publish: (access) => saveWorkspaceAccess(artifact, access),
      update: () => republishWorkspaceArtifact(artifact),
      // A failure becomes null, which `refresh` shows as access that could not be loaded and
      // `readNow` turns into an error.
      read: () => fetchWorkspaceAccess(artifact).catch(() => null),
      own: null,
    }
  }
  const path = publishTargetPath(artifact)
  if (!path) return null
  return {
    publish: (access, approval) => publishArtifact(path, access, approval),
    update: (approval) => updateArtifact(path, approval),
    read: () => fetchArtifactStatus(path),
    own: {
      unpublish: () => unpublishArtifact(path),
      // `refresh` awaits this together with the status. A rejection would lose the status answer
      // too, so a failure counts as nothing pending.
      pending: () => fetchPendingDatasources(path).catch(() => []),
      // A failure gives an empty list, since `loadVersions` has no handling of its own.
      versions: () =>
        listArtifactVersions(path).then(
          ({ versions }) => versions,
          () => [],
        ),
      // Failures pass through here, because the controller's attempt turns them into the error
      // text.
      activate: (md5) => activateArtifactVersion(path, md5),
    },
  }
}

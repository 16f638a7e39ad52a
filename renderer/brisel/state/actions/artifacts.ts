/** What people do with what the agent made, wherever it is listed. */
import { textOf } from '../../../../shared/json'
import {
  publishTargetPath,
  unpublishArtifact,
  updateArtifact,
} from '../../api/publishing/publishing'
import { sameArtifact } from '../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOrgMode } from '../../lib/feature-flags'
import { forgetArtifact } from '../artifacts/forget-artifact'
import { changeArtifacts, deleteListedArtifact, reloadArtifacts } from '../data/artifacts'
import { linkLeftLiveNotice, publishNotices } from '../publishing/publish-texts'

/**
 * Takes an artifact's page down.
 * @returns what the person has to know, else an empty text
 */
export async function stopSharingArtifact(artifact: ArtifactRecord): Promise<string> {
  const answer = await unpublishArtifact(publishTargetPath(artifact))
  changeArtifacts((all) =>
    all.map((one) =>
      sameArtifact(one, artifact) ? { ...one, publishedUrl: '', reportId: '' } : one,
    ),
  )
  // One whose files are gone was listed for its page alone.
  void reloadArtifacts()
  return linkLeftLiveNotice(answer)
}

/**
 * Shows the newest version to those who can open an artifact. Who they are stays as it is.
 * @returns what the person has to know, else nothing
 */
export async function updateSharedArtifact(artifact: ArtifactRecord): Promise<readonly string[]> {
  const answer = await updateArtifact(publishTargetPath(artifact))
  const url = textOf(answer['url'])
  changeArtifacts((all) =>
    all.map((one) =>
      sameArtifact(one, artifact)
        ? { ...one, modified: false, publishedUrl: url || one.publishedUrl }
        : one,
    ),
  )
  return publishNotices(answer)
}

/**
 * Deletes an artifact, and takes its page down before.
 * @returns what the person has to know of a page that can still be opened, else an empty text
 */
export async function deleteWithPage(artifact: ArtifactRecord): Promise<string> {
  // An organisation's server takes the page down itself.
  const isTakenDownFirst = Boolean(artifact.publishedUrl) && !isOrgMode()
  const answer = isTakenDownFirst ? await unpublishArtifact(publishTargetPath(artifact)) : {}
  await deleteListedArtifact(artifact)
  forgetArtifact(artifact)
  return linkLeftLiveNotice(answer)
}

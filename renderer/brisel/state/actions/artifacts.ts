/** What people do with what the agent made, wherever it is listed. */
import { sharedTranslator } from '../../../lib/i18n'
import { brandProductName } from '../../../lib/display-styles'
import { publishTargetPath, unpublishArtifact } from '../../api/publishing/publishing'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOrgMode } from '../../lib/feature-flags'
import { textOf } from '../../lib/records'
import { deleteListedArtifact } from '../data/artifacts'

/**
 * Deletes an artifact, and takes its page down before.
 * @returns what the person has to know of a page that can still be opened, else an empty text
 */
export async function deleteWithPage(artifact: ArtifactRecord): Promise<string> {
  // An organisation's server takes the page down itself.
  const isTakenDownFirst = Boolean(artifact.publishedUrl) && !isOrgMode()
  const answer = isTakenDownFirst ? await unpublishArtifact(publishTargetPath(artifact)) : {}
  await deleteListedArtifact(artifact)
  const link = textOf(answer['liveLink'])
  if (answer['takenDown'] !== false || !link) return ''
  const t = sharedTranslator('artifacts')
  return answer['reason'] === 'other_artifact'
    ? t('publish.linkLeftLive.otherArtifact', { link })
    : t('publish.linkLeftLive.notTakenDown', { link, product: brandProductName() })
}

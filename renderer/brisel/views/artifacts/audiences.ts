/** Who can open what was shared with some people: an organisation's list does not tell it of all. */
import { useEffect, useMemo } from 'react'
import { isRecord } from '../../../../shared/json'
import { useStore } from '../../../lib/store'
import { fetchWorkspaceAudience } from '../../api/artifact-workspace'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { knownAudience } from '../../lib/sharing/audience'
import { accessModeOf } from '../../lib/sharing/share-audience'
import { audienceKeyOf, audiences, noteAudience } from '../../state/publishing/audiences'
import { fewAtOnce } from './few-at-once'

const isAskedFor = (artifact: ArtifactRecord): boolean =>
  Boolean((artifact.id || artifact.path) && artifact.publishedUrl) &&
  accessModeOf(artifact) === 'restricted' &&
  knownAudience(artifact) === null

/** What could not be had is asked for again when the library is opened again. */
const failed = new Set<string>()

const queue = fewAtOnce(async (artifact: ArtifactRecord) => {
  try {
    noteAudience(artifact, await fetchWorkspaceAudience(artifact))
  } catch {
    failed.add(audienceKeyOf(artifact))
  }
})

/** The artifacts with all that is known of their audiences. */
export function useAudiences(
  artifacts: readonly ArtifactRecord[],
  isOrganization: boolean,
): readonly ArtifactRecord[] {
  const known = useStore(audiences)
  useEffect(() => {
    if (!isOrganization) return
    for (const artifact of artifacts.filter(isAskedFor)) {
      const key = audienceKeyOf(artifact)
      if (!(key in audiences.get()) && !failed.has(key)) queue.add(artifact)
    }
  }, [artifacts, isOrganization])
  useEffect(
    () => () => {
      queue.clear()
      failed.clear()
    },
    [],
  )
  return useMemo(
    () =>
      isOrganization
        ? artifacts.map((artifact) => {
            const audience = isAskedFor(artifact) ? known[audienceKeyOf(artifact)] : undefined
            return isRecord(audience) && !audience['unknown']
              ? { ...artifact, ...audience, audienceRead: true }
              : artifact
          })
        : artifacts,
    [artifacts, known, isOrganization],
  )
}

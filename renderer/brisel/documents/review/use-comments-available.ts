import { useEffect, useState } from 'react'
import { isRecord } from '../../../../shared/json'
import { onAnswer } from '../../../lib/on-answer'
import { host } from '../../../platform/host'
import { workspaceBase } from '../../api/artifact-workspace'
import { apiRecord, sending } from '../../api/core'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'

/** A reviewer always may comment. Whoever can edit opens the comments for all. */
async function askServer(artifact: ArtifactRecord): Promise<boolean> {
  const base = workspaceBase(artifact)
  const { capabilities } = await apiRecord(`${base}/review`)
  if (isRecord(capabilities) && capabilities['canEdit'] === false) return true
  return (await apiRecord(`${base}/comments-access`, sending('POST', {})))['enabled'] === true
}

/** Whether there is a place for what people say about a document. */
export function useCommentsAvailable(artifact: ArtifactRecord): boolean {
  const hasId = artifactUuid(artifact) !== ''
  const [isAvailable, setIsAvailable] = useState(hasId && host.isDesktop)
  useEffect(() => {
    if (!hasId || host.isDesktop) return undefined
    return onAnswer(askServer(artifact), setIsAvailable, () => undefined)
  }, [artifact, hasId])
  return isAvailable
}

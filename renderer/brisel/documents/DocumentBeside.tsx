import { artifactTitle } from '../lib/artifacts/artifact-files'
import { artifactUuid } from '../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import { DocumentPane } from './DocumentPane'

interface DocumentBesideProps {
  readonly artifact: ArtifactRecord
  readonly onClose: () => void
}

/** A document beside its task. */
export function DocumentBeside({ artifact, onClose }: DocumentBesideProps) {
  const id = artifactUuid(artifact)
  return (
    <DocumentPane
      key={id}
      projectId={artifact.projectId ?? null}
      documentId={id}
      title={artifactTitle(artifact)}
      onClose={onClose}
    />
  )
}

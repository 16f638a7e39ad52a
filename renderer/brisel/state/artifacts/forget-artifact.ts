import { deleteComposerDraft } from '../../../lib/drafts/composer-drafts'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { dropKeptDraft } from './kept-draft'

/** Names what is written in the line below an open artifact. */
export const changeDraftKey = ({ path, id }: ArtifactRecord): string => `change:${path ?? id}`
/** Names what was asked for there, and is not done yet. */
export const askedDraftKey = (artifact: ArtifactRecord): string =>
  `${changeDraftKey(artifact)}:asked`

/** What somebody had begun in an artifact that is deleted. The next one of its name may lie in the same place. */
export function forgetArtifact(artifact: ArtifactRecord): void {
  deleteComposerDraft(changeDraftKey(artifact))
  deleteComposerDraft(askedDraftKey(artifact))
  dropKeptDraft(artifactUuid(artifact))
}

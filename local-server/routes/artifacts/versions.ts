import type { Artifact, Revision } from '../../store/artifacts'
import type { Stores } from '../../stores'

const BINARY = /\.(pdf|docx|xlsx|pptx|png|jpe?g|gif|webp)$/i

/** Whether a file holds no text that somebody could write in. */
export const isBinary = (path: string): boolean => BINARY.test(path)

export const contentOf = async (
  { artifacts }: Stores,
  artifact: Artifact,
  revision: Revision,
): Promise<string> =>
  isBinary(revision.path) ? '' : String(await artifacts.readRevision(artifact, revision))

/** A version with its content. What is no text can be fetched as a file. */
export async function versionOf(stores: Stores, artifact: Artifact, revision: Revision) {
  const content = await contentOf(stores, artifact, revision)
  if (!isBinary(revision.path)) return { ...revision, content }
  const home = `${stores.projects.of(artifact).id}/${artifact.id}`
  const contentUrl = `/api/v1/artifacts/workspace/${home}/revisions/${revision.id}/content`
  return { ...revision, content, contentUrl }
}

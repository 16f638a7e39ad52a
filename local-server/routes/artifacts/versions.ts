import type { SupportedLocale } from '../../../shared/i18n/locales'
import { withoutChanges } from '../../agent/versions-made'
import { readWords } from '../../reading/peoples-files'
import type { Artifact, ArtifactChange, Revision } from '../../store/artifacts'
import type { Stores } from '../../stores'

const BINARY = /\.(pdf|docx|xlsx|pptx|png|jpe?g|gif|webp)$/i

export const isBinary = (path: string): boolean => BINARY.test(path)

/** Null where it holds none that somebody could write in. */
export const textOf = async (
  { artifacts }: Stores,
  artifact: Artifact,
  revision: Revision,
  locale: SupportedLocale,
): Promise<string | null> =>
  isBinary(revision.path) ? null : readWords(artifacts.fileOfRevision(artifact, revision), locale)

/**
 * What is saved to put a version back.
 * @param made the agent's versions that are taken back with it
 */
export const asItWas = async (
  { artifacts }: Stores,
  artifact: Artifact,
  revision: Revision,
  made: readonly string[] = [],
): Promise<ArtifactChange> => ({
  path: revision.path,
  content: await withoutChanges(artifacts, artifact, revision, made),
  summary: `Restored version ${revision.number}`,
})

/** A version with its content. What is no text can be fetched as a file. */
export async function versionOf(
  stores: Stores,
  artifact: Artifact,
  revision: Revision,
  locale: SupportedLocale,
) {
  const content = (await textOf(stores, artifact, revision, locale)) ?? ''
  if (!isBinary(revision.path)) return { ...revision, content }
  const home = `${stores.projects.of(artifact).id}/${artifact.id}`
  const contentUrl = `/api/v1/artifacts/workspace/${home}/revisions/${revision.id}/content`
  return { ...revision, content, contentUrl }
}

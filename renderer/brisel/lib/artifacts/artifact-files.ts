/** What an artifact's file is called, and which of its files is shown. */
import { sharedTranslator } from '../../../lib/i18n'
import { lastPart } from '../../../lib/last-part'
import { plainName } from '../../../../shared/text/plain-name'
import { isHtmlArtifact, isLiveApp, type ArtifactRecord } from './artifact-kinds'
import { artifactUuid } from './artifact-keys'

export const artifactFileName = ({ path, file_path: file, primary }: ArtifactRecord): string =>
  plainName(lastPart(path || file || primary || ''))

export function artifactTitle(artifact: ArtifactRecord): string {
  const t = sharedTranslator('artifacts')
  const unnamed = isHtmlArtifact(artifact) || isLiveApp(artifact) ? 'icon.untitled' : 'icon.file'
  return artifact.title || artifactFileName(artifact) || t(unnamed)
}

/** A document of blocks, which people and the agent write together. */
export const isDocArtifact = (artifact: ArtifactRecord): boolean =>
  artifact.format === 'doc' ||
  /\.cdoc\.json$/i.test(artifact.primary || artifact.path || artifact.file_path || '')

/** Two records of one thing: the chat, lists and the server each have their own. */
export function sameArtifact(one: ArtifactRecord, other: ArtifactRecord): boolean {
  const [id, otherId] = [artifactUuid(one), artifactUuid(other)]
  if (id !== '' && otherId !== '') return id === otherId
  return Boolean(one.path) && one.path === other.path
}

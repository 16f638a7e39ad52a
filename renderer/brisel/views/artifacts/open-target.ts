/*
 * Decides what a press on an artifact does and carries it out. Documents go straight to the
 * preview, and for the rest `cardMode` chooses by the kind of host and organisation; `openBest`
 * then acts on that choice. Opening outside the app is decided apart from it, and there a
 * published address goes before the system.
 */
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { cardMode } from '../../components/chat/artifact/artifact-card'
import { isDocArtifact } from '../../lib/artifacts/artifact-files'
import { isWebOpenable, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOrgMode } from '../../lib/feature-flags'
import { openArtifact } from '../../state/artifacts/opened'
import { download, openAddress, openWithSystem } from './artifact-actions'

/** What a press on an artifact does. Null: nothing can show it here. */
export type OpenTarget = ReturnType<typeof cardMode>

export const openTarget = (artifact: ArtifactRecord): OpenTarget =>
  isDocArtifact(artifact)
    ? 'preview'
    : cardMode(
        { record: artifact },
        { isOrganization: isOrgMode(), isDesktop: host.isDesktop, canPreview: true },
      )

export function openBest(artifact: ArtifactRecord): void {
  const target = openTarget(artifact)
  if (target === 'preview') return openArtifact(artifact)
  if (target === 'download') {
    const note = sharedTranslator('projects')('messages.artifactActions.noPreviewDownloaded')
    return void download(artifact, note)
  }
  // Reached with any target but preview and download, so a published artifact opens at its address
  // even where the target is 'os'. Without an address, a null target does nothing.
  if (artifact.publishedUrl) return openAddress(artifact.publishedUrl)
  if (target === 'os') void openWithSystem(artifact)
}

/** Whether something besides the app can open it. */
export const canOpenOutside = (artifact: ArtifactRecord): boolean =>
  isOrgMode() ? Boolean(artifact.publishedUrl) : host.isDesktop || isWebOpenable(artifact)

export function openOutside(artifact: ArtifactRecord): void {
  if (artifact.publishedUrl) openAddress(artifact.publishedUrl)
  else void openWithSystem(artifact)
}

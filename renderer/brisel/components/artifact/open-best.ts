/** Opens an artifact as well as this place can: in the app, else with a program, else as a download. */
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { openArtifactFile } from '../../api/artifacts'
import { isDocArtifact } from '../../lib/artifacts/artifact-files'
import { isWebOpenable, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOrgMode } from '../../lib/feature-flags'
import { downloadArtifact } from '../../state/artifacts/download'
import { openArtifact } from '../../state/artifacts/opened'
import { notify } from '../../state/store/toasts'
import { cardMode } from '../chat/artifact/artifact-card'

const texts = () => sharedTranslator('artifacts')
const fail = (title: string): void => notify({ type: 'danger', title })

/** What a press on an artifact does. Null: nothing can show it here. */
export type OpenTarget = ReturnType<typeof cardMode>

export const openTarget = (artifact: ArtifactRecord): OpenTarget =>
  isDocArtifact(artifact)
    ? 'preview'
    : cardMode(
        { record: artifact },
        { isOrganization: isOrgMode(), isDesktop: host.isDesktop, canPreview: true },
      )

/** @param entry where the person is, for the figures on how files are saved */
export function openBest(artifact: ArtifactRecord, entry = 'list'): void {
  const target = openTarget(artifact)
  if (target === 'preview') return openArtifact(artifact)
  if (target === 'download') return void download(artifact, { entry, note: noPreviewText() })
  if (artifact.publishedUrl) return openAddress(artifact.publishedUrl)
  if (target === 'os') void openWithSystem(artifact)
}

/** Why something is downloaded that nobody asked to have so. */
export const noPreviewText = (): string =>
  sharedTranslator('projects')('messages.artifactActions.noPreviewDownloaded')

interface DownloadOptions {
  readonly entry?: string
  /** Said once it is on its way. */
  readonly note?: string
}

export async function download(
  artifact: ArtifactRecord,
  { entry = 'list', note }: DownloadOptions = {},
): Promise<void> {
  try {
    const isSaved = await downloadArtifact({ artifact, entry })
    if (isSaved && note) notify({ type: 'info', title: note })
  } catch {
    fail(texts()('artifactsView.downloadFailed'))
  }
}

export async function openWithSystem(artifact: ArtifactRecord): Promise<void> {
  const opened = await openArtifactFile(artifact).catch(() => null)
  if (!opened?.ok) fail(texts()('viewer.openArtifactFailed'))
}

export const openAddress = (address = ''): void =>
  void host.openExternal(address).catch(() => fail(texts()('viewer.openInBrowserFailed')))

/** Whether something besides the app can open it. */
export const canOpenOutside = (artifact: ArtifactRecord): boolean =>
  isOrgMode() ? Boolean(artifact.publishedUrl) : host.isDesktop || isWebOpenable(artifact)

export function openOutside(artifact: ArtifactRecord): void {
  if (artifact.publishedUrl) openAddress(artifact.publishedUrl)
  else void openWithSystem(artifact)
}

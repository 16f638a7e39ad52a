/** What people do with an artifact of the library. One thing at a time for each. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { createStore, useStore } from '../../../lib/store'
import { revealArtifact } from '../../api/artifacts'
import { copyTextToClipboard } from '../../components/common/clipboard'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { liveAppLaunchPrompt } from '../../lib/artifacts/live-apps'
import { shareStateFingerprint } from '../../lib/sharing/fingerprint'
import {
  deleteWithPage,
  stopSharingArtifact,
  updateSharedArtifact,
} from '../../state/actions/artifacts'
import { confirm } from '../../state/dialogs'
import { publishFailureText } from '../../state/publishing/publish-texts'
import { logLinkCopied, logUnpublish } from '../../state/publishing/share-events'
import { sendFromArtifact } from '../../state/send/from-artifact'
import { tellUnsent } from '../../state/send/tell-unsent'
import { notify } from '../../state/store/toasts'

export type Phase = 'updating' | 'unpublishing' | 'deleting'

/** By path. */
const phases = createStore<ReadonlyMap<string, Phase>>(new Map())

/**
 * An artifact without a path is looked up under the empty string, which during never stores, so it
 * has no phase.
 */
export const phaseOf = ({ path = '' }: ArtifactRecord): Phase | undefined => phases.get().get(path)
/**
 * The same lookup for components, which draws them again when a phase changes. phaseOf reads it
 * once, for code outside rendering.
 */
export const usePhase = ({ path = '' }: ArtifactRecord): Phase | undefined =>
  useStore(phases).get(path)

/**
 * Asks for the translator at each use, not once when the module loads.
 */
const texts = () => sharedTranslator('artifacts')
const succeed = (title: string): void => notify({ type: 'success', title })
const fail = (title: string): void => notify({ type: 'danger', title })
/** Stays until the person has read it. */
const warn = (title: string): void => notify({ type: 'warning', title, timeout: 0 })

/**
 * Marks the path as busy, runs act and releases the path. This is what keeps two actions from
 * running on one artifact.
 */
async function during(
  { path }: ArtifactRecord,
  phase: Phase,
  act: () => Promise<void>,
): Promise<void> {
  // Without a path, or with an action already running on it, act is not called and nobody is told.
  if (!path || phases.get().has(path)) return
  // Puts a new map in the store instead of changing the old one, so that subscribers see a
  // different value.
  phases.set(new Map([...phases.get(), [path, phase]]))
  // act has to handle its own failures, as the callers here do with try and catch. The release
  // below is reached only if it does not reject.
  await act()
  // Reads the phases again, since actions on other artifacts may have begun or ended during the
  // wait. Only this path is taken out.
  phases.set(new Map([...phases.get()].filter(([busy]) => busy !== path)))
}

export const stopSharing = (artifact: ArtifactRecord): Promise<void> =>
  during(artifact, 'unpublishing', async () => {
    const t = texts()
    try {
      // Taken before the call, because the log needs the sharing state from before it was stopped.
      const before = shareStateFingerprint(artifact)
      // An empty warning means that all went well. Otherwise the warning takes the place of the
      // success message.
      const warning = await stopSharingArtifact(artifact)
      logUnpublish({ artifact, entry: 'list' }, before, warning !== '')
      if (warning) warn(warning)
      else succeed(t('artifactsView.stoppedOnVerdile'))
    } catch (error) {
      fail(t('publish.errors.stopFailed', { message: messageOf(error) }))
    }
  })

export const updateShared = (artifact: ArtifactRecord): Promise<void> =>
  during(artifact, 'updating', async () => {
    try {
      const warnings = await updateSharedArtifact(artifact)
      // Each warning gets its own toast, and success is told only if there were none.
      for (const warning of warnings) warn(warning)
      if (warnings.length === 0) succeed(texts()('artifactsView.updated'))
    } catch (error) {
      const message = messageOf(error)
      // The specific text for a publishing failure comes first. The general one, with the error
      // message, is used if that is empty.
      fail(publishFailureText(error) || texts()('publish.errors.updateFailed', { message }))
    }
  })

export async function removeArtifact(artifact: ArtifactRecord): Promise<void> {
  const t = texts()
  // Only an explicit false refuses. Artifacts without capabilities may be deleted.
  if (artifact.capabilities?.['canEdit'] === false) {
    return fail(t('artifactsView.ownerOnlyDelete'))
  }
  // Saves asking about an artifact that is already busy. during checks once more after the dialog,
  // as another action may have begun while it was open.
  if (phaseOf(artifact)) return
  const s = sharedTranslator('shell')
  const isSure = await confirm({
    title: s('rail.artifacts.deleteTitle', { name: artifactTitle(artifact) }),
    message: s('rail.artifacts.deleteMessage'),
    confirmLabel: s('common.delete'),
    cancelLabel: s('common.keep'),
    destructive: true,
  })
  if (!isSure) return
  await during(artifact, 'deleting', async () => {
    try {
      const before = shareStateFingerprint(artifact)
      const warning = await deleteWithPage(artifact)
      logUnpublish({ artifact, entry: 'list_delete' }, before, warning !== '')
      if (warning) warn(warning)
      else succeed(t('artifactsView.deleted'))
    } catch (error) {
      fail(t('artifactsView.deleteFailed', { message: messageOf(error) }))
    }
  })
}

export const showInFolder = ({ path = '' }: ArtifactRecord): void =>
  void revealArtifact(path).catch(() => fail(texts()('viewer.openFolderFailed')))

export async function copyAddress(artifact: ArtifactRecord): Promise<void> {
  // The copy is logged only if the clipboard took the text.
  const isCopied = await copyTextToClipboard(artifact.publishedUrl)
  if (isCopied) logLinkCopied({ artifact, entry: 'list' })
}

export const launchApp = (artifact: ArtifactRecord): void =>
  void sendFromArtifact({ artifact, prompt: liveAppLaunchPrompt(artifact) }).catch(tellUnsent)

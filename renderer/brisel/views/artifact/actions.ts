/** What can be done with an open artifact as a whole. */
import type { Outcome } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { messageOf, readable } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { openLocalFile } from '../../api/artifacts'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { canOpenDraftTab, openDraftTab } from '../../components/artifact/hosted-page-source'
import { canDownload, isLiveApp, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { liveAppKey, safeHttpAddress } from '../../lib/artifacts/live-apps'
import { useLiveAppsEnabled } from '../../lib/feature-flags'
import { shareStateFingerprint } from '../../lib/sharing/fingerprint'
import { myLiveApps } from '../../state/data/live-apps'
import { deleteWithPage } from '../../state/actions/artifacts'
import { downloadArtifact } from '../../state/artifacts/download'
import { closeArtifact } from '../../state/artifacts/opened'
import { confirm } from '../../state/dialogs'
import { logUnpublish } from '../../state/publishing/share-events'
import { useSession } from './session'

type Act = () => void

/**
 * A null member means that the action is not available for this artifact at present, so callers
 * can leave out or disable its button. The members typed `Act` return nothing; their failures go
 * to the session's `failure` store.
 */
export interface ArtifactActions {
  readonly reload: Act
  readonly remove: Act
  /** Null where this machine does not have the file. */
  readonly openOutside: Act | null
  readonly openFolder: Act | null
  readonly openInTab: Act | null
  /** Answers false where the person was told why it cannot be. */
  readonly download: (() => Promise<boolean>) | null
}

/** Where an app with a server of its own runs. Empty while it doesn't. */
export function useRunningAddress(artifact: ArtifactRecord): string {
  // A run counts only while live apps are enabled, the artifact is one and its state is 'running'.
  // In every other case the address is empty, which callers treat as not reachable.
  const run = useStore(myLiveApps).get(liveAppKey(artifact.projectId, artifact.slug))
  const isRun = useLiveAppsEnabled() && isLiveApp(artifact)
  return isRun && run?.state === 'running' ? safeHttpAddress(run.address) : ''
}

/** Each says itself what went wrong, where the artifact stands. */
export function useArtifactActions(artifact: ArtifactRecord): ArtifactActions {
  const t = useTexts('artifacts')
  const { failure, loading } = useSession()
  // Missing values become empty texts, so the checks below need to tell only empty from filled.
  const { path = '', publishedUrl = '' } = artifact
  // A path means something to this machine only in the desktop app and with the API served
  // locally. With a remote API the same path would name a file on another computer.
  const isHere = path !== '' && host.isDesktop && host.isLocalApiOrigin()
  // Wraps an action into a plain click handler. It clears the old failure first, then takes both
  // ways of failing: a reply with `ok: false`, whose reason is shown, and a rejected promise. A
  // reply without a value counts as success.
  const attempt =
    (act: () => Promise<Outcome | void>, fallback: string): Act =>
    () => {
      failure.set('')
      act().then(
        (outcome) => {
          if (outcome?.ok === false) failure.set(readable(outcome.reason, fallback))
        },
        (error: unknown) => failure.set(messageOf(error, fallback)),
      )
    }
  const isRun = useLiveAppsEnabled() && isLiveApp(artifact)
  const address = useRunningAddress(artifact)
  const openFile = isHere
    ? attempt(() => openLocalFile(path), t('viewer.openArtifactFailed'))
    : null
  const openRunning = address
    ? attempt(() => host.openExternal(address), t('viewer.openFailed'))
    : null
  // An app with a server of its own is never opened as a file. While it isn't running this is
  // null, even if its file lies on this machine.
  const openOutside = isRun ? openRunning : openFile
  const openDraft = canOpenDraftTab(artifact)
    ? attempt(() => openDraftTab(artifact), t('viewer.openInBrowserFailed'))
    : null
  // The running app comes before the published page. With neither address, `openInTab` falls back
  // to `openOutside` and then to the draft. An artifact both published and on this machine thus
  // opens its page in the tab, but its file outside.
  const reachedAt = address || publishedUrl
  // Not wrapped in `attempt`, because the caller needs the boolean answer, which a plain handler
  // would drop.
  const download = () => downloadArtifact({ artifact, entry: 'viewer' })
  return {
    reload() {
      failure.set('')
      // Who loads a page anew wants to begin anew.
      loading.load('top')
    },
    remove() {
      // Carries the result of the deletion from `act` to the step after the dialog, which itself
      // learns only whether the deletion went through.
      let note = ''
      void confirm({
        title: t('viewer.deleteTitle'),
        message: t('viewer.deleteMessage', { title: artifactTitle(artifact) }),
        confirmLabel: t('common.delete'),
        busyLabel: t('status.deleting'),
        destructive: true,
        act: async () => {
          // Taken before the deletion, since the log entry is to describe how the artifact was
          // shared until then.
          const before = shareStateFingerprint(artifact)
          note = await deleteWithPage(artifact)
          logUnpublish({ artifact, entry: 'viewer_delete' }, before, note !== '')
        },
        failedText: t('viewer.deleteFailed'),
      }).then((isGone) => {
        // Not gone means there is nothing to close or report here. Otherwise a note keeps the
        // artifact open so that it can be read, and without one the artifact closes.
        if (!isGone) return
        // A page that can still be opened is nothing to find out by chance.
        if (note) failure.set(note)
        else closeArtifact()
      })
    },
    openOutside,
    openFolder: isHere
      ? attempt(() => host.showItemInFolder(path), t('viewer.openFolderFailed'))
      : null,
    openInTab: reachedAt
      ? attempt(() => host.openExternal(reachedAt), t('viewer.openInBrowserFailed'))
      : (openOutside ?? openDraft),
    download: canDownload(artifact) ? download : null,
  }
}

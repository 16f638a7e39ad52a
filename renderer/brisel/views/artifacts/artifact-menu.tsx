/** What the menu of an artifact offers, read when it opens. */
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Icon, type IconName, type MenuEntry } from '../../../ui'
import {
  download,
  openAddress,
  openBest,
  openOutside,
  openTarget,
} from '../../components/artifact/open-best'
import type { CollectionView } from '../../components/collection/use-collection-view'
import { canPreviewDocument } from '../../components/document-preview/preview-type'
import { openLiveAppShare } from '../../components/publish/live-app/open-live-app-share'
import { isDocArtifact } from '../../lib/artifacts/artifact-files'
import {
  canDownload,
  canPreviewDraft,
  isHtmlArtifact,
  isInlinePreviewable,
  isLiveApp,
  isPublishableFile,
  type ArtifactRecord,
} from '../../lib/artifacts/artifact-kinds'
import { isOrgMode } from '../../lib/feature-flags'
import { openArtifact, openToShare } from '../../state/artifacts/opened'
import {
  copyAddress,
  launchApp,
  phaseOf,
  removeArtifact,
  showInFolder,
  stopSharing,
  updateShared,
} from './artifact-actions'

/**
 * What the caller has found out about a live app. The menus only combine these with what they read
 * from the artifact, the host and the mode.
 */
interface Facts {
  /** A live app that does not run, which the agent can start. */
  readonly canLaunch: boolean
  /** Others may get copies of a live app. */
  readonly canLetDuplicate: boolean
  /** A live app without a page of its own. */
  readonly isUnpublished: boolean
}

/**
 * The return type leaves out the empty values that MenuEntry allows, so that callers can spread an
 * entry and override its fields.
 */
const entry = (
  id: string,
  icon: IconName,
  label: string,
  onClick: () => void,
): Exclude<MenuEntry, false | null | undefined> => ({
  id,
  label,
  icon: <Icon of={icon} size={14} />,
  onClick,
})

/** What shows files there, by its name. On Linux there are many. */
const SHOW_IN = {
  darwin: 'header.showInFinder',
  win32: 'artifactsView.showInExplorer',
  linux: 'header.showInFolder',
  web: 'header.showInFolder',
} as const

/** Each thing that can be done with an artifact, whether or not it can be done now. */
function entriesOf(artifact: ArtifactRecord) {
  const t = sharedTranslator('artifacts')
  const p = sharedTranslator('projects')
  // Read once, while the entries are built. Spreading an undefined phase adds nothing. With a
  // phase, the update, unpublish and delete entries are disabled and get a label that says so.
  const phase = phaseOf(artifact)
  return {
    update: {
      ...entry('update', 'refresh', t('publish.update'), () => void updateShared(artifact)),
      ...(phase && { label: t('artifactsView.working'), disabled: true }),
    },
    unpublish: {
      ...entry('unpublish', 'linkOff', t('publish.stopSharing'), () => void stopSharing(artifact)),
      ...(phase && { label: t('artifactsView.working'), disabled: true }),
    },
    share: entry('publish', 'share', t('publish.share'), () => openToShare(artifact)),
    preview: entry('preview', 'eye', t('modeTabs.preview'), () => openArtifact(artifact)),
    reveal: entry('reveal', 'folder', t(SHOW_IN[host.getPlatform()]), () => showInFolder(artifact)),
    download: entry('download', 'download', t('documentPreview.download'), () => {
      void download(artifact)
    }),
    copy: entry('copy-url', 'copy', t('publish.copyUrl'), () => void copyAddress(artifact)),
    launch: entry('launch-live-app', 'play', p('messages.liveAppState.launch'), () =>
      launchApp(artifact),
    ),
    letDuplicate: entry('share-live-app', 'people', p('messages.liveAppSharing.shareLabel'), () =>
      openLiveAppShare(artifact),
    ),
    remove: {
      ...entry(
        'delete',
        'trash',
        t('artifactsView.deleteItem'),
        () => void removeArtifact(artifact),
      ),
      danger: true,
      ...(phase && { label: t('status.deleting'), disabled: true }),
    },
  }
}

/**
 * Documents can be previewed in either mode. For other artifacts an organisation goes by the
 * draft, and everyone else by what can be shown inline.
 */
const canPreview = (artifact: ArtifactRecord): boolean =>
  canPreviewDocument(artifact) ||
  isDocArtifact(artifact) ||
  (isOrgMode() ? canPreviewDraft(artifact) : isInlinePreviewable(artifact))

/** A live app is shared in another way. */
const canShare = (artifact: ArtifactRecord, { isUnpublished }: Facts): boolean =>
  host.offers.account &&
  !isOrgMode() &&
  !artifact.publishedUrl &&
  isPublishableFile(artifact) &&
  !isUnpublished

/**
 * The same test as in removeArtifact, so the entry is missing exactly where the action would
 * refuse.
 */
const isDeletable = ({ capabilities }: ArtifactRecord): boolean =>
  capabilities?.['canEdit'] !== false

/**
 * Conditions that do not hold leave false in the list, which MenuEntry allows, so the order can be
 * read straight from the array.
 */
function rowMenu(artifact: ArtifactRecord, facts: Facts): readonly MenuEntry[] {
  const t = sharedTranslator('artifacts')
  const can = entriesOf(artifact)
  const isPublished = Boolean(artifact.publishedUrl)
  // In an organisation, opening means the shared link, so an artifact that is not published has no
  // such entry. Elsewhere the entry is left out if all that opening could do is download.
  const open = isOrgMode()
    ? isPublished &&
      entry('open', 'externalLink', t('artifactsView.openSharedLink'), () =>
        openAddress(artifact.publishedUrl),
      )
    : openTarget(artifact) !== 'download' &&
      entry(
        'open',
        'openFolder',
        t(isHtmlArtifact(artifact) ? 'artifactsView.openViewer' : 'documentPreview.open'),
        () => openBest(artifact),
      )
  // In an organisation the download also needs a draftUrl. Updating needs a published artifact
  // that has been modified since, and is offered outside an organisation only.
  return [
    open,
    isOrgMode() && canPreview(artifact) && can.preview,
    !isOrgMode() && host.isDesktop && can.reveal,
    (isOrgMode() ? Boolean(artifact.draftUrl) : true) && canDownload(artifact) && can.download,
    isPublished && can.copy,
    !isOrgMode() && isPublished && artifact.modified && can.update,
    canShare(artifact, facts) && can.share,
    !isOrgMode() && isPublished && can.unpublish,
    !isOrgMode() && facts.canLetDuplicate && can.letDuplicate,
    facts.canLaunch && can.launch,
    isDeletable(artifact) && { divider: true },
    isDeletable(artifact) && can.remove,
  ]
}

/**
 * Has no plain open entry as the row menu has, and puts the sharing actions first.
 */
function cardMenu(artifact: ArtifactRecord, facts: Facts): readonly MenuEntry[] {
  const t = sharedTranslator('artifacts')
  const can = entriesOf(artifact)
  const isPublished = Boolean(artifact.publishedUrl)
  const isApp = isLiveApp(artifact)
  // Outside an organisation a live app opens in the browser only once it is published. Other
  // publishable files do so before that too.
  const opensOutside = isOrgMode()
    ? isPublished
    : isPublishableFile(artifact) && (!isApp || isPublished)
  const label = t(isOrgMode() ? 'artifactsView.openSharedLink' : 'liveAppPreview.openInBrowser')
  // Open and reveal share one place. On the desktop and outside an organisation, a file that
  // cannot be published gets reveal, while an unpublished live app gets neither. Download appears
  // in an organisation or on the web. The delete entry takes a shorter label, unless it is
  // disabled, when it keeps the one that says it is being deleted.
  return [
    !isOrgMode() && isPublished && artifact.modified && can.update,
    !isOrgMode() && isPublished && can.unpublish,
    canShare(artifact, facts) && can.share,
    canPreview(artifact) && can.preview,
    opensOutside
      ? entry('open', 'externalLink', label, () => openOutside(artifact))
      : !isApp && host.isDesktop && !isOrgMode() && can.reveal,
    (isOrgMode() || host.isWeb) && canDownload(artifact) && can.download,
    !isOrgMode() && facts.canLetDuplicate && can.letDuplicate,
    facts.canLaunch && can.launch,
    isDeletable(artifact) && { divider: true },
    isDeletable(artifact) && {
      ...can.remove,
      label: can.remove.disabled ? can.remove.label : t('common.delete'),
    },
  ]
}

/**
 * Builds the entries anew on each call, so phase, mode and sharing state are those of that moment.
 * Every view other than the grid gets the row menu.
 */
export const artifactMenu = (
  artifact: ArtifactRecord,
  view: CollectionView,
  facts: Facts,
): readonly MenuEntry[] => (view === 'grid' ? cardMenu(artifact, facts) : rowMenu(artifact, facts))

import { useMemo, useState } from 'react'
import { sharedTranslator, useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { Icon, type MenuEntry } from '../../../ui'
import { openArtifactFile } from '../../api/artifacts'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { canDownload, isWebOpenable, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import {
  canShareLiveApp,
  isUnpublishedLiveApp,
  liveAppOpenAddress,
  liveAppStatusInfo,
  type LiveAppStates,
} from '../../lib/artifacts/live-apps'
import { useLiveAppsEnabled } from '../../lib/feature-flags'
import type { ProjectRecord } from '../../lib/projects'
import { relativeTimeAgo } from '../../lib/relative-time'
import { shareStateFingerprint } from '../../lib/sharing/fingerprint'
import { deleteWithPage } from '../../state/actions/artifacts'
import { downloadArtifact } from '../../state/artifacts/download'
import { openArtifact } from '../../state/artifacts/opened'
import { artifacts } from '../../state/data/artifacts'
import { myLiveApps } from '../../state/data/live-apps'
import { confirm } from '../../state/dialogs'
import { logUnpublish } from '../../state/publishing/share-events'
import { noPreviewText, openBest, openTarget } from '../artifact/open-best'
import { MoreActionsMenu } from '../collection/MoreActionsMenu'
import { ArtifactOwner } from '../common/ArtifactOwner'
import { canPreviewDocument } from '../document-preview/preview-type'
import { openLiveAppShare } from '../publish/live-app/open-live-app-share'
import { artifactIcon, railArtifacts } from '../artifact/rail-artifacts'
import { RailCard } from './RailCard'
import { RailRow, RailShowMore } from './RailRow'
import './rail.css'

interface ArtifactsRailCardProps {
  readonly project: ProjectRecord | null
  readonly taskId?: string
}

/** What the agent made for this task, and before it in the same project. */
export function ArtifactsRailCard({ project, taskId }: ArtifactsRailCardProps) {
  const t = useTexts('shell')
  const all = useStore(artifacts)
  const [isExpanded, setIsExpanded] = useState(false)
  const [message, setMessage] = useState('')
  const { own, others, hiddenCount } = useMemo(
    () => railArtifacts(all, project ?? {}, taskId),
    [all, project, taskId],
  )
  const shown = isExpanded ? others : others.slice(0, others.length - hiddenCount)
  const drawRow = (artifact: ArtifactRecord) => (
    <ArtifactRow key={artifact.path} artifact={artifact} onMessage={setMessage} />
  )
  return (
    <RailCard title={t('rail.artifacts.title')}>
      {message && <output className="rail-note">{message}</output>}
      {own.length + others.length === 0 && <p className="rail-note">{t('rail.artifacts.empty')}</p>}
      {own.map(drawRow)}
      {own.length > 0 && shown.length > 0 && (
        <hr className="rail-rule" aria-label={t('rail.artifacts.otherInProject')} />
      )}
      {shown.map(drawRow)}
      <RailShowMore
        hiddenCount={hiddenCount}
        expanded={isExpanded}
        onToggle={() => setIsExpanded(!isExpanded)}
      />
    </RailCard>
  )
}

interface ArtifactRowProps {
  readonly artifact: ArtifactRecord
  /** What came of an action, where the row cannot show it. */
  readonly onMessage: (message: string) => void
}

function ArtifactRow({ artifact, onMessage }: ArtifactRowProps) {
  usePassingTime()
  const t = useTexts('shell')
  const { path = '', publishedUrl, mtime, updated = '' } = artifact
  const hasLiveApps = useLiveAppsEnabled()
  const states = useStore(myLiveApps)
  const app = liveAppStatusInfo(artifact, { liveApps: hasLiveApps, states })
  return (
    <RailRow
      icon={artifactIcon(artifact)}
      title={artifactTitle(artifact)}
      tooltip={[path, publishedUrl && t('rail.artifacts.published')].filter(Boolean).join(' · ')}
      className={publishedUrl ? 'is-published' : undefined}
      lines={[app?.state ?? null, app?.received ?? null]}
      mark={<ArtifactOwner artifact={artifact} isShort />}
      when={relativeTimeAgo(mtime ?? updated) ?? updated.replace(/^updated\s+/i, '')}
      onOpen={() => {
        onMessage('')
        if (openTarget(artifact) !== 'download') return openBest(artifact)
        attempt(
          () => downloadArtifact({ artifact, entry: 'rail' }),
          { onMessage, failure: t('rail.artifacts.noServableFile') },
          noPreviewText(),
        )
      }}
      actions={
        <MoreActionsMenu
          label={t('rail.artifacts.actionsAriaLabel')}
          about={artifactTitle(artifact)}
          width={180}
          items={() => artifactMenu(artifact, { hasLiveApps, states, t, onMessage })}
        />
      }
    />
  )
}

type Texts = ReturnType<typeof useTexts<'shell'>>

interface AttemptOptions extends Pick<ArtifactRowProps, 'onMessage'> {
  readonly failure: string
}

/** Says below the title what went wrong, or else what there is to know. */
function attempt(
  act: () => Promise<unknown>,
  { onMessage, failure }: AttemptOptions,
  done = '',
): void {
  onMessage('')
  act().then(
    (isDone) => onMessage(isDone ? done : ''),
    (error: unknown) => onMessage(messageOf(error, failure)),
  )
}

interface MenuContext extends Pick<ArtifactRowProps, 'onMessage'> {
  readonly hasLiveApps: boolean
  readonly states: LiveAppStates
  readonly t: Texts
}

/** Whether a browser can show it. A live app has an address of its own while it runs. */
function canOpenInTab(artifact: ArtifactRecord, { hasLiveApps, states }: MenuContext): boolean {
  if (isUnpublishedLiveApp(artifact, hasLiveApps)) {
    return liveAppOpenAddress(artifact, { liveApps: hasLiveApps, states }) !== ''
  }
  const hasAddress = Boolean(artifact.serveUrl || artifact.publishedUrl) || !canDownload(artifact)
  return hasAddress && (host.isDesktop || isWebOpenable(artifact))
}

function artifactMenu(artifact: ArtifactRecord, context: MenuContext): readonly MenuEntry[] {
  const { hasLiveApps, states, t, onMessage } = context
  const isHere = host.isDesktop && host.isLocalApiOrigin()
  const trying = (act: () => Promise<unknown>, failure: string) => () =>
    attempt(act, { onMessage, failure })
  const openOutside = async () => {
    const app = isHere ? '' : liveAppOpenAddress(artifact, { liveApps: hasLiveApps, states })
    if (app) return host.openExternal(app)
    const opened = await openArtifactFile(artifact)
    if (!opened.ok) throw new Error(isHere ? opened.reason : t('rail.artifacts.noServableFile'))
  }
  const download = () => downloadArtifact({ artifact, entry: 'rail' })
  return [
    canPreviewDocument(artifact) && {
      label: t('rail.artifacts.preview'),
      icon: <Icon of="eye" size={14} />,
      onClick: () => openArtifact(artifact),
    },
    (isHere || canOpenInTab(artifact, context)) && {
      label: t(isHere ? 'rail.artifacts.openInOs' : 'rail.artifacts.openInNewTab'),
      icon: <Icon of="externalLink" size={14} />,
      onClick: trying(openOutside, t('rail.artifacts.openFailed')),
    },
    !isHere &&
      canDownload(artifact) && {
        label: t('rail.artifacts.download'),
        icon: <Icon of="download" size={14} />,
        onClick: trying(download, t('rail.artifacts.noServableFile')),
      },
    canShareLiveApp(artifact, hasLiveApps) && {
      label: sharedTranslator('projects')('messages.liveAppSharing.shareLabel'),
      icon: <Icon of="people" size={14} />,
      onClick: () => openLiveAppShare(artifact),
    },
    artifact.capabilities?.['canEdit'] !== false && { divider: true },
    artifact.capabilities?.['canEdit'] !== false && {
      label: t('common.delete'),
      icon: <Icon of="trash" size={14} />,
      danger: true,
      onClick: () => void askToDelete(artifact, t, onMessage),
    },
  ]
}

const askToDelete = (
  artifact: ArtifactRecord,
  t: Texts,
  onMessage: ArtifactRowProps['onMessage'],
) =>
  confirm({
    title: t('rail.artifacts.deleteTitle', { name: artifactTitle(artifact) }),
    message: t('rail.artifacts.deleteMessage'),
    confirmLabel: t('common.delete'),
    cancelLabel: t('common.keep'),
    destructive: true,
    async act() {
      const before = shareStateFingerprint(artifact)
      const warning = await deleteWithPage(artifact)
      logUnpublish({ artifact, entry: 'rail_delete' }, before, warning !== '')
      onMessage(warning)
    },
    failedText: t('rail.artifacts.deleteFailed'),
  })

import { useMemo, useState } from 'react'
import { sharedTranslator, useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { Icon, type MenuEntry } from '../../../ui'
import { openArtifactFile } from '../../api/artifacts'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { canDownload, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { canShareLiveApp, liveAppStatusInfo } from '../../lib/artifacts/live-apps'
import { useLiveAppsEnabled } from '../../lib/feature-flags'
import type { ProjectRecord } from '../../lib/projects'
import { relativeTimeAgo } from '../../lib/relative-time'
import { deleteWithPage } from '../../state/actions/artifacts'
import { downloadArtifact } from '../../state/artifacts/download'
import { openArtifact } from '../../state/artifacts/opened'
import { artifacts } from '../../state/data/artifacts'
import { myLiveApps } from '../../state/data/live-apps'
import { confirm } from '../../state/dialogs'
import { MoreActionsMenu } from '../collection/MoreActionsMenu'
import { ArtifactOwner } from '../common/ArtifactOwner'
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
        openArtifact(artifact)
      }}
      actions={
        <MoreActionsMenu
          label={t('rail.artifacts.actionsAriaLabel')}
          about={artifactTitle(artifact)}
          width={180}
          items={() => artifactMenu(artifact, { hasLiveApps, t, onMessage })}
        />
      }
    />
  )
}

type Texts = ReturnType<typeof useTexts<'shell'>>

interface MenuContext extends Pick<ArtifactRowProps, 'onMessage'> {
  readonly hasLiveApps: boolean
  readonly t: Texts
}

function artifactMenu(
  artifact: ArtifactRecord,
  { hasLiveApps, t, onMessage }: MenuContext,
): readonly MenuEntry[] {
  const isHere = host.isDesktop && host.isLocalApiOrigin()
  /** Says below the title what went wrong. */
  const attempt = (act: () => Promise<unknown>, failure: string) => () => {
    onMessage('')
    act().catch((error: unknown) => onMessage(messageOf(error, failure)))
  }
  const openOutside = async () => {
    const opened = await openArtifactFile(artifact)
    if (!opened.ok) throw new Error(isHere ? opened.reason : t('rail.artifacts.noServableFile'))
  }
  const download = () => downloadArtifact({ artifact, entry: 'rail' })
  return [
    {
      label: t('rail.artifacts.preview'),
      icon: <Icon of="eye" size={14} />,
      onClick: () => openArtifact(artifact),
    },
    {
      label: t(isHere ? 'rail.artifacts.openInOs' : 'rail.artifacts.openInNewTab'),
      icon: <Icon of="externalLink" size={14} />,
      onClick: attempt(openOutside, t('rail.artifacts.openFailed')),
    },
    !isHere &&
      canDownload(artifact) && {
        label: t('rail.artifacts.download'),
        icon: <Icon of="download" size={14} />,
        onClick: attempt(download, t('rail.artifacts.noServableFile')),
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
    act: async () => onMessage(await deleteWithPage(artifact)),
    failedText: t('rail.artifacts.deleteFailed'),
  })

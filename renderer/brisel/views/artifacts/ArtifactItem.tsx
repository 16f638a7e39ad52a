import { memo, type MouseEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { Icon } from '../../../ui'
import {
  canOpenOutside,
  openAddress,
  openBest,
  openOutside,
} from '../../components/artifact/open-best'
import { ItemButton } from '../../components/collection/ItemButton'
import { ItemActions, ItemCard, ListItem } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import type { CollectionView } from '../../components/collection/use-collection-view'
import { ArtifactFileIcon } from '../../components/artifact/ArtifactFileIcon'
import { artifactFileName, isDocArtifact } from '../../lib/artifacts/artifact-files'
import { isHtmlArtifact, isLiveApp, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import {
  canLaunchLiveApp,
  canShareLiveApp,
  liveAppOpenAddress,
  liveAppStatusInfo,
} from '../../lib/artifacts/live-apps'
import { useLiveAppsEnabled } from '../../lib/feature-flags'
import { projectDisplayName } from '../../lib/project-names'
import type { ProjectRecord } from '../../lib/projects'
import { relativeTimeAgo } from '../../lib/relative-time'
import { myLiveApps } from '../../state/data/live-apps'
import { openProject } from '../../state/navigation'
import { usePhase } from './artifact-actions'
import type { ListedArtifact } from './artifact-list'
import { artifactMenu } from './artifact-menu'
import { ShareStatus } from './ShareStatus'
import './artifacts.css'

interface ArtifactItemProps {
  readonly listed: ListedArtifact
  readonly view: CollectionView
  readonly project: ProjectRecord | undefined
}

/** Something that the agent made, as a card or as a row. */
export const ArtifactItem = memo(function ArtifactItem(props: ArtifactItemProps) {
  const { listed, view, project } = props
  const t = useTexts('artifacts')
  const { artifact, title } = listed
  const phase = usePhase(artifact)
  const app = useLiveApp(artifact)
  const Item = view === 'grid' ? ItemCard : ListItem
  const status = app.isUnpublished ? (
    <AppState text={app.state} isUp={app.address !== ''} />
  ) : (
    <ShareStatus listed={listed} phase={phase} />
  )
  const description = view === 'grid' ? app.received : [app.received].filter(Boolean).join(' · ')
  return (
    <Item
      className="artifact"
      leading={<ArtifactFileIcon artifact={artifact} />}
      title={title}
      busy={phase === 'deleting'}
      onActivate={() => openBest(artifact)}
      onClick={(event: MouseEvent<HTMLElement>) => {
        if (isOnItsFace(event)) openBest(artifact)
      }}
      badges={view === 'list' && <FileName artifact={artifact} title={title} />}
      description={
        description || (view === 'grid' && <FileName artifact={artifact} title={title} />)
      }
      meta={
        <>
          {status}
          <ProjectLine artifact={artifact} project={project} />
        </>
      }
      actions={
        <>
          {(app.address !== '' || (!app.isUnpublished && canOpenOutside(artifact))) && (
            <ItemButton
              of="externalLink"
              label={t('documentPreview.open')}
              aria-description={title}
              onClick={() => (app.address ? openAddress(app.address) : openOutside(artifact))}
            />
          )}
          <MoreActionsMenu
            label={t('artifactsView.menu')}
            about={title}
            items={() => artifactMenu(artifact, view, app)}
          />
        </>
      }
    />
  )
})

/**
 * What has a tooltip lies above the surface that opens the item. Presses in its menu come here, too:
 * they lie elsewhere on the page.
 */
const isOnItsFace = ({ target, currentTarget }: MouseEvent<HTMLElement>): boolean =>
  target instanceof Element && currentTarget.contains(target) && !target.closest('button')

function useLiveApp(artifact: ArtifactRecord) {
  const known = { liveApps: useLiveAppsEnabled(), states: useStore(myLiveApps) }
  const about = liveAppStatusInfo(artifact, known)
  return {
    isUnpublished: about !== null && !artifact.publishedUrl,
    state: about?.state ?? null,
    received: about?.received ?? null,
    address: liveAppOpenAddress(artifact, known),
    canLaunch: canLaunchLiveApp(artifact, known),
    canLetDuplicate: canShareLiveApp(artifact, known.liveApps),
  }
}

interface AppStateProps {
  readonly text: string | null
  readonly isUp: boolean
}

const AppState = ({ text, isUp }: AppStateProps) => (
  <div className="artifact-line">
    {isUp && <span className="artifact-mark is-up" />}
    <span className="cut" title={text ?? undefined}>
      {text}
    </span>
  </div>
)

/** Its ending tells the kind, and is never cut. Pages and docs are known by their titles alone. */
function FileName({
  artifact,
  title,
}: {
  readonly artifact: ArtifactRecord
  readonly title: string
}) {
  const file = artifactFileName(artifact)
  const isKnownByTitle = isHtmlArtifact(artifact) || isLiveApp(artifact) || isDocArtifact(artifact)
  if (isKnownByTitle || file === title) return null
  const [, name = file, ending = ''] = /^(.+)(\.[a-z\d]{1,8})$/i.exec(file) ?? []
  return (
    <span className="artifact-file" title={file}>
      <span className="cut">{name}</span>
      {ending.toLowerCase()}
    </span>
  )
}

function ProjectLine({
  artifact,
  project,
}: Pick<ArtifactItemProps, 'project'> & { readonly artifact: ArtifactRecord }) {
  usePassingTime()
  const t = useTexts('artifacts')
  const { mtime, updated = '', projectName = '' } = artifact
  const name = projectDisplayName(project ?? { name: projectName })
  return (
    <div className="artifact-line artifact-foot">
      <span className="artifact-mark">{name && <Icon of="folder" size={12} />}</span>
      {project ? (
        <ItemActions>
          <button
            type="button"
            className="artifact-project cut"
            title={t('artifactsView.openProject', { project: name })}
            onClick={() => openProject(project)}
          >
            {name}
          </button>
        </ItemActions>
      ) : (
        <span className="cut">{name}</span>
      )}
      <span className="artifact-time">{relativeTimeAgo(mtime ?? updated) || updated || '—'}</span>
    </div>
  )
}

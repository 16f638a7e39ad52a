/*
 * Lays out the head of the viewer: name, owner and revision on one side, then the address, then
 * the actions. Each part gets the artifact and decides for itself whether it has anything to show,
 * so no conditions are needed here. What changes while the viewer is open reaches the parts
 * through the session and its stores, not through props.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { IconButton } from '../../../../ui'
import { artifactUuid } from '../../../lib/artifacts/artifact-keys'
import { artifactTitle } from '../../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { isViewerMaximized, toggleViewerSize } from '../../../state/artifacts/viewer-layout'
import { ArtifactOwner } from '../../../components/common/ArtifactOwner'
import { ReportContentButton } from '../../../components/common/ReportContentButton'
import { PageProblems } from '../../../components/artifact/PageProblems'
import { useSession } from '../session'
import { AddressPill } from './AddressPill'
import { ExportMenu } from './ExportMenu'
import { MoreMenu } from './MoreMenu'
import { OpenButton } from './OpenButton'
import { RevisionBar } from './RevisionBar'
import { ShareButton } from './ShareButton'
import './head.css'

/**
 * Closing is left to the owner of the viewer: the head only passes onClose on to the close button.
 */
export interface ViewerHeadProps {
  readonly artifact: ArtifactRecord
  readonly onClose: () => void
}

/** What it is, where it can be reached, and what can be done with it as a whole. */
export function ViewerHead({ artifact, onClose }: ViewerHeadProps) {
  // Subscribed to here and handed down, so new problems draw the whole head again.
  const problems = useStore(useSession().loading.problems)
  // Also given as the tooltip, since a long title may be cut.
  const title = artifactTitle(artifact)
  return (
    <header className="viewer-head">
      <div className="viewer-name">
        <div className="viewer-title">
          <h2 id="artifact-viewer-title" className="cut" title={title}>
            {title}
          </h2>
          <ArtifactOwner artifact={artifact} />
        </div>
        <RevisionBar />
      </div>
      <AddressPill artifact={artifact} />
      <div className="artifact-viewer-action-zone">
        <PageProblems problems={problems} />
        <ShareButton artifact={artifact} />
        <OpenButton artifact={artifact} />
        <ExportMenu artifact={artifact} />
        <MoreMenu artifact={artifact} />
        <ReportContentButton
          what={{
            kind: 'artifact',
            projectId: artifact.projectId || 'local',
            artifactId: artifactUuid(artifact),
          }}
        />
        <WindowControls onClose={onClose} />
      </div>
    </header>
  )
}

/**
 * The two buttons for the window itself. Size is kept in a store outside the session, so the
 * button follows it wherever it is changed. Icon and label name what a click would do: a maximized
 * viewer offers to restore. The aria-keyshortcuts attribute only announces the keys and does not
 * bind them.
 */
function WindowControls({ onClose }: Pick<ViewerHeadProps, 'onClose'>) {
  const t = useTexts('artifacts')
  const maximized = useStore(isViewerMaximized)
  return (
    <span className="artifact-viewer-window-controls">
      <IconButton
        of={maximized ? 'minimize' : 'maximize'}
        size="sm"
        label={t(maximized ? 'layout.restore' : 'layout.maximize')}
        aria-keyshortcuts={host.isMac() ? 'Meta+Shift+Enter' : 'Control+Shift+Enter'}
        onClick={toggleViewerSize}
      />
      <IconButton
        of="close"
        size="sm"
        label={t('header.close')}
        data-modal-close=""
        onClick={onClose}
      />
    </span>
  )
}

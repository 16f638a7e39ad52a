/*
 * Makes one session for the artifact that was opened and hands it down through context, so that
 * head, stage, panels and rail work on the same state. The layer store holds which layer is shown,
 * and `Surface` turns that one value into the panel to render, so editing, comments and statistics
 * exclude each other. Closing from the modal or from the head takes the same path through
 * `leaveArtifact`.
 */
import { useEffect, useState } from 'react'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { useStore } from '../../../lib/store'
import { useWayBack } from '../../../ui'
import { ViewerModal, type ViewerProps } from '../../components/artifact/ViewerModal'
import { useKnownArtifact } from '../../state/data/artifacts'
import { VersionComparison } from './compare/Comparison'
import { LiveEditPanel } from './edit/LiveEdit'
import { ViewerHead } from './head/ViewerHead'
import { useCanEditLive, useHasStats } from './layers'
import { leaveArtifact } from './leave'
import { ModeRail } from './ModeRail'
import { Notices } from './Notices'
import { QuickEdit } from './quick/QuickEdit'
import { createViewerSession, SessionContext, useSession } from './session'
import { CommentsLayer } from './review/CommentsLayer'
import { StatsLayer } from './review/StatsLayer'
import { Stage } from './stage/Stage'
import './viewer.css'

/** Shows what the agent made, above whatever screen it was opened from. */
export function ArtifactViewer({ opened, isOpen }: ViewerProps) {
  // The initializer runs once for each mount. Another `opened` on a mounted viewer changes
  // nothing; it needs a new mount, for instance through a `key`.
  const [session] = useState(() => createViewerSession(opened))
  useEffect(() => session.begin(), [session])
  // Runs apart from `begin`, which lasts as long as the viewer is mounted: what `follow` returns
  // is React's cleanup, so it already runs when `isOpen` turns false.
  useEffect(() => (isOpen ? session.review.follow() : undefined), [session, isOpen])
  const leave = () => void leaveArtifact(session)
  return (
    <ViewerModal isOpen={isOpen} onClose={leave} labelledBy="artifact-viewer-title">
      <SessionContext value={session}>
        <Surface onClose={leave} />
      </SessionContext>
    </ViewerModal>
  )
}

function Surface({ onClose }: { readonly onClose: () => void }) {
  const { opened, workspace, layers } = useSession()
  const artifact = useKnownArtifact(opened.artifact)
  const { comparison } = useStore(workspace.state)
  const shown = useStore(layers.shown)
  const isEditing = useCanEditLive() && shown === 'source'
  const hasStats = useHasStats()
  // There it takes the page's room.
  const { isNarrow } = useViewportBreakpoints()
  // Has to match the conditions of the panels below. With `shown` at 'stats' but no statistics, no
  // panel is there, so the way back must not be spent on closing one.
  const isCovered = isEditing || shown === 'comments' || (hasStats && shown === 'stats')
  useWayBack(isNarrow && isCovered, () => shown && layers.toggle(shown))
  // `takeFocus` is declared outside the component, so the ref stays the same function. An inline
  // one would be called at every render and pull the focus away from whatever people are using.
  return (
    <div className="artifact-viewer" ref={takeFocus} tabIndex={-1}>
      <ViewerHead artifact={artifact} onClose={onClose} />
      <Notices />
      <Stage artifact={artifact} isEditing={isEditing} />
      {isEditing && <LiveEditPanel />}
      {shown === 'comments' && <CommentsLayer />}
      {hasStats && shown === 'stats' && <StatsLayer />}
      <ModeRail artifact={artifact} />
      <QuickEdit />
      {comparison && <VersionComparison key={comparison.before.id} comparison={comparison} />}
    </div>
  )
}

/** Nothing in it is what people come for first, and a focused button would show its tooltip. */
const takeFocus = (viewer: HTMLElement | null): void => viewer?.focus({ preventScroll: true })

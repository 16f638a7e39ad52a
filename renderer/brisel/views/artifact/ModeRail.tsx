/*
 * Draws the rail of buttons beside an open artifact: its source, its comments, its statistics and
 * the way back to a chat. The buttons share one store, the session's `layers.shown`; a press calls
 * `layers.toggle` with a layer's name, and the new value comes back as the pressed state. Which
 * buttons appear follows from the workspace's state and the session's capabilities, read anew on
 * each render.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { ModeRailBar, RailButton } from '../../components/common/ModeRail'
import { OpenChatButton } from '../../components/common/OpenChatButton'
import { isPageOrTextArtifact, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOpenThread } from '../../lib/comments/thread'
import { useCanEditLive, useHasStats } from './layers'
import { useCloseToTask } from './leave'
import { useCapabilities, useSession } from './session'
import '../../components/common/mode-rail.css'

/** What can stand beside the artifact, and the way back to where it was made. */
export function ModeRail({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const { layers, opened, workspace } = useSession()
  // One value names the layer on show, so at most one button of the rail is pressed at a time.
  const shown = useStore(layers.shown)
  const canEditLive = useCanEditLive()
  const { canEdit } = useCapabilities()
  const { status } = useStore(workspace.state)
  // The other buttons need not move when it is known, and a press counts until then.
  const isComing = status === 'loading' && canEdit !== false && isPageOrTextArtifact(artifact)
  const closeToTask = useCloseToTask()
  return (
    <ModeRailBar>
      {(canEditLive || isComing) && (
        <RailButton
          of="edit"
          label={t('layers.source')}
          hint={t('rail.sourceHint')}
          isPressed={shown === 'source'}
          onSelect={() => layers.toggle('source')}
        />
      )}
      <ReviewButtons />
      <div className="artifact-mode-rail-actions">
        <OpenChatButton artifact={artifact} shownTaskId={opened.taskId} onOpen={closeToTask} />
      </div>
    </ModeRailBar>
  )
}

/** What others say of it, and who looked at it once it was shared. */
function ReviewButtons() {
  const t = useTexts('artifacts')
  const { layers, review, workspace } = useSession()
  // The button also stays while the comments are shown without `hasComments`, or nothing would be
  // left here to close them with.
  const { hasComments } = useStore(workspace.state).access
  const shown = useStore(layers.shown)
  const { threads } = useStore(review.comments.state)
  // Only open threads count. With 5 threads of which 2 are open the label says 2; with none open
  // it falls back to the plain name of the layer.
  const count = threads.filter(isOpenThread).length
  return (
    <>
      {(hasComments || shown === 'comments') && (
        <RailButton
          of="comment"
          label={count > 0 ? t('rail.commentsOpen', { count }) : t('layers.comments')}
          hint={t('rail.commentsHint')}
          count={count}
          isPressed={shown === 'comments'}
          onSelect={() => layers.toggle('comments')}
        />
      )}
      {useHasStats() && (
        <RailButton
          of="chartColumn"
          label={t('layers.stats')}
          hint={t('rail.statsHint')}
          isPressed={shown === 'stats'}
          onSelect={() => layers.toggle('stats')}
        />
      )}
    </>
  )
}

/*
 * Shows the rail beside a document and, while the marks are open, the comments panel. Both draw on
 * the same review object: the rail counts its open threads and toggles the panel, and the panel
 * sends posts, replies and questions to it. Anchors in the marks tie a thread to a tab and its
 * blocks, which is how a press on a comment finds its place in the document.
 */
import { useEffect, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { ArtifactModeSwitch } from '../../components/common/ArtifactModeSwitch'
import { ModeRailBar, RailButton, SIDE_PANEL_ID } from '../../components/common/ModeRail'
import { CommentsPanel } from '../../components/comments/CommentsPanel'
import { isOpenThread } from '../../lib/comments/thread'
import { showBlock } from '../near/show-block'
import type { DocReview } from './doc-review'
import type { DocMarks } from './use-doc-marks'
import '../../components/common/mode-rail.css'

interface ReviewSideProps {
  readonly review: DocReview
  readonly marks: DocMarks
  readonly tabId: string
  readonly canAsk: boolean
  /**
   * Decides on the rail's button alone. Whether the panel is there follows from marks.isOpen.
   */
  readonly canComment: boolean
  readonly onShowTab: (id: string) => void
  /** None while the document cannot be changed. */
  readonly onAddTab?: () => void
  /** Further ways, at the end of the rail. */
  readonly actions?: ReactNode
}

/** What stands beside a document that fills the window: its comments, and its tools. */
export function ReviewSide(props: ReviewSideProps) {
  const { review, marks, onAddTab } = props
  const t = useTexts('artifacts')
  const docs = useTexts('docs')
  const { threads } = useStore(review.comments.state)
  // Threads that are not open don't count, so the label can fall back to the plain one while the
  // panel still has threads to list.
  const count = threads.filter(isOpenThread).length
  return (
    <>
      {marks.isOpen && <Comments {...props} />}
      <ModeRailBar>
        {onAddTab && (
          <RailButton
            of="plus"
            label={docs('tabs.add')}
            hint={docs('tabs.addHint')}
            onSelect={onAddTab}
          />
        )}
        {props.canComment && (
          <RailButton
            of="comment"
            label={count > 0 ? t('rail.commentsOpen', { count }) : t('layers.comments')}
            hint={t('rail.commentsHint')}
            count={count}
            isPressed={marks.isOpen}
            onSelect={review.toggle}
          />
        )}
        <div className="artifact-mode-rail-actions">{props.actions}</div>
      </ModeRailBar>
    </>
  )
}

function Comments({ review, marks, tabId, canAsk, onShowTab }: ReviewSideProps) {
  const t = useTexts('artifacts')
  const { comments, starting } = review
  const { unreadCount } = useStore(comments.state)
  // Holds one id, so at most one thread shows as starting.
  const startingId = useStore(starting)
  useEffect(() => {
    // This component is mounted only while the panel is open, so comments that arrive while it is
    // closed stay unread until then. With the panel open, new ones are marked as they come.
    if (unreadCount > 0) comments.markRead()
  }, [comments, unreadCount])
  const focus = (id: string) => {
    const place = marks.anchors.get(id)
    // A thread without an anchor has no place to go to, and a press on it changes nothing.
    if (!place) return
    onShowTab(place.tabId)
    review.focused.set(id)
    // Waits for the next frame, because the block may be in a tab that was only just chosen and
    // has yet to be rendered. Of several blocks the first is shown.
    requestAnimationFrame(() => showBlock(place.blockIds[0] ?? ''))
  }
  return (
    <aside id={SIDE_PANEL_ID} className="artifact-side-panel" aria-label={t('layers.comments')}>
      <CommentsPanel
        comments={comments}
        pictures={review.pictures}
        anchorStates={marks.states}
        agentStateOf={({ id }) => (id === startingId ? 'starting' : 'idle')}
        onAskAgent={
          canAsk
            ? (thread) => void review.askAgent(thread, marks.anchors.get(thread.id), tabId)
            : null
        }
        onPoint={(type, id) => {
          // A press leads to the place, while hovering only marks it. Each type other than these
          // two clears the mark, for which the empty string stands.
          if (type === 'focus') focus(id)
          else review.pointed.set(type === 'hl-on' ? id : '')
        }}
        onPost={(text, images) => review.post(null, text, images)}
        onReply={review.reply}
        onClose={review.toggle}
      />
    </aside>
  )
}

/** What a press on the document does while its comments are open. */
export function CommentModeToggle({ review }: { readonly review: DocReview }) {
  // The switch keeps no state of its own: it reads isPlacing and writes it back, so a change made
  // elsewhere shows here too. Each mode but "comment" turns placing off.
  const t = useTexts('artifacts')
  const docs = useTexts('docs')
  return (
    <ArtifactModeSwitch
      ariaLabel={t('comments.toolbar.ariaLabel')}
      value={useStore(review.isPlacing) ? 'comment' : 'edit'}
      onChange={(mode) => review.isPlacing.set(mode === 'comment')}
      options={[
        {
          value: 'edit',
          icon: 'textCursor',
          label: docs('comments.edit'),
          hint: docs('comments.editHint'),
        },
        {
          value: 'comment',
          icon: 'chats',
          label: t('comments.toolbar.commentLabel'),
          hint: docs('comments.commentHint'),
        },
      ]}
    />
  )
}

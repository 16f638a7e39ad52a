import { useEffect } from 'react'
import { formatSentences, fullStop, useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { ArtifactModeSwitch } from '../../../components/common/ArtifactModeSwitch'
import { CommentsPanel } from '../../../components/comments/CommentsPanel'
import { SIDE_PANEL_ID } from '../../../components/common/ModeRail'
import { useCapabilities, useSession } from '../session'
import { agentStateOf } from './review'
import '../../../components/common/mode-rail.css'

/** The comments beside the artifact. While they are open, they also stand in it. */
export function CommentsLayer() {
  const t = useTexts('artifacts')
  const { review, layers, quickEdits } = useSession()
  const { canAddressWithAgent } = useCapabilities()
  const { comments, page, starting } = review
  const { unreadCount } = useStore(comments.state)
  const edits = useStore(quickEdits.state)
  const startingId = useStore(starting)
  useEffect(() => {
    page.show(true)
    return () => page.show(false)
  }, [page])
  useEffect(() => {
    if (unreadCount > 0) comments.markRead()
  }, [comments, unreadCount])
  return (
    <aside id={SIDE_PANEL_ID} className="artifact-side-panel" aria-label={t('layers.comments')}>
      <CommentsPanel
        comments={comments}
        pictures={review.pictures}
        anchorStates={useStore(page.anchorStates)}
        agentStateOf={(thread) => agentStateOf(thread, edits, startingId)}
        onAskAgent={canAddressWithAgent === false ? null : (thread) => void review.askAgent(thread)}
        onPoint={page.point}
        onPost={(text, images) => review.post(null, text, images)}
        onReply={review.reply}
        onClose={() => layers.toggle('comments')}
      />
    </aside>
  )
}

/** What a press in the page does while its comments are open. */
export function CommentsToolbar() {
  const t = useTexts('artifacts')
  const { page } = useSession().review
  return (
    <ArtifactModeSwitch
      ariaLabel={t('comments.toolbar.ariaLabel')}
      value={useStore(page.isPlacing) ? 'comment' : 'navigate'}
      onChange={(mode) => page.setPlacing(mode === 'comment')}
      options={[
        {
          value: 'navigate',
          icon: 'pointer',
          label: t('comments.toolbar.navigate'),
          hint: t('comments.toolbar.navigateHint'),
        },
        {
          value: 'comment',
          icon: 'comment',
          label: t('comments.toolbar.commentLabel'),
          hint: formatSentences([
            t('comments.toolbar.comment') + fullStop(),
            t('comments.toolbar.byKeys'),
          ]),
        },
      ]}
    />
  )
}

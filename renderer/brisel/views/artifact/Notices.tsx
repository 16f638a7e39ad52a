/*
 * Stacks the messages that concern an open artifact above it: failures, the reason for limited
 * access, pending changes by the agent, an expired link, new feedback and changes made elsewhere.
 * Each line reads its own part of the session's stores and disappears when that part is cleared,
 * so several can stand at once. The buttons only call back into the session; what they change
 * there arrives through the same stores.
 */
import type { ReactNode } from 'react'
import { cut } from '../../../lib/cut'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon, IconButton } from '../../../ui'
import { splitCommentImages } from '../../lib/comments/images'
import { useCapabilities, useSession } from './session'
import './viewer.css'

/** What the person should know about the artifact, a line each. */
export function Notices() {
  const t = useTexts('artifacts')
  // The hooks further down sit directly in the markup. Each is the left side of its own `&&`, so
  // it runs on every render; put behind another condition, it would break the order of hooks.
  const { failure, workspace, publishReview, loading } = useSession()
  // An empty text means that nothing failed, which is why dismissing sets it to ''. The
  // workspace's `error` is kept apart and has no button to dismiss it.
  const failed = useStore(failure)
  const { error, status, isBehind, source, access } = useStore(workspace.state)
  // A conflict takes precedence over `isBehind`: if both hold, one line appears, with the
  // conflict's words and the role of an alert. Either way a press loads the workspace again.
  const isRefused = status === 'conflict'
  return (
    <div className="viewer-notes">
      {failed && <Failure text={failed} onDismiss={() => failure.set('')} />}
      {error && (
        <Alert>
          <span>{error}</span>
        </Alert>
      )}
      {source && access.reason && (
        <p className="viewer-note">
          <Icon of="comment" size={14} />
          <span>{access.reason}</span>
        </p>
      )}
      <SuggestionNotice />
      <BlockedNotice />
      {useStore(loading.isExpired) && (
        <button type="button" className="viewer-note" onClick={() => loading.load()}>
          <Icon of="refresh" size={14} />
          <output>{t('viewer.linkExpired')}</output>
        </button>
      )}
      {useStore(publishReview.isPublished) && (
        <div className="viewer-note">
          <Icon of="check" size={14} />
          <output>{t('viewer.changePublished')}</output>
        </div>
      )}
      <NewFeedback />
      {(isBehind || isRefused) && (
        <div role={isRefused ? 'alert' : undefined}>
          <button type="button" className="viewer-note" onClick={() => void workspace.load()}>
            <Icon of="refresh" size={14} />
            <span>{t(isRefused ? 'viewer.conflict' : 'viewer.changedElsewhere')}</span>
          </button>
        </div>
      )}
    </div>
  )
}

/**
 * Shows a failure that can be put away. The caller decides what dismissing means: `Notices`
 * empties the session's failure, `SuggestionNotice` puts the suggestion away.
 */
function Failure({ text, onDismiss }: { readonly text: string; readonly onDismiss: () => void }) {
  const t = useTexts('artifacts')
  return (
    <Alert>
      <span>{text}</span>
      <IconButton of="close" size="sm" label={t('publish.dismiss')} onClick={onDismiss} />
    </Alert>
  )
}

/** For whoever made it. Those who opened the comments see them arrive. */
function NewFeedback() {
  const t = useTexts('artifacts')
  const { review, layers } = useSession()
  const { role } = useCapabilities()
  const hasNews = useStore(review.hasNews)
  // With the comments on show the line gives way, so its button toggles them only from a state in
  // which they are not shown.
  const isOpen = useStore(layers.shown) === 'comments'
  if (!hasNews || isOpen || role !== 'owner') return null
  return (
    <button type="button" className="viewer-note" onClick={() => layers.toggle('comments')}>
      <Icon of="comment" size={14} />
      <output>{t('viewer.newFeedback')}</output>
    </button>
  )
}

/** The agent changed something for a comment, and waits to hear whether that is to stay. */
function SuggestionNotice() {
  const t = useTexts('artifacts')
  const { suggestions, workspace } = useSession()
  const { repair, isPutAway, isBusy, error } = useStore(suggestions.state)
  const { comparison } = useStore(workspace.state)
  // Any open comparison hides this line. For a change by the agent, the comparison has its own
  // footer with the decision and the error.
  if (comparison) return null
  // Without a change that is ready there is nothing to view or discard, but an error still has to
  // be told. This comes before the check of `isPutAway`, so an error shows here even then.
  if (repair?.status !== 'ready') {
    return error && <Failure text={error} onDismiss={suggestions.putAway} />
  }
  if (isPutAway) return null
  return (
    <div className="viewer-note">
      <Icon of="sparkles" size={14} />
      <output>
        {t(repair.superseded ? 'viewer.suggestionSuperseded' : 'viewer.suggestionWaiting')}
        {error && ` ${error}`}
      </output>
      <Button size="sm" busy={isBusy} onClick={() => void suggestions.view()}>
        {t('viewer.viewChange')}
      </Button>
      <Button size="sm" variant="subtle" onClick={() => void suggestions.discard()}>
        {t('revisionBar.discard')}
      </Button>
      <IconButton of="close" size="sm" label={t('publish.dismiss')} onClick={suggestions.putAway} />
    </div>
  )
}

/** The agent can't begin with one comment while its change for another is undecided. */
function BlockedNotice() {
  const t = useTexts('artifacts')
  const { suggestions, review } = useSession()
  const { blocker, isBusy } = useStore(suggestions.state)
  const { threads } = useStore(review.comments.state)
  if (!blocker) return null
  // The thread may not be among those loaded. The text is then empty, and the notice speaks of the
  // file instead of quoting a comment.
  const said = threads.find(({ id }) => id === blocker.threadId)?.text ?? ''
  // Images are split off first, so that only the written words are quoted.
  const words = splitCommentImages(said).body
  const comment = cut(words, EXCERPT, EXCERPT)
  return (
    <div className="viewer-note" role="alert">
      <Icon of="sparkles" size={14} />
      <span>{comment ? t('viewer.blockedFor', { comment }) : t('viewer.blockedFile')}</span>
      <Button size="sm" busy={isBusy} onClick={() => void suggestions.discardBlocker()}>
        {t('viewer.discardPending')}
      </Button>
      <IconButton
        of="close"
        size="sm"
        label={t('publish.dismiss')}
        onClick={() => suggestions.noteBlocker(null)}
      />
    </div>
  )
}

/**
 * Bounds the quoted comment, so the notice stays short. Like `Alert` below, it can stand after the
 * components that use it, because they read it only when they render.
 */
const EXCERPT = 60

/**
 * The frame that failures and workspace errors have in common. Its role makes screen readers
 * announce the text as soon as it appears.
 */
const Alert = ({ children }: { readonly children: ReactNode }) => (
  <div className="viewer-note is-alert" role="alert">
    <Icon of="alert" size={14} />
    {children}
  </div>
)

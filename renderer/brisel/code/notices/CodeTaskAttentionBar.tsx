/*
 * Draws the strip that tells a person which coding tasks wait for them. The sessions come in as
 * props, and taskAttentionOf decides for each whether it waits. Two things come of that: the news
 * handed to SaidNews, and a button that counts the waiting tasks apart from the selected one and
 * opens the first. The bell beside them shows a switch that the parent holds, and no state is kept
 * here.
 */
import { formatLabel, useTexts } from '../../../lib/i18n'
import { Button, IconButton } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import { type News, SaidNews } from '../../components/common/SaidNews'
import { taskAttentionOf } from './task-attention'
import './attention.css'

interface CodeTaskAttentionBarProps {
  readonly sessions: readonly CodingSession[]
  /** The task in view speaks for itself. */
  readonly selectedId: string | null
  readonly hasNotifications: boolean
  readonly onToggleNotifications: () => void
  readonly onSelect: (id: string) => void
}

/** The tasks whose agents can't go on without the person. */
const questionsOf = (
  sessions: readonly CodingSession[],
  selectedId: string | null,
): readonly News[] =>
  sessions.flatMap((session) => {
    const { id, title, pending_question: question, pending_approval: approval } = session
    // Failures and finished plans draw attention too, but they are no news here without a pending
    // question or approval. An archived task drops out even with one, since taskAttentionOf
    // returns null for it.
    const attention = question || approval ? taskAttentionOf(session) : null
    if (!attention) return []
    const { key, message } = attention
    // The key joins the task and its reason, so a second approval in task a turns "a approval:1"
    // into "a approval:2".
    return [
      { key: `${id} ${key}`, words: formatLabel(title, message), isInView: id === selectedId },
    ]
  })

/** How many other tasks wait for the person, and the way to the first of them. */
export function CodeTaskAttentionBar(props: CodeTaskAttentionBarProps) {
  const { sessions, selectedId, hasNotifications } = props
  const t = useTexts('code')
  // Wider than the news above: failed or interrupted tasks and ready plans count as well.
  const waiting = sessions.filter(
    (session) => session.id !== selectedId && taskAttentionOf(session) !== null,
  )
  // First in the order of the sessions prop. It is undefined when nobody else waits, and then the
  // button is left out.
  const [first] = waiting
  const count = waiting.length
  return (
    <fieldset className="task-attention" aria-label={t('taskAttention.bar.ariaLabel')}>
      <SaidNews news={questionsOf(sessions, selectedId)} />
      {first && (
        <Button
          variant="subtle"
          size="sm"
          className="task-attention-needs"
          aria-label={t('taskAttention.bar.needsYou', { count })}
          title={t('taskAttention.bar.needsYou', { count })}
          onClick={() => props.onSelect(first.id)}
        >
          <span className="tone-dot" />
          <span className="task-attention-words">{t('taskAttention.bar.needsYou', { count })}</span>
          <span className="task-attention-count">{count}</span>
        </Button>
      )}
      <IconButton
        of={hasNotifications ? 'bellRing' : 'bellOff'}
        size="sm"
        iconSize={16}
        label={t(hasNotifications ? 'taskAttention.bar.on' : 'taskAttention.bar.off')}
        aria-pressed={hasNotifications}
        onClick={props.onToggleNotifications}
      />
    </fieldset>
  )
}

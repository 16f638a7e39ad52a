import { useTexts } from '../../../lib/i18n'
import { IconButton, RunningDot, Spinner } from '../../../ui'
import { holdsDocumentRequest, queuedReasonKey } from '../../lib/turn/addon-queue'
import type { QueuedMessage } from '../../lib/turn/types'
import type { ChatHandlers } from '../../state/chat-props'

export interface QueueBoxProps {
  readonly messages: readonly QueuedMessage[]
  readonly agentLabel: string
  readonly handlers: ChatHandlers
  /** The turn that runs can take more messages. */
  readonly canJoin: boolean
}

/** The messages that wait for the running turn to end. */
export function QueueBox({ messages, agentLabel, handlers, canJoin }: QueueBoxProps) {
  const t = useTexts('chat')
  if (messages.length === 0) return null
  const count = messages.filter(({ paused }) => !paused).length
  return (
    <section className="queue-box">
      {count > 0 && (
        <p className="queue-status">
          <RunningDot />
          {t('chatView.queue.status', { count, agent: agentLabel })}
        </p>
      )}
      <ul>
        {messages.map((message) => (
          <QueuedChip key={message.id} {...{ message, handlers, canJoin }} />
        ))}
      </ul>
    </section>
  )
}

interface ChipProps extends Pick<QueueBoxProps, 'handlers' | 'canJoin'> {
  readonly message: QueuedMessage
}

function QueuedChip({ message, handlers, canJoin }: ChipProps) {
  const t = useTexts('chat')
  const { id, text, paused = false, unconfirmed, addonPending, attachments } = message
  const { onRemoveFromQueue, onAddQueuedToTask, onResendQueued } = handlers
  const mayJoin =
    canJoin &&
    !paused &&
    !addonPending &&
    attachments.length === 0 &&
    !holdsDocumentRequest(message)
  const reason = queuedReasonKey(message.queuedReason)
  // Its text tells of the arrow.
  const isReasonTrue = reason !== 'unsure' || mayJoin
  const hint = unconfirmed
    ? t('chatView.addon.unconfirmed')
    : reason && isReasonTrue && t(`chatView.addon.queued.${reason}`)
  return (
    <li
      className="queued-chip"
      data-testid="queued-chip"
      data-paused={paused}
      aria-busy={addonPending}
    >
      <div className="grow">
        <p className="cut" title={text}>
          {text}
        </p>
        {hint && (
          <p
            className="queued-hint"
            data-testid={unconfirmed ? 'queued-unconfirmed' : 'queued-reason'}
            data-reason={reason}
          >
            {hint}
          </p>
        )}
      </div>
      {unconfirmed && onResendQueued && (
        <button type="button" className="link" onClick={() => onResendQueued(id)}>
          {t('chatView.addon.sendAgain')}
        </button>
      )}
      {addonPending && (
        <output aria-label={t('chatView.addon.addingToTask')}>
          <Spinner />
        </output>
      )}
      {mayJoin && onAddQueuedToTask && (
        <IconButton
          of="arrowUp"
          size="xs"
          label={t('chatView.addon.addToTask')}
          onClick={() => onAddQueuedToTask(id)}
        />
      )}
      {onRemoveFromQueue && (
        <IconButton
          of="close"
          size="xs"
          label={t('chatView.queue.remove')}
          onClick={() => onRemoveFromQueue(id)}
        />
      )}
    </li>
  )
}

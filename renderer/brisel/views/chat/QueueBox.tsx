/*
 * Lists the messages queued for a task, with a status line above and one chip for each message.
 * The chip derives from the message's state and queued reason which hint it shows, whether it is
 * busy, and which buttons it offers. Nothing is kept here: the buttons call functions of the
 * shared state with the message's id, and the list changes when new `messages` come in as props.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { IconButton, RunningDot, Spinner } from '../../../ui'
import { queuedReasonKey } from '../../lib/turn/addons/words'
import type { QueuedMessage } from '../../lib/turn/types'
import { canJoinTurn, handleAddQueuedToTask, handleResendQueued } from '../../state/settle/addons'
import { removeFromQueue } from '../../state/store/queue'
import { agentLabel } from '../../state/store/server'
import './chat.css'

export interface QueueBoxProps {
  readonly taskId: string
  readonly messages: readonly QueuedMessage[]
  /** The turn that runs can take more messages. */
  readonly canJoin: boolean
}

/** The messages that wait for the running turn to end. */
export function QueueBox({ taskId, messages, canJoin }: QueueBoxProps) {
  const t = useTexts('chat')
  const agent = useStore(agentLabel)
  // This must stay below the hooks: they have to run in the same order at each drawing, whether
  // the queue is empty or not.
  if (messages.length === 0) return null
  // Unconfirmed messages stay in the list but are not counted as waiting. Three messages, one of
  // them unconfirmed, give a count of 2; if all three are unconfirmed, the status line goes and
  // the chips remain.
  const count = messages.filter(({ state }) => state !== 'unconfirmed').length
  return (
    <section className="queue-box">
      {count > 0 && (
        <p className="queue-status">
          <RunningDot />
          {t('chatView.queue.status', { count, agent })}
        </p>
      )}
      <ul>
        {messages.map((message) => (
          <QueuedChip key={message.id} {...{ taskId, message, canJoin }} />
        ))}
      </ul>
    </section>
  )
}

interface ChipProps extends Pick<QueueBoxProps, 'taskId' | 'canJoin'> {
  readonly message: QueuedMessage
}

function QueuedChip({ taskId, message, canJoin }: ChipProps) {
  const t = useTexts('chat')
  const { id, text, state } = message
  const isUnconfirmed = state === 'unconfirmed'
  // Both states mean that the message is on its way into the running turn, so the chip shows a
  // spinner and is marked as busy.
  const isOnOffer = state === 'addonOffer' || state === 'addonPending'
  // Two conditions meet here: `canJoin` speaks for the running turn and is the same for all chips,
  // `canJoinTurn` speaks for this message. The arrow needs both.
  const mayJoin = canJoin && canJoinTurn(message)
  const reason = queuedReasonKey(message.queuedReason)
  // Its text tells of the arrow.
  const isReasonTrue = reason !== 'unsure' || mayJoin
  // The unconfirmed text goes before any queued reason. The reason 'unsure' is held back while
  // there is no arrow: with `canJoin` false the hint is false and no line is drawn. Other reasons
  // show with or without the arrow.
  const hint = isUnconfirmed
    ? t('chatView.addon.unconfirmed')
    : reason && isReasonTrue && t(`chatView.addon.queued.${reason}`)
  return (
    <li
      className="queued-chip"
      data-testid="queued-chip"
      data-paused={isUnconfirmed}
      aria-busy={isOnOffer}
    >
      <div className="grow">
        <p className="cut" title={text}>
          {text}
        </p>
        {hint && (
          <p
            className="queued-hint"
            data-testid={isUnconfirmed ? 'queued-unconfirmed' : 'queued-reason'}
            data-reason={reason}
          >
            {hint}
          </p>
        )}
      </div>
      {isUnconfirmed && (
        <button type="button" className="link" onClick={() => handleResendQueued(taskId, id)}>
          {t('chatView.addon.sendAgain')}
        </button>
      )}
      {isOnOffer && (
        <output aria-label={t('chatView.addon.addingToTask')}>
          <Spinner />
        </output>
      )}
      {mayJoin && (
        <IconButton
          of="arrowUp"
          size="xs"
          label={t('chatView.addon.addToTask')}
          onClick={() => void handleAddQueuedToTask(taskId, id)}
        />
      )}
      <IconButton
        of="close"
        size="xs"
        label={t('chatView.queue.remove')}
        onClick={() => removeFromQueue(id)}
      />
    </li>
  )
}

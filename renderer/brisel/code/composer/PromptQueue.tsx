/*
 * Lists the queued prompts of a task, each with a button to remove it and, where the agent can be
 * told at once, one to steer with it. It keeps no state: a press hands the prompt's id to the
 * caller, and the row goes when the caller passes a list without it.
 */
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, IconButton } from '../../../ui'
import type { QueuedInstruction } from '../../api/coding/records/session'
import { ShowMoreNotices } from '../notices/ShowMoreNotices'
import './prompt-queue.css'

interface PromptQueueProps {
  /**
   * Drawn in the order given. The spoken labels count from 1, so the first row is position 1,
   * while the callbacks get the id, which still fits if the list has moved on.
   */
  readonly instructions: readonly QueuedInstruction[]
  /** The agent works and asks nothing: it can be told at once. */
  readonly canSteer: boolean
  /**
   * Disables both buttons in every row, but hides none.
   */
  readonly busy: boolean
  readonly onSteer: (id: string) => void
  readonly onRemove: (id: string) => void
  readonly furtherCount: number
  readonly onShowNext: () => void
}

/** Messages that wait for the turn at work to end, in their order. */
export function PromptQueue(props: PromptQueueProps) {
  const { instructions, canSteer, busy } = props
  const t = useTexts('code')
  // Without this an empty list would still be drawn and announced.
  if (instructions.length === 0) return null
  return (
    <div className="prompt-queue">
      <ul aria-label={t('promptQueue.ariaLabel')}>
        {instructions.map(({ id, prompt, attachments }, index) => (
          <li key={id}>
            <Icon of="clock" size={14} />
            <span className="cut" title={prompt}>
              {prompt}
            </span>
            <small>{t('promptQueue.queued', { count: attachments.length })}</small>
            {canSteer && (
              <Button
                variant="subtle"
                size="sm"
                disabled={busy}
                aria-label={t('promptQueue.steerAriaLabel', { position: index + 1 })}
                onClick={() => props.onSteer(id)}
              >
                <Icon of="reply" size={14} />
                {t('promptQueue.steer')}
              </Button>
            )}
            <IconButton
              of="trash"
              size="sm"
              disabled={busy}
              label={t('promptQueue.removeAriaLabel', { position: index + 1 })}
              onClick={() => props.onRemove(id)}
            />
          </li>
        ))}
      </ul>
      <ShowMoreNotices count={props.furtherCount} onShowNext={props.onShowNext} />
    </div>
  )
}

/*
 * Draws a message that was added to a turn as a user turn, with a note below it that tells how far
 * it came. The row turns the step's state into a label, and checks the outgoing messages to see
 * whether this window wrote it. The way back to the queue is handed to the note only if the state
 * allows it, the turn runs, the message has an id and it is this window's own.
 */
import { memo } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Icon } from '../../../../ui'
import { addonStateView } from '../../../lib/turn/addons/words'
import type { AddonStep } from '../../../lib/turn/types'
import { handleMoveAddonToQueue } from '../../../state/settle/addons'
import { outgoing } from '../../../state/store/queue'
import { agentLabel } from '../../../state/store/server'
import { UserTurn } from './UserTurn'
import './turns.css'

export interface AddonMoveToQueueProps {
  readonly label: string
  /**
   * Left out when the message cannot go back. The note then shows its label without a button.
   */
  readonly onMoveToQueue?: () => void
}

/** How far a message came that was written while the agent worked. */
export function AddonMoveToQueue({ label, onMoveToQueue }: AddonMoveToQueueProps) {
  const t = useTexts('chat')
  return (
    <div className="addon-note" data-testid="addon-note">
      <output>
        <Icon of="reply" size={12} />
        {label}
      </output>
      {onMoveToQueue && (
        <button type="button" className="link" onClick={onMoveToQueue}>
          {t('chatView.addon.moveToQueue')}
        </button>
      )}
    </div>
  )
}

export interface AddonRowProps {
  readonly step: AddonStep
  readonly taskId: string
  /** The turn that it joined runs. */
  readonly isLive: boolean
}

/** A message that joined the running turn. */
export const AddonRow = memo(function AddonRow({ step, taskId, isLive }: AddonRowProps) {
  const t = useTexts('chat')
  const agent = useStore(agentLabel)
  // The two ids serve different ends: the local key finds the message among the outgoing ones, and
  // the addon id names it when it is moved to the queue.
  const { state, text, addon_id: id, local_key: key } = step.data
  // Only the window that wrote it may take it back.
  const isOwn = useStore(outgoing).some((message) => message.id === key)
  const { key: label, canMove } = addonStateView(state)
  // Only marks the row as being on its way. Whether the button shows hangs on canMove, not on
  // this.
  const isUnsettled = state === 'sending' || state === 'withdrawing'
  return (
    <div
      className="addon-row"
      data-testid="addon-row"
      data-addon-state={state}
      data-unsettled={isUnsettled}
    >
      <UserTurn
        content={text}
        actions={
          <AddonMoveToQueue
            label={t(`chatView.addon.${label}`, { agent })}
            onMoveToQueue={
              canMove && isLive && id && isOwn
                ? () => void handleMoveAddonToQueue(taskId, id)
                : undefined
            }
          />
        }
      />
    </div>
  )
})

import { memo } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Icon } from '../../../../ui'
import { addonStateView } from '../../../lib/turn/addons/words'
import type { AddonStep } from '../../../lib/turn/types'
import { handleMoveAddonToQueue } from '../../../state/settle/addons'
import { agentLabel } from '../../../state/store/server'
import { UserTurn } from './UserTurn'
import './turns.css'

export interface AddonMoveToQueueProps {
  readonly label: string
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
  const { state, text, addon_id: id, own } = step.data
  const { key, canMove } = addonStateView(state)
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
            label={t(`chatView.addon.${key}`, { agent })}
            onMoveToQueue={
              canMove && isLive && id && own
                ? () => void handleMoveAddonToQueue(taskId, id)
                : undefined
            }
          />
        }
      />
    </div>
  )
})

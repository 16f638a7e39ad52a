import { useTexts } from '../../../lib/i18n'
import { Button, Icon, Menu } from '../../../ui'
import type { ComposerDelivery, ComposerState } from './composer-state'
import './code-composer.css'

interface SendControlsProps {
  readonly state: ComposerState
  readonly delivery: ComposerDelivery
  readonly isBlank: boolean
  readonly onSend: () => void
  readonly onStop: () => void
  readonly onDelivery: (delivery: 'queue' | 'steer') => void
}

const WORDS = { turn: 'send', queue: 'queue', steer: 'steer' } as const

/** The word on the button says what becomes of the message. While the agent works, the arrow changes that. */
export function SendControls(props: SendControlsProps) {
  const { state, delivery, isBlank } = props
  const t = useTexts('code')
  const { isRunning } = state
  const word = WORDS[delivery]
  return (
    <>
      {isRunning && (
        <Button
          size="sm"
          className="code-stop"
          aria-label={t('composer.stopAriaLabel')}
          // Also while a message to the agent is on its way: that can take long.
          onClick={props.onStop}
        >
          <Icon of="square" size={10} />
          {t('composer.stop')}
        </Button>
      )}
      {(!isRunning || !isBlank) && (
        <span className="code-send">
          <Button
            variant="primary"
            size="sm"
            aria-label={t(`composer.${word}AriaLabel`)}
            // While something is being done to the task, a press waits as an Enter does.
            disabled={isBlank || state.isBlocked}
            onClick={props.onSend}
          >
            {t(`composer.${word}`)}
          </Button>
          {isRunning && (
            <Menu
              side="top"
              width={140}
              ariaLabel={t('composer.deliveryAriaLabel')}
              trigger={
                <Button
                  variant="primary"
                  size="sm"
                  className="code-send-way"
                  aria-label={t('composer.deliveryAriaLabel')}
                  disabled={state.isWaiting}
                >
                  <Icon of="chevDown" size={12} />
                </Button>
              }
              items={(['queue', 'steer'] as const).map((way) => ({
                id: way,
                label: t(`composer.${way}`),
                hint: way === delivery && <Icon of="check" size={12} />,
                role: 'menuitemradio',
                aria: { 'aria-checked': way === delivery },
                onClick: () => props.onDelivery(way),
              }))}
            />
          )}
        </span>
      )}
    </>
  )
}

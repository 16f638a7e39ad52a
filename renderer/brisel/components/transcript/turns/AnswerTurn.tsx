import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx } from '../../../../ui'
import { guessedHeight } from './guess-height'
import { TurnActions } from './TurnActions'
import './turns.css'

export interface AnswerTurnProps {
  readonly state?: 'thinking' | 'done'
  readonly time?: string
  readonly agentLabel?: string
  readonly showActions?: boolean
  readonly copyText?: string
  readonly onDelete?: () => void
  /** Beside the usual ones. */
  readonly actions?: ReactNode
  readonly isLast?: boolean
  readonly deleting?: boolean
  /** A notice below says why it ends here. The time and the actions stand under that. */
  readonly isCutOff?: boolean
  readonly children?: ReactNode
}

/** The log above an answer, and what stands below it. */
const FRAME = 104

/** The agent's side of an exchange. */
export function AnswerTurn(props: AnswerTurnProps) {
  const { state = 'done', time, agentLabel, showActions = true, isLast = false } = props
  const { deleting = false } = props
  const speaker = agentLabel || 'Vekko'
  const t = useTexts('chat')
  return (
    <article
      aria-label={speaker}
      className={cx(
        'answer-turn',
        deleting && 'is-deleting',
        isLast && 'is-last',
        props.isCutOff && 'is-cut-off',
      )}
      // What is being written is on the screen, and needs no guess with every word.
      style={state === 'thinking' ? undefined : guessedHeight(props.copyText ?? '', FRAME)}
      aria-busy={deleting || undefined}
    >
      {props.children}
      {state !== 'thinking' && !props.isCutOff && (
        <div className="turn-foot">
          {showActions && !deleting && (
            <TurnActions
              text={props.copyText}
              copyLabel={t('chatView.turn.copyResponse')}
              onDelete={props.onDelete}
              isLast={isLast}
            >
              {props.actions}
            </TurnActions>
          )}
          <span className="turn-meta">{[time, speaker].filter(Boolean).join(' · ')}</span>
        </div>
      )}
    </article>
  )
}

import { useEffect, useId, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx, Icon } from '../../../../ui'
import { thoughtSummary } from '../../../lib/turn/turn-activity'
import type { CurrentThought, TurnStep } from '../../../lib/turn/types'
import { formatStepDuration, personsTime } from '../../scratchpad/durations'
import { StepRow } from './StepRow'
import type { OpenStep } from './use-step-press'
import { useCollapseAnimation } from './use-collapse-animation'
import { WorkingIndicator } from './WorkingIndicator'
import './steps.css'

export interface StepListProps {
  readonly steps: readonly TurnStep[]
  readonly isActive?: boolean
  /** The answer grows below: folded now, the log moves no line of it later. */
  readonly isAnswering?: boolean
  /** The agent has asked something, which the current label says, and waits. */
  readonly isAsking?: boolean
  readonly startedAt?: number | null
  readonly endedAt?: number | null
  readonly currentLabel?: string | null
  readonly currentThought?: CurrentThought | null
  readonly slotId?: string
  readonly onOpenStep?: OpenStep
}

const isWork = ({ badge, _isScratchpad, _isToolCall }: TurnStep): boolean =>
  badge === 'ToolProgress' || _isScratchpad === true || _isToolCall === true

/** What it says now is shown as the answer that it may become, which then stays where it is. */
const isSpeaking = (steps: readonly TurnStep[]): boolean => {
  const last = steps.at(-1)
  return last?.badge === 'Note' && last.status === 'in_progress' && !last.standIn
}

/** Whether the agent speaks between its steps. */
export const hasRemarks = (steps: readonly TurnStep[]): boolean =>
  steps.some(({ badge }) => badge === 'Note')

/**
 * Opens by itself once there is something to watch, and folds for the answer, or when the turn ends.
 * Where the agent speaks between its steps it stays folded, or each remark could fold and open it.
 */
function useExpanded(isActive: boolean, hasMore: boolean, isAnswering: boolean, speaks: boolean) {
  const [isOpen, setIsOpen] = useState(isActive && hasMore)
  const [hasOpened, setHasOpened] = useState(isOpen)
  const [wasActive, setWasActive] = useState(isActive)
  const [wasAnswering, setWasAnswering] = useState(isAnswering)
  const [staysFolded, setStaysFolded] = useState(false)
  if (isActive && hasMore && !hasOpened) {
    setHasOpened(true)
    setIsOpen(true)
  }
  if (wasActive !== isActive) {
    setWasActive(isActive)
    // A message that joins the turn parts its log for a moment: what was open opens again.
    setIsOpen(isActive && hasMore)
  }
  if (wasAnswering !== isAnswering) {
    setWasAnswering(isAnswering)
    if (isAnswering) setStaysFolded(speaks)
    if (isActive && (isAnswering || !staysFolded)) setIsOpen(hasMore && !isAnswering)
  }
  return [isOpen, setIsOpen] as const
}

export function ElapsedTime({ startedAt }: { readonly startedAt?: number | null }) {
  const t = useTexts('chat')
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  const duration = formatStepDuration(startedAt ? Math.max(0, now - startedAt) : 0) ?? ''
  return <span className="num">{t('thinking.workingFor', { duration })}</span>
}

function doneLabel(props: StepListProps, t: ReturnType<typeof useTexts<'chat'>>): string {
  const { steps, startedAt } = props
  const end = props.endedAt ?? steps.at(-1)?.completedAt
  const duration =
    startedAt && end ? formatStepDuration(end - startedAt - personsTime(steps)) : null
  return duration === null ? t('thinking.thoughtProcess') : t('thinking.workedFor', { duration })
}

function LiveHead({ list, isOpen }: { readonly list: StepListProps; readonly isOpen: boolean }) {
  const t = useTexts('chat')
  const { currentThought, currentLabel, slotId, startedAt, steps } = list
  const wait = currentThought?.kind ? ` · ${currentThought.text}` : ''
  const label = (currentLabel || t('thinking.thinking')) + wait
  if (list.isAsking) {
    return (
      <>
        <span className="log-mark">
          <Icon of="help" size={14} />
        </span>
        <span className="cut">{label}</span>
      </>
    )
  }
  return (
    <>
      <WorkingIndicator slotId={slotId} />
      {isOpen || list.isAnswering ? (
        <>
          <ElapsedTime startedAt={startedAt && startedAt + personsTime(steps)} />
          {/* A model thinks for seconds, a limit lasts for up to a minute. */}
          {currentThought?.kind === 'rate_limited' && <span className="cut">{wait.trim()}</span>}
        </>
      ) : (
        <span className="cut">{label}</span>
      )}
    </>
  )
}

/** The log of a turn: what the agent did, as lines that can be skimmed. */
export function StepList(props: StepListProps) {
  const { steps, isActive = false, currentThought, onOpenStep } = props
  const t = useTexts('chat')
  const id = useId()
  const thought = isActive && !currentThought?.kind ? (currentThought?.text ?? '') : ''
  const hasWork = steps.some(isWork)
  const [isOpen, setIsOpen] = useExpanded(
    isActive,
    hasWork || thought !== '',
    props.isAnswering === true,
    hasRemarks(steps),
  )
  const { mounted, folded } = useCollapseAnimation(isOpen)
  // The answer stands where it will stay from its first word on.
  const foldsAtOnce = props.isAnswering === true && !isOpen && !hasRemarks(steps)
  if (!isActive && steps.length === 0) return null

  const timedOut = steps.filter(({ cellStatus }) => cellStatus === 'timeout').length
  return (
    <section className="log" data-asking={props.isAsking}>
      <button
        type="button"
        className={cx(
          'log-head',
          isActive && 'is-live',
          isActive && !isOpen && isSpeaking(steps) && 'is-speaking',
        )}
        aria-expanded={isOpen}
        aria-controls={mounted ? id : undefined}
        title={t(isOpen ? 'thinking.hide' : 'thinking.show')}
        onClick={() => setIsOpen(!isOpen)}
      >
        {isActive ? (
          <LiveHead list={props} isOpen={isOpen} />
        ) : (
          <>
            <span className="log-mark">
              <Icon of="chevRight" size={12} className="log-chevron" />
            </span>
            {doneLabel(props, t)}
          </>
        )}
        {timedOut > 0 && (
          <span className="log-flag" title={t('thinking.timedOutTitle', { count: timedOut })}>
            {t('thinking.timedOutBadge', { count: timedOut })}
          </span>
        )}
      </button>
      {mounted && !foldsAtOnce && (
        <div className="log-fold" data-folded={folded} inert={folded} id={id}>
          <ol>
            {steps.map((step) => (
              <StepRow key={step.id} step={step} onOpenStep={onOpenStep} />
            ))}
            {thought && (
              <li className="log-row is-now">
                <span className="log-mark">
                  <span className="log-pulse" />
                </span>
                <span className="log-text">
                  <em className="cut" title={thought}>
                    {thoughtSummary(thought)}
                  </em>
                </span>
              </li>
            )}
          </ol>
        </div>
      )}
    </section>
  )
}

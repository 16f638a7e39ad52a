/*
 * Draws one step of the log as a row: icon, words, flag, time and pills. The step's badge decides
 * most of it, while its status decides whether it looks alive and whether a time is shown. The
 * words become a button only where a press has something to open.
 */
import { memo, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx, Icon, type IconName } from '../../../../ui'
import { stepTitle } from '../../../lib/turn/turn-activity'
import type { TurnStep } from '../../../lib/turn/types'
import { formatStepDuration } from '../../scratchpad/durations'
import { PillRow } from './PillRow'
import { ThoughtText } from './ThoughtText'
import { useStepPress, type OpenStep } from './use-step-press'
import { useStaggeredReveal } from './use-staggered-reveal'
import './steps.css'

/** What a step's icon is called, and the drawing for it. */
const ICONS: Readonly<Record<string, IconName>> = {
  sparkle: 'spark',
  code: 'code',
  search: 'search',
  save: 'save',
  memory: 'brain',
  download: 'download',
  cube: 'cube',
  note: 'comment',
  image: 'image',
  globe: 'globe',
}

/**
 * A missing or unlisted icon falls back to the spark.
 */
const iconOf = ({ icon }: TurnStep): IconName => ICONS[icon ?? ''] ?? 'spark'

/**
 * A component of its own, since a hook may not be called in only one branch of StepWords.
 */
function OpeningPhrase({ text }: { readonly text: string }) {
  return <>{useStaggeredReveal(text)}</>
}

function StepWords({ step }: { readonly step: TurnStep }) {
  const isRunning = step.status === 'in_progress'
  if (step.badge === 'Note') {
    return step.standIn ? (
      <OpeningPhrase text={step.standIn} />
    ) : (
      <ThoughtText text={step.label} live={isRunning} />
    )
  }
  return <>{stepTitle(step)}</>
}

/**
 * At most one flag is shown: a timeout comes before an error, and both before the artifact badge.
 */
function StepFlag({ step }: { readonly step: TurnStep }): ReactNode {
  const t = useTexts('chat')
  if (step.cellStatus === 'timeout') {
    return (
      <span className="log-flag" title={t('thinking.cellTimedOutTitle')}>
        {t('thinking.cellTimedOut')}
      </span>
    )
  }
  if (step.cellStatus === 'error') {
    const title = t('thinking.cellErrorTitle')
    return (
      <span className="log-error" title={title}>
        <span className="unseen">{title}</span>
      </span>
    )
  }
  if (step.badge === 'Artifact') {
    return <span className="log-kind">{t('thinking.artifactBadge')}</span>
  }
  return null
}

/**
 * An approval brings its own pills. A hand-over gets them from its site and reason, and without a
 * reason has none.
 */
function pillsOf(step: TurnStep) {
  if (step.badge === 'BrowserApproval') return step.data.pills
  if (step.badge === 'BrowserHandOver' && step.data.reason) {
    return { site: step.data.site, action: step.data.reason }
  }
  return null
}

/**
 * Needs a completed step with both times; null leaves the time out. A step from 1000 to 2500 shows
 * `1s`, as the format drops the rest.
 */
const timeOf = ({ badge, status, startedAt, completedAt }: TurnStep): string | null =>
  status === 'completed' && badge !== 'ToolProgress' && startedAt !== null && completedAt !== null
    ? formatStepDuration(completedAt - startedAt)
    : null

export interface StepRowProps {
  readonly step: TurnStep
  /**
   * Should stay the same function between renders, as a new one makes memo draw the row again.
   */
  readonly onOpenStep?: OpenStep
}

/** One line of the log. Steps are replaced when they change, so that others are not drawn again. */
export const StepRow = memo(function StepRow({ step, onOpenStep }: StepRowProps) {
  // Null where there is nothing to open; the same words then stand without a button.
  const press = useStepPress(step, onOpenStep)
  const isNote = step.badge === 'Note'
  const isRunning = step.status === 'in_progress'
  const pills = pillsOf(step)
  const title = stepTitle(step)
  const time = timeOf(step)
  // Notes may run over several lines, so they are not cut, and they get no dots while running.
  const words = (
    <span className={cx('log-words', !isNote && 'cut')} title={title}>
      <StepWords step={step} />
      {isRunning && !isNote && <span className="log-dots" aria-hidden="true" />}
    </span>
  )
  const isPart = step.badge === 'ToolProgress'
  return (
    <li className={cx('log-row', isNote && 'is-note', isPart && 'is-part', isRunning && 'is-now')}>
      <span className="log-mark">
        <Icon of={iconOf(step)} size={12} />
      </span>
      <span className="log-text">
        {press ? (
          <button type="button" className="log-open" onClick={press}>
            {words}
          </button>
        ) : (
          words
        )}
        <StepFlag step={step} />
      </span>
      {time && <span className="log-time">{time}</span>}
      {pills && <PillRow pills={pills} size="sm" />}
    </li>
  )
})

/*
 * Draws a group of events as one line in the log, in one of three forms. Usually the line is a
 * summary that opens to the list of steps. Where a single step says just what the summary says,
 * the list would only repeat it, so the line opens straight to the step's detail, or does not open
 * at all if there is none.
 */
import { memo } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button } from '../../../../ui'
import type { CodingEvent } from '../../../api/coding/records/events'
import { isFailedStep } from '../activity/kinds'
import { activitySummary } from '../activity/summary'
import { activitySteps, type ActivityStepItem } from '../timeline/steps'
import { LogFold } from './LogFold'
import { shownStep, StepMark, StepWords, TimelineStep } from './TimelineStep'
import { useLastItems } from './use-last-items'
import './timeline.css'
import '../../../components/chat/steps/steps.css'

const STEPS_AT_ONCE = 100

/** An agent may run thousands of commands without a word. Those before the last are there when asked for. */
function StepRows({ steps }: { readonly steps: readonly ActivityStepItem[] }) {
  const t = useTexts('code')
  const { shown, earlier, showEarlier } = useLastItems(steps, ({ key }) => key, STEPS_AT_ONCE)
  return (
    <>
      {earlier > 0 && (
        <Button variant="subtle" size="sm" onClick={showEarlier}>
          {t('timeline.showEarlier', { count: earlier })}
        </Button>
      )}
      <ul>
        {shown.map((step) => (
          <TimelineStep key={step.key} step={step} />
        ))}
      </ul>
    </>
  )
}

interface ActivityGroupProps {
  readonly events: readonly CodingEvent[]
}

/** A stretch of the agent's work as one line, which opens to its steps. */
export const ActivityGroup = memo(function ActivityGroup({ events }: ActivityGroupProps) {
  const t = useTexts('code')
  const steps = activitySteps(events)
  const summary = activitySummary(events)
  // Set only when there is exactly one step; with none or several, the summary form below is used.
  const [only] = steps.length === 1 ? steps.map(shownStep) : []
  // Empty parts are dropped before joining, so a label with a verb and no target leaves no
  // trailing space that would spoil the comparison.
  const isOnly = [only?.label.verb, only?.label.target].filter(Boolean).join(' ') === summary
  // The kind is checked first because lines for changed files carry no event to ask.
  const failed = steps.filter((step) => step.kind === 'step' && isFailedStep(step.event)).length
  const flag = failed > 0 ? t('timeline.failedCount', { count: failed }) : undefined
  if (!only || !isOnly) {
    return (
      <LogFold label={summary} flag={flag} hasSteps>
        <StepRows steps={steps} />
      </LogFold>
    )
  }
  const words = <StepWords {...only.label} />
  if (only.detail) {
    return (
      <LogFold label={words} flag={flag}>
        {only.detail}
      </LogFold>
    )
  }
  return (
    <div className="log">
      <div className="log-head is-plain">
        <StepMark icon={only.label.icon} />
        <span className="log-label">{words}</span>
      </div>
    </div>
  )
})

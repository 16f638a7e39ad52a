/*
 * Draws one step of the agent's work as a line that opens to its detail. shownStep first brings
 * events and file changes into one shape, so that TimelineStep needn't know which it has.
 * StepWords and StepMark draw the parts of the label and are exported for use outside a full line.
 */
import { memo, useId, useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Icon, type IconName } from '../../../../ui'
import { isFailedStep } from '../activity/kinds'
import { activityStep, type StepIcon, type StepLabel } from '../activity/steps'
import { fileChangeLabel } from '../diffs/file-changes'
import type { ActivityStepItem } from '../timeline/steps'
import { LineCounts } from './facts'
import { changeDetail, stepDetail } from './step-detail'
import '../../../components/chat/steps/steps.css'
import './timeline.css'

const STEP_ICONS: Readonly<Record<StepIcon, IconName>> = {
  read: 'doc',
  search: 'search',
  list: 'folder',
  command: 'code',
  edit: 'edit',
  tool: 'cube',
  image: 'image',
  thought: 'brain',
  compact: 'list',
  plan: 'taskCheck',
  retry: 'refresh',
  approval: 'key',
}

/** What a line says and shows, whatever was done. */
export interface ShownStep {
  readonly label: StepLabel
  readonly isFailed: boolean
  /**
   * Decides whether the line can be opened: anything falsy makes it plain text without a button.
   */
  readonly detail: ReactNode
  readonly extra?: ReactNode
}

export function shownStep(step: ActivityStepItem): ShownStep {
  if (step.kind === 'step') {
    const { event } = step
    return { label: activityStep(event), isFailed: isFailedStep(event), detail: stepDetail(event) }
  }
  // One event can change several files, and each change is a step of its own here. It carries line
  // counts, which event steps don't have, and is never flagged as failed.
  const { change } = step
  return {
    label: { icon: 'edit', ...fileChangeLabel(change) },
    isFailed: false,
    detail: changeDetail(change),
    extra: <LineCounts {...change} />,
  }
}

/** Names of files and commands are set as a machine writes them. */
const WRITTEN_BY_MACHINES: ReadonlySet<StepIcon> = new Set([
  'read',
  'search',
  'list',
  'command',
  'edit',
  'image',
  'approval',
])

/**
 * Verb and target can each be missing, and the space is set only between two that are there. For a
 * command, "Ran" and "npm test" give "Ran npm test" with the target as code, while a thought's
 * target stays plain.
 */
export const StepWords = ({ icon, verb, target }: StepLabel) => (
  <>
    {verb}
    {verb && target && ' '}
    {WRITTEN_BY_MACHINES.has(icon) && target ? <code>{target}</code> : target}
  </>
)

/**
 * The icon table covers every StepIcon, so a new one doesn't compile until it has a picture here.
 */
export const StepMark = ({ icon }: Pick<StepLabel, 'icon'>) => (
  <span className="log-mark">
    <Icon of={STEP_ICONS[icon]} size={12} />
  </span>
)

/** A line in an open group. */
export const TimelineStep = memo(function TimelineStep({
  step,
}: {
  readonly step: ActivityStepItem
}) {
  const t = useTexts('code')
  // Joins the button to its detail. The detail is only in the page while open, so aria-controls is
  // left out when closed rather than point at nothing.
  const id = useId()
  // Kept by the line itself, so a line that is unmounted comes back closed.
  const [isOpen, setIsOpen] = useState(false)
  const { label, isFailed, detail, extra } = shownStep(step)
  // Built once, since the same words stand inside a button or alone. The space before the flag
  // keeps the two apart in the button's name, as in "Ran npm test failed".
  const words = (
    <>
      <span className="cut" title={[label.verb, label.target].filter(Boolean).join(' ')}>
        <StepWords {...label} />
      </span>{' '}
      {isFailed && <span className="log-flag">{t('timeline.failed')}</span>}
    </>
  )
  return (
    <li className="log-row">
      <StepMark icon={label.icon} />
      <span className="log-text">
        {detail ? (
          <button
            type="button"
            className="log-open"
            aria-expanded={isOpen}
            aria-controls={isOpen ? id : undefined}
            onClick={() => setIsOpen(!isOpen)}
          >
            {words}
            <Icon of="chevRight" size={12} className="step-chevron" />
          </button>
        ) : (
          words
        )}
      </span>
      {extra && <span className="step-extra">{extra}</span>}
      {isOpen && (
        <div className="step-open" id={id}>
          {detail}
        </div>
      )}
    </li>
  )
})

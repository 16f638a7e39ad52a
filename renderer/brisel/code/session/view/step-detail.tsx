/*
 * Builds what a step shows when it is opened, for events through stepDetail and for file changes
 * through changeDetail. Both give something falsy when there is no more to tell, and TimelineStep
 * relies on that to leave out its button. Each kind of event has its own way to its text.
 */
import type { ReactNode } from 'react'
import { textOf } from '../../../../../shared/json'
import { sharedTranslator } from '../../../../lib/i18n'
import type { CodingEvent } from '../../../api/coding/records/events'
import { displayCommand, outputOf, toolOutputOf } from '../activity/commands'
import { isFailedStep } from '../activity/kinds'
import { reasoningHeadline } from '../activity/steps'
import type { FileChange } from '../diffs/file-changes'
import { DiffPatchView } from '../diffs/DiffPatchView'
import { isPlanUpdate, reasoningText } from '../timeline/readers'
import { FilePath } from './facts'
import { PlanSteps } from './PlanSteps'
import './timeline.css'

function CommandDetail({ event }: { readonly event: CodingEvent }) {
  // The exit code is shown only for a failed command and only if it is a number, so a missing one
  // leaves no odd line.
  const { exitCode } = event.data
  const output = outputOf(event)
  return (
    <div className="step-detail">
      <pre>
        <b>$ {displayCommand(event)}</b>
        {isFailedStep(event) && typeof exitCode === 'number' && (
          <span className="step-exit">
            {'\n'}
            {sharedTranslator('code')('timeline.exitCode', { code: exitCode })}
          </span>
        )}
        {output && `\n${output}`}
      </pre>
    </div>
  )
}

function thoughtDetail(event: CodingEvent): ReactNode {
  // The headline already stands in the step's line, so its first bold mention is cut. With the
  // headline "Looking", "**Looking** Then more" leaves "Then more", and a thought that is only its
  // headline can't be opened.
  const rest = reasoningText(event)
    .replace(`**${reasoningHeadline(event)}**`, '')
    .trim()
  return rest && <p className="step-thought">{rest}</p>
}

function planDetail(event: CodingEvent): ReactNode {
  const explanation = textOf(event.data['explanation'])
  return (
    <>
      {explanation && <p className="step-thought">{explanation}</p>}
      <PlanSteps event={event} />
    </>
  )
}

/** What a step shows when it is opened. Nothing where there is no more to it. */
export function stepDetail(event: CodingEvent): ReactNode {
  // Asked before the types, so that a plan update is drawn as steps whatever type of event carries
  // it.
  if (isPlanUpdate(event)) return planDetail(event)
  if (event.type === 'command') return <CommandDetail event={event} />
  if (event.type === 'reasoning') return thoughtDetail(event)
  // Types without a branch end up with no output, and so with no detail.
  const output = event.type === 'tool' ? toolOutputOf(event) : ''
  return (
    output && (
      <div className="step-detail">
        <pre>{output}</pre>
      </div>
    )
  )
}

/**
 * A change without a patch has nothing to open, even though its path is known.
 */
export const changeDetail = ({ path, patch }: FileChange): ReactNode =>
  patch && (
    <div className="step-detail">
      <div className="step-path">
        <FilePath path={path} />
      </div>
      <DiffPatchView patch={patch} />
    </div>
  )

/*
 * Draws one turn as a column of segments: runs of steps, questions, interim messages, images and
 * add-ons. The steps are first collapsed where they concern the browser, then cut into segments,
 * and each segment is drawn by its kind. While the turn is live, the one segment that
 * liveSegmentIndex points at goes to LiveSteps instead, which also looks at the segment after it.
 * Both paths get the whole props of the turn, so handlers and ids need no copying from level to
 * level.
 */
import { memo, useMemo } from 'react'
import { AskUserCard } from '../../../components/chat/AskUserCard'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'
import { StepList } from '../../../components/chat/steps/StepList'
import { isHandOverQuestion, isStepApproval } from '../../../lib/turn/browser-approvals'
import { collapseBrowserSteps } from '../../../lib/turn/browser-steps'
import { stepTitle } from '../../../lib/turn/turn-activity'
import type { CurrentThought, MessageStep, TurnStep } from '../../../lib/turn/types'
import type { ChatHandlers } from '../chat-props'
import { AddonRow } from './AddonRow'
import { GeneratedImageCard } from './GeneratedImageCard'
import { liveSegmentIndex, TranscriptSegmenter, type TurnSegment } from './TranscriptSegmenter'

/** How a running turn stands. */
export interface LiveState {
  readonly isActive: boolean
  readonly hasBodyText: boolean
  readonly currentThought: CurrentThought | null
  readonly slotId: string
  readonly placeholderLabel: string | null
}

export interface TurnStepsProps {
  readonly steps: readonly TurnStep[]
  readonly startedAt?: number | null
  readonly endedAt?: number | null
  readonly conversationId: string
  readonly conversationLive?: boolean
  readonly reopenable?: boolean
  readonly reply?: string | null
  /**
   * Without it no segment is drawn as the growing one, and add-on rows get no handler for a move
   * to the queue.
   */
  readonly live?: LiveState
  /**
   * Goes in front of the segment key in the ids of interim messages: prefix "t1" and key "m2" give
   * "t1::m2".
   */
  readonly idPrefix?: string
  /**
   * Reaches the last segment only, and matters there only if that is a settled run of steps.
   */
  readonly collapseOnMount?: boolean
  readonly agentLabel: string
  readonly onAnswered?: ChatHandlers['onQuestionAnswered']
  readonly onAnswerAsMessage?: (text: string) => void
  readonly onActivateStep?: (step: TurnStep) => void
  readonly onMoveAddonToQueue?: ChatHandlers['onMoveAddonToQueue']
}

/** Questions about the browser belong to what happened in it. */
const belongsToBrowser = (step: TurnStep): boolean =>
  step.badge === 'AskUser' &&
  (isHandOverQuestion(step.data) || (isStepApproval(step.data) && step.data.answer !== null))

/** What the agent did in a turn, and what it asked, said and made on the way. */
export const TurnSteps = memo(function TurnSteps(props: TurnStepsProps) {
  const { steps, startedAt, endedAt, conversationLive, reopenable, reply, live } = props
  // The single values are listed, not props or live: a new thought in live draws this component
  // again, but does not cut the segments again.
  const segments = useMemo(
    () =>
      TranscriptSegmenter(collapseBrowserSteps(steps, { follows: belongsToBrowser }), {
        startedAt,
        endedAt,
        conversationLive,
        reopenable,
        reply,
      }),
    [steps, startedAt, endedAt, conversationLive, reopenable, reply],
  )
  // With -1 no index matches, so a turn without live state draws each segment in its settled form.
  const liveIndex = live ? liveSegmentIndex(segments) : -1
  return segments.map((segment, index) =>
    index === liveIndex && live ? (
      <LiveSteps key={segment.key} {...{ segments, index, live }} turn={props} />
    ) : (
      <Segment
        key={segment.key}
        segment={segment}
        turn={props}
        isLast={index === segments.length - 1}
      />
    ),
  )
})

interface SegmentProps {
  readonly segment: TurnSegment
  readonly turn: TurnStepsProps
  readonly isLast: boolean
}

function Segment({ segment, turn, isLast }: SegmentProps) {
  switch (segment.kind) {
    case 'steps':
      return (
        <StepList
          steps={segment.steps}
          startedAt={segment.startedAt}
          endedAt={segment.endedAt}
          collapseOnMount={isLast && turn.collapseOnMount}
          onActivateStep={turn.onActivateStep}
        />
      )
    case 'question':
      return (
        <AskUserCard
          step={segment.step}
          conversationId={turn.conversationId}
          expired={segment.expired}
          reopened={segment.reopened}
          lateAnswer={segment.lateAnswer}
          onAnswered={turn.onAnswered}
          onAnswerAsMessage={turn.onAnswerAsMessage}
        />
      )
    case 'message':
      return <InterimMessage id={`${turn.idPrefix ?? ''}::${segment.key}`} step={segment.step} />
    case 'image':
      return <GeneratedImageCard image={segment.step.data} />
    // Without live state the handler is undefined here, even if the turn was given one.
    case 'addon':
      return (
        <AddonRow
          step={segment.step}
          agentLabel={turn.agentLabel}
          onMoveToQueue={turn.live && turn.onMoveAddonToQueue}
        />
      )
  }
}

/**
 * The id is built anew on each draw but is equal as a string, so memo skips the markdown as long
 * as the step stays the same object.
 */
const InterimMessage = memo(function InterimMessage(props: {
  readonly id: string
  readonly step: MessageStep
}) {
  return (
    <MarkdownContent
      id={props.id}
      text={props.step.data.markdown}
      isAssistant
      enableForms={false}
    />
  )
})

interface LiveStepsProps {
  readonly segments: readonly TurnSegment[]
  readonly index: number
  readonly live: LiveState
  readonly turn: TurnStepsProps
}

/** The run of steps that grows, with what goes on right now. */
function LiveSteps({ segments, index, live, turn }: LiveStepsProps) {
  const segment = segments[index]
  const next = segments[index + 1]
  // Only the segment right after the growing run counts, and only while its answer is missing.
  // Once answered, the question no longer gives the run its label.
  const question = next?.kind === 'question' && !next.step.data.answer ? next.step : null
  if (segment?.kind !== 'steps') return null
  const { steps, startedAt } = segment
  const { isActive, hasBodyText, currentThought, slotId, placeholderLabel } = live
  const hasThought = Boolean(currentThought?.text)
  // An empty run still shows for a thought, an open question, or an active turn that has nothing
  // else to show for itself. Active with body text and this single segment: hidden. The same with
  // two segments: shown.
  const isShown =
    steps.length > 0 ||
    hasThought ||
    question !== null ||
    (isActive && (!hasBodyText || segments.length > 1))
  if (!isShown) return null
  const running = steps.findLast(({ status }) => status === 'in_progress')
  // An open question wins over the newest step in progress, and that over the placeholder. An
  // empty label falls through to the next one.
  const label = question?.label || (running && stepTitle(running)) || placeholderLabel
  return (
    <StepList
      steps={steps}
      startedAt={startedAt}
      isActive={isActive}
      currentThought={currentThought}
      currentLabel={label}
      slotId={slotId}
      onActivateStep={turn.onActivateStep}
    />
  )
}

/*
 * Puts one turn of the agent together from a message, whether it is stored or still being written.
 * The role of the message decides which: a streaming one gets a live state, and that drives the
 * frame, the steps, the answer and the cards alike. The step viewer is shared, so steps opened
 * from the log and from figures in the answer end up in the same place. A reason for an incomplete
 * answer comes below the cards.
 */
import { memo, useMemo, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Callout } from '../../../../ui'
import { ReportContentButton } from '../../common/ReportContentButton'
import { FirstTakeFold } from '../../chat/steps/FirstTakeFold'
import { useStepViewer } from '../../scratchpad/use-step-viewer'
import type { DisplayMessage, TurnStep } from '../../../lib/turn/types'
import { requestDeleteTurn } from '../../../state/settle/delete-turn'
import { formatTurnTime, messageTime, stepsBeside } from '../../../lib/turn/message-rules'
import { useTranscript } from '../../chat/transcript-context'
import { AnswerBody } from './AnswerBody'
import { AnswerTurn } from './AnswerTurn'
import { incompleteText } from '../../../lib/turn/incomplete-text'
import { ArtifactStepCards } from './StepCards'
import { TurnSteps, type LiveState } from './TurnSteps'

/**
 * One shared array, so that a message without steps passes the same reference at each render. A
 * new array each time would defeat the memos that depend on the steps.
 */
const NO_STEPS: readonly TurnStep[] = []

/**
 * A stop by the user is shown as plain information without an icon. Other reasons are shown as
 * warnings.
 */
function IncompleteNote({ reason }: { readonly reason: string }) {
  const t = useTexts('chat')
  return (
    <Callout
      role="note"
      data-testid="incomplete-reason"
      {...(reason === 'user_stopped' ? { variant: 'info', icon: null } : { variant: 'warning' })}
    >
      {t(incompleteText(reason))}
    </Callout>
  )
}

/**
 * Needs text on both sides of a blank line: "One\n\nTwo" matches, while "One\nTwo" and "One\n\n"
 * do not. Blanks within the empty line are allowed.
 */
const SECOND_PARAGRAPH = /\S[^\S\n]*\n\s*\n\s*\S/

/**
 * Returns undefined for a stored message, which is how the component tells the two apart. A live
 * row whose stream is done or has failed still gets a state, but with isActive false, until a
 * stored message replaces it.
 */
function liveStateOf(message: DisplayMessage): LiveState | undefined {
  if (message.role !== '_streaming') return undefined
  const { streamStatus, content = '', currentThought = null, _placeholderLabel = null } = message
  return {
    isActive: streamStatus !== 'done' && streamStatus !== 'error',
    answerLength: content.length,
    hasParagraphs: SECOND_PARAGRAPH.test(content),
    currentThought,
    slotId: 'header:streaming',
    placeholderLabel: _placeholderLabel,
  }
}

export interface AgentTurnProps {
  /** A stored answer, or the live row of the running turn. */
  readonly message: DisplayMessage
  /**
   * Must differ between rows: it prefixes the ids of the steps, names the answer body and tells
   * the cards which row they stand in.
   */
  readonly rowKey: string
  readonly isLast?: boolean
  readonly deleting?: boolean
  /**
   * Not enough alone: the message also needs an id, and a pane never offers to delete.
   */
  readonly canDelete?: boolean
  /**
   * Takes effect only if the transcript has a way to send, as a late answer goes out as a message.
   */
  readonly reopenable?: boolean
  readonly reply?: string | null
  readonly isCutOff?: boolean
  readonly children?: ReactNode
}

/** One turn of the agent, while it runs and for good: what it did, what it says, what it made. */
export const AgentTurn = memo(function AgentTurn(props: AgentTurnProps) {
  const { message, rowKey, isLast = false, deleting = false, canDelete = false } = props
  const t = useTexts('chat')
  const { taskId, harness, send, pane } = useTranscript()
  const { id, content = '', steps = NO_STEPS, startedAt, endedAt, incompleteReason } = message
  const live = liveStateOf(message)
  const { openStep, viewer } = useStepViewer(steps)
  const isLive = live !== undefined
  // While the turn runs, its steps are shown as they are. Once it is stored, they are chosen with
  // the answer's text in view. The viewer, the answer and the cards still get the full list.
  const shown = useMemo(
    () => (isLive ? steps : stepsBeside(steps, content)),
    [isLive, steps, content],
  )
  const time = live ? '' : formatTurnTime(messageTime(message))
  return (
    <AnswerTurn
      state={live ? 'thinking' : 'done'}
      time={time}
      agentLabel={nameOf(message.harness ?? harness, t('chatView.turn.agentFallback'))}
      copyText={content}
      isLast={isLast}
      deleting={deleting}
      isCutOff={props.isCutOff}
      actions={
        id && (
          <ReportContentButton what={{ kind: 'message', conversationId: taskId, messageId: id }} />
        )
      }
      onDelete={canDelete && id && !pane ? () => void requestDeleteTurn(taskId, id) : undefined}
    >
      <FirstTakeFold take={message.firstTake} />
      <TurnSteps
        steps={shown}
        startedAt={startedAt}
        endedAt={endedAt}
        conversationId={taskId}
        conversationLive={isLive}
        reopenable={props.reopenable === true && send !== null}
        reply={props.reply}
        live={live}
        idPrefix={rowKey}
        onOpenStep={openStep}
      />
      <AnswerBody
        text={content}
        id={rowKey}
        complete={!live}
        figureSources={message.figureSources}
        steps={steps}
        onOpenStep={openStep}
      />
      <ArtifactStepCards rowKey={rowKey} steps={steps} isLive={live !== undefined} />
      {incompleteReason && <IncompleteNote reason={incompleteReason} />}
      {viewer}
    </AnswerTurn>
  )
})

/**
 * Raises the first letter only: "till" becomes "Till". A missing or empty name gives the fallback.
 */
const nameOf = (harness: string | null | undefined, fallback: string): string =>
  harness ? harness.charAt(0).toUpperCase() + harness.slice(1) : fallback

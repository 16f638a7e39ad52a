/*
 * Draws a failed turn in the same frame as an answer but without its actions, with the message's
 * text in a callout and, if there is a request id, a reference to it below.
 */
import { useTexts } from '../../../../lib/i18n'
import { Callout } from '../../../../ui'
import { formatTurnTime } from '../message-rules'
import type { FailureRow } from '../message-rows'
import { useTranscript } from '../transcript-context'
import { AnswerTurn } from '../turns/AnswerTurn'

export function FailureTurn({ row }: { readonly row: FailureRow }) {
  const t = useTexts('chat')
  // Throws outside of a `TranscriptContext`, so this row cannot be drawn on its own.
  const { agentLabel } = useTranscript()
  const { message, deleting } = row
  return (
    <AnswerTurn
      showActions={false}
      time={formatTurnTime(message.createdAt)}
      agentLabel={agentLabel}
      deleting={deleting}
    >
      <Callout variant="danger">{message.content}</Callout>
      {message.requestId && t('chatView.errors.reference', { id: message.requestId })}
    </AnswerTurn>
  )
}

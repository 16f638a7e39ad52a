/*
 * Shows a failed turn in the transcript and picks the card that fits its code. The frame around it
 * takes its copy text and delete button from the answer that was cut off, if there was one.
 * Inside, the message is made readable first. Codes for waiting then go to the countdown card, a
 * refused credential to the reconnect card, and the rest to the notices, with a general card for a
 * failure that has none.
 */
import { useTexts } from '../../../../lib/i18n'
import { readable } from '../../../../lib/message-of'
import { useStore } from '../../../../lib/store'
import type { CardButton } from '../../chat/card-actions'
import { CopyDiagnosticsButton } from '../../chat/CopyDiagnosticsButton'
import { providerCalled } from '../../../lib/settings/role-rows'
import type { DisplayMessage } from '../../../lib/turn/types'
import { formatTurnTime } from '../../../lib/turn/message-rules'
import { settings } from '../../../state/data/settings'
import { requestDeleteTurn } from '../../../state/settle/delete-turn'
import { agentLabel, health } from '../../../state/store/server'
import type { FailureRow } from '../message-rows'
import { useTranscript } from '../../chat/transcript-context'
import { AnswerTurn } from '../turns/AnswerTurn'
import { ChatNoticeCard, ReconnectingIndicator } from './ChatNoticeCard'
import { failureNotice } from './failure-notices'
import { HostedReconnectCard } from './HostedReconnectCard'
import { RateLimitCard } from './RateLimitCard'
import { useNoticeActions } from './use-notice-actions'
import './failures.css'

/** A turn that failed: what happened, and the way on. */
export function FailureTurn({ row }: { readonly row: FailureRow }) {
  const { taskId, pane } = useTranscript()
  const { deleting, cutOff, isLast } = row
  // Without a cut-off answer there is no id, so nothing can be deleted. In a pane deletion is left
  // out even when there is one.
  const id = cutOff?.id
  return (
    <AnswerTurn
      showActions={cutOff !== null}
      copyText={cutOff?.content}
      onDelete={id && !pane ? () => void requestDeleteTurn(taskId, id) : undefined}
      time={formatTurnTime(row.time)}
      agentLabel={useStore(agentLabel)}
      deleting={deleting}
      isLast={isLast}
    >
      <FailureCard row={row} />
    </AnswerTurn>
  )
}

/**
 * These codes are caught before failureNotice is asked, so a notice written for them there would
 * not be seen.
 */
const WAITING: ReadonlySet<string> = new Set(['rate_limited', 'server_busy', 'brisel_unavailable'])

function FailureCard({ row }: { readonly row: FailureRow }) {
  const { isLast } = row
  const { facts: given, toButton } = useNoticeActions(row)
  // The cards below all read this copy and not the given message. The store is also read here,
  // ahead of the early returns, so that hooks run in the same order on each render.
  const message = {
    ...given.message,
    content: readable(given.message.content),
    providerLabel: providerCalled(useStore(settings), given.message.providerLabel),
  }
  const facts = { ...given, message }
  // A message without a code passes both checks below and reaches failureNotice, which may still
  // know it by its role.
  const code = message.code ?? ''
  if (WAITING.has(code)) {
    return (
      <RateLimitCard
        message={message}
        isNews={isLast}
        onRetry={facts.canRetry ? toButton({ to: 'retry' }).onClick : undefined}
      />
    )
  }
  if (code === 'provider_auth') {
    const newKey = toButton({ to: 'openSettings' })
    return <HostedReconnectCard message={message} isNews={isLast} newKey={newKey} />
  }
  const notice = failureNotice(facts)
  if (!notice) {
    // While the message is reconnecting the turn's fate is open, so no retry is offered yet.
    const retry = facts.canRetry && !message._reconnecting ? toButton({ to: 'retry' }) : null
    return <UnknownFailure message={message} isNews={isLast} retry={retry} />
  }
  // Actions are plain data up to this point; toButton, which belongs to this row, makes buttons of
  // them.
  const { actions = [], ...words } = notice
  return (
    <ChatNoticeCard {...words} isNews={isLast} buttons={actions.map(toButton)}>
      {message._reconnecting && <ReconnectingIndicator />}
    </ChatNoticeCard>
  )
}

interface UnknownFailureProps {
  readonly message: DisplayMessage
  readonly isNews: boolean
  readonly retry: CardButton | null
}

/**
 * While reconnecting, the content moves up into the title and the body stays empty, so the same
 * words don't stand there twice. If the content is empty, the title falls back to the one for a
 * stopped task.
 */
function UnknownFailure({ message, isNews, retry }: UnknownFailureProps) {
  const t = useTexts('chat')
  const known = useStore(health)
  const { content, requestId, code, _reconnecting: isReconnecting } = message
  return (
    <ChatNoticeCard
      kind={t('chatView.kinds.agent')}
      // While its turn is looked for, nobody knows that.
      title={(isReconnecting && content) || t('chatView.cards.taskStopped')}
      body={isReconnecting ? null : content}
      isNews={isNews}
      buttons={retry ? [retry] : []}
    >
      {isReconnecting && <ReconnectingIndicator />}
      {requestId && (
        <p className="failure-reference">
          <span className="cut">{t('chatView.errors.reference', { id: requestId })}</span>
          <CopyDiagnosticsButton requestId={requestId} code={code ?? null} health={known} />
        </p>
      )}
    </ChatNoticeCard>
  )
}

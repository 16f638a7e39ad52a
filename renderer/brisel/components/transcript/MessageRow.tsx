/*
 * Draws one row of a conversation with the component that fits its kind. While the fields of a row
 * stay the same it is not drawn again, unless a context read further down changes. If drawing
 * throws, what the user or the agent said falls back to its plain text, and other kinds to
 * nothing. Some rows take the task id from the transcript context, so they have to stand inside
 * it.
 */
import { memo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { editInComposer } from '../../state/actions/chat'
import { requestDeleteTurn } from '../../state/settle/delete-turn'
import { ConnectorPromptCard } from '../connections/chat/ConnectorPromptCard'
import { PlainTextMarkdown } from '../markdown/MarkdownContent'
import { FailureBoundary } from '../shell/FailureBoundary'
import { FailureTurn } from './failures/FailureTurn'
import { UsageAlertCard } from './failures/UsageAlertCard'
import type { ConnectorRow, TranscriptRow, UserRow } from './message-rows'
import { haveSameFields } from '../../../lib/same-fields'
import { useTranscript } from '../chat/transcript-context'
import { AgentTurn } from './turns/AgentTurn'
import { AnswerTurn } from './turns/AnswerTurn'
import { QuickEditCard } from './turns/QuickEditCard'
import { UserMessageTurn } from './turns/UserMessageTurn'
import { UserTurn } from './turns/UserTurn'
import './turns/turns.css'

interface MessageRowProps {
  readonly row: TranscriptRow
}

/** Rows are made anew whenever a message comes; most are as they were. */
const isSameRow = (a: MessageRowProps, b: MessageRowProps): boolean => haveSameFields(a.row, b.row)

export const MessageRow = memo(function MessageRow({ row }: MessageRowProps) {
  // A boundary catches only what is thrown below it. An error in the body of MessageRow itself
  // would go past it, so that body does nothing else.
  return (
    <FailureBoundary fallback={() => <PlainRow row={row} />}>
      <DrawnRow row={row} />
    </FailureBoundary>
  )
}, isSameRow)

/** What was said stays readable, even where it cannot be drawn as it was meant. */
function PlainRow({ row }: MessageRowProps) {
  if (row.kind !== 'user' && row.kind !== 'answer') return null
  const { content = '' } = row.message
  const text = <PlainTextMarkdown>{content}</PlainTextMarkdown>
  return row.kind === 'user' ? (
    <UserTurn turnId={row.key}>{text}</UserTurn>
  ) : (
    <AnswerTurn copyText={content}>{text}</AnswerTurn>
  )
}

/**
 * There is no default: a new kind of row needs a case of its own, or undefined comes out and
 * nothing is drawn for it.
 */
function DrawnRow({ row }: MessageRowProps) {
  switch (row.kind) {
    case 'user':
      return <UserMessageRow row={row} />
    case 'answer': {
      // React keeps a prop named key to itself, even out of a spread, so it is handed on as
      // rowKey.
      const { kind: _, key, ...turn } = row
      return <AgentTurn rowKey={key} {...turn} />
    }
    case 'failure':
      return <FailureTurn row={row} />
    case 'notice':
      return <UsageAlertCard notice={row.notice} />
    case 'connector':
      return <ConnectorRowCard row={row} />
    case 'quick-edits':
      return <QuickEditCard row={row} />
  }
}

function ConnectorRowCard({ row }: { readonly row: ConnectorRow }) {
  const { taskId } = useTranscript()
  return (
    <article className="answer-turn">
      <ConnectorPromptCard taskId={taskId} title={row.title} prompt={row.prompt} />
    </article>
  )
}

function UserMessageRow({ row }: { readonly row: UserRow }) {
  const t = useTexts('chat')
  // Read from the context, not from the row: when one of these changes, React draws this component
  // again although the memo above finds the row the same.
  const { taskId, pane } = useTranscript()
  const { message, key, isLast, deleting, canDelete } = row
  const { id, content = '', attachments, _addon } = message
  // A message without an id is handed to the deletion as the object itself. In a pane neither
  // editing nor deleting is offered, whatever canDelete says.
  return (
    <UserMessageTurn
      content={content}
      attachments={attachments}
      turnId={key}
      isLast={isLast}
      deleting={deleting}
      addonLabel={_addon ? t('chatView.addon.added') : null}
      onEdit={pane ? undefined : editInComposer}
      onDelete={
        canDelete && !pane ? () => void requestDeleteTurn(taskId, id ?? message) : undefined
      }
    />
  )
}

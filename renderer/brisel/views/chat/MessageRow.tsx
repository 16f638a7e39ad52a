/*
 * Draws one row of a conversation by handing it to the component for its kind. Rows are compared
 * field by field, so when the list is built anew, a row whose fields are unchanged is not drawn
 * again. A user row joins its own data with the handlers and the pane flag that the whole
 * transcript shares.
 */
import { memo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { FailureTurn } from './failures/FailureTurn'
import { UsageAlertCard } from './failures/UsageAlertCard'
import type { TranscriptRow, UserRow } from './message-rows'
import { haveSameFields } from '../../hooks/same-fields'
import { useTranscript } from './transcript-context'
import { AgentTurn } from './turns/AgentTurn'
import { QuickEditCard } from './turns/QuickEditCard'
import { UserMessageTurn } from './turns/UserMessageTurn'

interface MessageRowProps {
  readonly row: TranscriptRow
}

/** Rows are made anew whenever a message comes; most are as they were. */
const isSameRow = (a: MessageRowProps, b: MessageRowProps): boolean => haveSameFields(a.row, b.row)

export const MessageRow = memo(function MessageRow({ row }: MessageRowProps) {
  switch (row.kind) {
    case 'user':
      return <UserMessageRow row={row} />
    case 'answer': {
      // React keeps `key` to itself and never passes it on as a prop, so it travels as `rowKey`.
      // `kind` has done its work in the switch and is dropped.
      const { kind: _, key, ...turn } = row
      return <AgentTurn rowKey={key} {...turn} />
    }
    case 'failure':
      return <FailureTurn row={row} />
    case 'notice':
      return <UsageAlertCard notice={row.notice} />
    case 'quick-edits':
      return <QuickEditCard row={row} />
  }
}, isSameRow)

function UserMessageRow({ row }: { readonly row: UserRow }) {
  const t = useTexts('chat')
  // Context passes by the memo above: when the shared facts change, this row is drawn again even
  // though its own fields are the same.
  const { handlers, pane } = useTranscript()
  const { onPrefillComposer, onDeleteTurn } = handlers
  const { message, key, isLast, deleting, canDelete } = row
  // A message may have no `id` yet. Deleting then names it by the message object itself, as `{
  // localRow: message }`.
  const { id, content = '', attachments, _addon } = message
  return (
    <UserMessageTurn
      content={content}
      attachments={attachments}
      turnId={key}
      isLast={isLast}
      deleting={deleting}
      addonLabel={_addon ? t('chatView.addon.added') : null}
      onEdit={
        onPrefillComposer && !pane
          ? (text) => onPrefillComposer(text, { append: false })
          : undefined
      }
      onDelete={
        canDelete && onDeleteTurn ? () => onDeleteTurn(id ?? { localRow: message }) : undefined
      }
    />
  )
}

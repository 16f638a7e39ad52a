/*
 * Lists the quick edits of one group as a log, with a link to the artifact if its slug is known. A
 * long list starts with its latest edits and can be opened and folded again. Each row shows what
 * was asked and what was done, and the last row shown of a message carries the button to report
 * it.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Badge, cx, Icon } from '../../../../ui'
import { formatClock } from '../../../lib/turn/message-rules'
import type { QuickEdit } from '../../../lib/turn/quick-edits'
import { ArtifactRefPill } from '../../artifact/ArtifactRefPill'
import { useTranscript } from '../../chat/transcript-context'
import { ReportContentButton } from '../../common/ReportContentButton'
import { MarkdownContent } from '../../markdown/MarkdownContent'
import type { QuickEditsRow } from '../message-rows'
import '../../chat/steps/steps.css'
import './turns.css'

/**
 * Also the limit for the button: a group of three or fewer shows whole and has none.
 */
const SHOWN_AT_FIRST = 3

/** Changes that the person had made to an artifact where they had it open. */
export function QuickEditCard({ row }: { readonly row: QuickEditsRow }) {
  const t = useTexts('artifacts')
  const [isWhole, setIsWhole] = useState(false)
  const { artifactSlug, artifactTitle, edits } = row.group
  const count = edits.length
  // Comes after the hooks, so that their order holds when a group is empty.
  if (count === 0) return null
  // Takes from the end, so the newest stay in view if the edits are in order of time: of five, the
  // third to the fifth are shown. A negative start larger than the list gives the whole list.
  const shown = isWhole ? edits : edits.slice(-SHOWN_AT_FIRST)
  return (
    <section className="answer-turn quick-edits log" aria-label={t('quickEditCard.title')}>
      <header className="log-head">
        <span className="log-mark">
          <Icon of="edit" size={12} />
        </span>
        {t('quickEditCard.title')}
        {artifactSlug && (
          <ArtifactRefPill slug={artifactSlug} fallbackTitle={artifactTitle ?? ''} />
        )}
        <span className="quick-edits-count">{t('quickEditCard.count', { count })}</span>
      </header>
      <ul>
        {shown.map((edit, at) => (
          <EditRow
            key={`${edit.messageId} ${edit.editId}`}
            edit={edit}
            endsMessage={shown[at + 1]?.messageId !== edit.messageId}
          />
        ))}
      </ul>
      {count > SHOWN_AT_FIRST && (
        <button type="button" className="quick-edits-more" onClick={() => setIsWhole(!isWhole)}>
          {isWhole ? t('quickEditCard.showFewer') : t('quickEditCard.showAll', { count })}
        </button>
      )}
    </section>
  )
}

/**
 * The card works out endsMessage by comparing each row with the next one shown. For messages a, a,
 * b the values are false, true, true: the last row has no next one, so it ends its message too.
 * This keeps one report button for edits that stand together.
 */
interface EditRowProps {
  readonly edit: QuickEdit
  /** The next one belongs to another message. */
  readonly endsMessage: boolean
}

/**
 * The line above the summary is left out only if there is no request and the edit was not undone.
 * An undone edit without a request still needs it for its badge. An empty summary is replaced by a
 * general text.
 */
function EditRow({ edit, endsMessage }: EditRowProps) {
  const t = useTexts('artifacts')
  // The report names the conversation by the id of the task, so it is renamed here to fit the
  // shape that the button takes.
  const { taskId: conversationId } = useTranscript()
  const { request, summary, undone, at, messageId } = edit
  return (
    <li className={cx('log-row', undone && 'is-undone')}>
      <span className="log-mark">
        <Icon of={undone ? 'undo' : 'check'} size={12} />
      </span>
      <div className="log-words">
        {(request || undone) && (
          <p className="quick-edits-asked">
            {request}
            {undone && <Badge size="sm">{t('quickEditCard.undone')}</Badge>}
          </p>
        )}
        <MarkdownContent
          text={summary || t('quickEdit.applied')}
          size="steps"
          isAssistant
          enableForms={false}
          enableCharts={false}
        />
      </div>
      {endsMessage && messageId && (
        <ReportContentButton what={{ kind: 'message', conversationId, messageId }} />
      )}
      <span className="log-time">{formatClock(at)}</span>
    </li>
  )
}

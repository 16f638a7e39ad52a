/*
 * Tells what went wrong or was just done in a document pane. WriteErrorLine picks its words by the
 * code and status of the error; a document that is gone can still be copied as Markdown from the
 * record in hand. RecoveredLine remembers what it was told, so it outlives the prop that set it
 * off. PaneNotice draws what the notices store holds and empties it on undo.
 */
import { useState } from 'react'
import type { DocRecord } from '../../../../shared/documents/document'
import { markdownOf } from '../../../../shared/documents/written/markdown'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon } from '../../../ui'
import { useCopy } from '../../components/common/use-copy'
import type { ApiError } from '../../api'
import { GONE, NO_ROOM } from '../api/documents-api'
import { versionWhenPhrase } from '../versions/labels'
import type { DocNotices } from './notices'
import '../document-pane.css'

interface WriteErrorLineProps {
  readonly error: ApiError
  readonly onDismiss: () => void
  /** With what was written last. */
  readonly doc: DocRecord | null
}

const TOO_LARGE = 413
const COPIED_MS = 2000

/** A change that is not saved. As long as it still can be, there is nothing to do about it. */
export function WriteErrorLine({ error, onDismiss, doc }: WriteErrorLineProps) {
  const t = useTexts('docs')
  // Asked first, so that it wins over the other cases. Without a record there is nothing to copy,
  // and the error goes on to the lines below.
  if (error.status === GONE && doc) return <GoneLine doc={doc} />
  if (error.code === 'offline') {
    // A full disk comes under the code offline as well; only the status tells the two apart.
    // Neither gets a dismiss button.
    const isDiskFull = error.status === NO_ROOM
    return (
      <div className="doc-alert" role="alert">
        <Icon of={isDiskFull ? 'warning' : 'offline'} />
        <span>{t(isDiskFull ? 'pane.diskFull' : 'pane.offline')}</span>
      </div>
    )
  }
  const isTooBig = error.code === 'too_big' || error.status === TOO_LARGE
  return (
    <div className="doc-alert" role="alert">
      <Icon of="warning" />
      <span>{t(isTooBig ? 'notice.editTooBig' : 'notice.editFailed')}</span>
      <Button variant="subtle" size="xs" onClick={onDismiss}>
        {t('pane.dismiss')}
      </Button>
    </div>
  )
}

/** All of it can still be taken along. */
function GoneLine({ doc }: { readonly doc: DocRecord }) {
  const t = useTexts('docs')
  const { state, copy } = useCopy(COPIED_MS)
  return (
    <div className="doc-alert" role="alert">
      <Icon of="warning" />
      <span>{t('pane.gone')}</span>
      <Button variant="subtle" size="xs" onClick={() => void copy(markdownOf(doc))}>
        {t(state === 'copied' ? 'export.copied' : 'export.copyMarkdown')}
      </Button>
    </div>
  )
}

/** A damaged document in an older state. It says so until it was read, also while somebody writes on. */
export function RecoveredLine({ from }: { readonly from: string | undefined }) {
  const t = useTexts('docs')
  // Keeps the first value that was defined; a later undefined or another value does not change it.
  const [told, setTold] = useState(from)
  // Fixed at mount, so that the phrase for the time does not shift while the line is shown.
  const [now] = useState(() => new Date())
  const [isClosed, setIsClosed] = useState(false)
  // Setting state while rendering makes React render again at once. By then told is defined, so
  // this cannot loop.
  if (told === undefined && from !== undefined) setTold(from)
  if (told === undefined || isClosed) return null
  const when = told && versionWhenPhrase(told, now)
  return (
    <div className="doc-alert" role="alert">
      <Icon of="warning" />
      <span>{when ? t('pane.recovered', { when }) : t('pane.unreadable')}</span>
      <Button variant="subtle" size="xs" onClick={() => setIsClosed(true)}>
        {t('pane.dismiss')}
      </Button>
    </div>
  )
}

interface PaneNoticeProps {
  readonly notices: DocNotices
  readonly onUndo: () => void
}

export function PaneNotice({ notices, onUndo }: PaneNoticeProps) {
  const t = useTexts('docs')
  const notice = useStore(notices.shown)
  if (!notice) return null
  const undo = () => {
    // Cleared first, so that a notice shown by onUndo is not wiped out.
    notices.show(null)
    onUndo()
  }
  return (
    <output className="doc-notice popup" data-tone={notice.tone}>
      {notice.tone === 'warn' && <Icon of="warning" size={14} />}
      <span>{notice.text}</span>
      {notice.undo && (
        <Button variant="subtle" size="xs" onClick={undo}>
          {t('pane.undo')}
        </Button>
      )}
    </output>
  )
}

import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon } from '../../../ui'
import type { ApiError } from '../../api'
import { NO_ROOM } from '../api/documents-api'
import type { DocNotices } from './notices'
import '../document-pane.css'

interface WriteErrorLineProps {
  readonly error: ApiError
  readonly onDismiss: () => void
}

const TOO_LARGE = 413

/** A change that is not saved. As long as it still can be, there is nothing to do about it. */
export function WriteErrorLine({ error, onDismiss }: WriteErrorLineProps) {
  const t = useTexts('docs')
  if (error.code === 'offline') {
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

interface PaneNoticeProps {
  readonly notices: DocNotices
  readonly onUndo: () => void
}

export function PaneNotice({ notices, onUndo }: PaneNoticeProps) {
  const t = useTexts('docs')
  const notice = useStore(notices.shown)
  if (!notice) return null
  const undo = () => {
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

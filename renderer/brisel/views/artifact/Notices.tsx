import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, IconButton } from '../../../ui'
import { useSession } from './session'

/** What the person should know about the artifact, a line each. */
export function Notices() {
  const t = useTexts('artifacts')
  const { failure, workspace } = useSession()
  const failed = useStore(failure)
  const { error, status, isBehind } = useStore(workspace.state)
  return (
    <div className="viewer-notes">
      {failed && (
        <Alert>
          <span>{failed}</span>
          <IconButton
            of="close"
            size="sm"
            label={t('publish.dismiss')}
            onClick={() => failure.set('')}
          />
        </Alert>
      )}
      {error && (
        <Alert>
          <span>{error}</span>
        </Alert>
      )}
      {status === 'conflict' && (
        <Alert>
          <span>{t('viewer.conflict')}</span>
        </Alert>
      )}
      {isBehind && status !== 'conflict' && (
        <button type="button" className="viewer-note" onClick={() => void workspace.load()}>
          <Icon of="refresh" size={14} />
          <span>{t('viewer.changedElsewhere')}</span>
        </button>
      )}
    </div>
  )
}

const Alert = ({ children }: { readonly children: ReactNode }) => (
  <div className="viewer-note is-alert" role="alert">
    <Icon of="alert" size={14} />
    {children}
  </div>
)

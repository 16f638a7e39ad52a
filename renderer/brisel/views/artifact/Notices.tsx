import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, IconButton } from '../../../ui'
import { useSession } from './session'

/** What the person should know about the artifact, a line each. */
export function Notices() {
  const t = useTexts('artifacts')
  const { failure } = useSession()
  const failed = useStore(failure)
  return (
    <div className="viewer-notes">
      {failed && (
        <div className="viewer-note is-alert" role="alert">
          <Icon of="alert" size={14} />
          <span>{failed}</span>
          <IconButton
            of="close"
            size="sm"
            label={t('publish.dismiss')}
            onClick={() => failure.set('')}
          />
        </div>
      )}
    </div>
  )
}

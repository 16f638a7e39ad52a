import { useTexts } from '../../../../lib/i18n'
import { Badge, IconButton } from '../../../../ui'
import type { QuickRequest } from '../../../state/artifacts/quick-requests'
import { useSession } from '../session'
import './quick.css'

/** What was asked for while another change is being made. */
export function QuickQueue({ queue }: { readonly queue: readonly QuickRequest[] }) {
  const t = useTexts('artifacts')
  const { quickEdits } = useSession()
  return (
    <ul className="quick-queue" aria-label={t('quickEdit.queueLabel')}>
      {queue.map(({ id, text }) => (
        <li key={id}>
          <Badge variant="muted">{t('quickEdit.queued')}</Badge>
          <span className="cut grow" title={text}>
            {text}
          </span>
          <IconButton
            of="close"
            size="xs"
            label={t('quickEdit.removeQueued')}
            onClick={() => quickEdits.removeQueued(id)}
          />
        </li>
      ))}
    </ul>
  )
}

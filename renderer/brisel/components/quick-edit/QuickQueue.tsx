import { useTexts } from '../../../lib/i18n'
import { Badge, IconButton } from '../../../ui'
import type { QuickRequest } from '../../state/artifacts/quick-requests'
import './quick.css'

interface QuickQueueProps {
  readonly queue: readonly QuickRequest[]
  readonly onRemove: (id: string) => void
}

/** What was asked for while another change is being made. */
export function QuickQueue({ queue, onRemove }: QuickQueueProps) {
  const t = useTexts('artifacts')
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
            onClick={() => onRemove(id)}
          />
        </li>
      ))}
    </ul>
  )
}

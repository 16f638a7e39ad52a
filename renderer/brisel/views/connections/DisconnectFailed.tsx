/*
 * Shows why a connection could not be removed, in a small dialog with one button to close it. The
 * reason arrives as finished text.
 */
import { useTexts } from '../../../lib/i18n'
import { Button, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'
import type { DialogProps } from '../../state/dialogs'

interface DisconnectFailedProps extends DialogProps {
  readonly reason: string
}

export function DisconnectFailed({ open, onClose, reason }: DisconnectFailedProps) {
  const t = useTexts('library')
  // Drops the click event, which would otherwise be passed to onClose as an argument.
  const close = () => onClose()
  return (
    <Modal open={open} onClose={close} size="sm" width="min(420px, 92vw)">
      <ModalHeader title={t('connections.disconnectFailed')} onClose={close} />
      <ModalBody>{reason}</ModalBody>
      <ModalFooter>
        <Button variant="primary" onClick={close}>
          {t('connections.ok')}
        </Button>
      </ModalFooter>
    </Modal>
  )
}

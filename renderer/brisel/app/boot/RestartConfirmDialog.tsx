/*
 * Shows a confirmation that the host has pending and answers it through its own resolve. The
 * subscription alone opens and closes the dialog: the buttons leave `pending` as it is, so the
 * dialog goes when the host delivers null.
 */
import { useEffect, useState } from 'react'
import { restartConfirmationCopy } from '../../../../shared/updates/restart-confirmation'
import { useTexts } from '../../../lib/i18n'
import { subscribeConfirmation, type PendingConfirmation } from '../../../platform/host'
import { Button, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'

/** Asks before a restart ends running tasks. */
export function RestartConfirmDialog() {
  const t = useTexts('app')
  const [pending, setPending] = useState<PendingConfirmation | null>(null)
  useEffect(() => subscribeConfirmation(setPending), [])
  const copy = restartConfirmationCopy(pending?.runningTasks ?? null, t)
  // Closing the dialog counts as a no, so whoever asked gets an answer that way too.
  const refuse = () => pending?.resolve(false)
  return (
    <Modal open={pending !== null} onClose={refuse} size="sm" layer="system">
      <ModalHeader title={copy.title} onClose={refuse} />
      <ModalBody>{copy.body}</ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" onClick={refuse}>
            {copy.cancelLabel}
          </Button>
        }
      >
        <Button variant="primary" onClick={() => pending?.resolve(true)}>
          {copy.confirmLabel}
        </Button>
      </ModalFooter>
    </Modal>
  )
}

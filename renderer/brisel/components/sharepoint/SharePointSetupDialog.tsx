/*
 * Frames the form for a SharePoint connection in a modal and shares the busy flag with it. With a
 * name an existing connection is edited, without one a new one is made.
 */
import { useState } from 'react'
import { STOCK_SHORT_NAME } from '../../../../shared/product-name'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { Modal, ModalHeader } from '../../../ui'
import type { SavedConnection } from '../../api/connections/connectors'
import type { DialogProps } from '../../state/dialogs'
import { SharePointSetupForm } from './SharePointSetupForm'

interface SharePointSetupDialogProps extends DialogProps<SavedConnection> {
  /** The connection that is changed. */
  readonly name?: string
}

/** Connects SharePoint sites by an app of the person's own. While the key is checked, nothing closes it. */
export function SharePointSetupDialog({ open, onClose, name }: SharePointSetupDialogProps) {
  const t = useTexts('library')
  const [busy, setBusy] = useState(false)
  // Drops whatever the modal or a button passes along, so that it can't be taken for a saved
  // connection. The form's onSaved gets onClose itself, because there the value matters.
  const close = () => onClose()
  return (
    <Modal open={open} onClose={close} size="sm" maxHeight="min(720px, 92vh)" dismissible={!busy}>
      <ModalHeader
        title={t(name ? 'sharepoint.setup.editTitle' : 'sharepoint.setup.connectTitle')}
        subtitle={t('sharepoint.setup.subtitle', { product: brandProductName(STOCK_SHORT_NAME) })}
        onClose={close}
      />
      <SharePointSetupForm {...{ name, busy, setBusy }} onCancel={close} onSaved={onClose} />
    </Modal>
  )
}

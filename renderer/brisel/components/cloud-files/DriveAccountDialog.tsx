/*
 * Lets the person choose one of several Drive accounts, and closes with the chosen one or with
 * nothing. The rows keep the order in which the caller hands the accounts over.
 */
import { useTexts } from '../../../lib/i18n'
import { Modal, ModalBody, ModalHeader } from '../../../ui'
import type { SavedConnection } from '../../api/connections/connectors'
import type { DialogProps } from '../../state/dialogs'
import { ConnectionLogo } from '../connections/ConnectionLogo'
import './cloud-files.css'

interface DriveAccountDialogProps extends DialogProps<SavedConnection> {
  readonly accounts: readonly SavedConnection[]
}

export function DriveAccountDialog({ open, onClose, accounts }: DriveAccountDialogProps) {
  const t = useTexts('app')
  // Drops whatever the modal passes on closing, so that it cannot be taken for a chosen account.
  // The caller reads a close without a value as turning away.
  const close = () => onClose()
  // The row falls back to `name` when the display name is missing or empty. `name` is also the
  // list key, so it has to be unique among the accounts.
  return (
    <Modal open={open} onClose={close} size="sm">
      <ModalHeader
        title={t('drive.chooseAccountTitle')}
        subtitle={t('drive.chooseAccountSubtitle')}
        onClose={close}
      />
      <ModalBody>
        <ul className="cloud-choices">
          {accounts.map((account) => (
            <li key={account.name}>
              <button type="button" onClick={() => onClose(account)}>
                <ConnectionLogo size="sm" title="Google Drive" engine={account.engine} />
                <span className="cut">{account.display_name || account.name}</span>
              </button>
            </li>
          ))}
        </ul>
      </ModalBody>
    </Modal>
  )
}

import type { UiUpdateStatus } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { Modal, ModalBody, Spinner } from '../../../ui'
import './boot.css'

/** A newer page takes the place of this one: what is begun now would be lost. */
export function UpdateOverlay({ update }: { readonly update: UiUpdateStatus | null }) {
  const t = useTexts('app')
  const isReloading = update?.phase === 'reloading'
  const version = update?.phase === 'downloading' ? update.version : undefined
  const text = isReloading
    ? t('update.almostThere')
    : version
      ? t('update.updatingTo', { version })
      : t('update.updating')
  return (
    <Modal
      open={isReloading || update?.phase === 'downloading'}
      dismissible={false}
      size="sm"
      layer="system"
      ariaLabel={text}
    >
      <ModalBody>
        <output className="update-note">
          <Spinner />
          {text}
        </output>
      </ModalBody>
    </Modal>
  )
}

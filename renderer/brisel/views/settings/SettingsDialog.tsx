import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Modal, ModalHeader } from '../../../ui'
import { settingsPlace } from '../../state/settings-dialog'

export function SettingsDialog() {
  const t = useTexts('settings')
  const place = useStore(settingsPlace)
  const close = () => settingsPlace.set(null)
  return (
    <Modal open={place !== null} onClose={close}>
      <ModalHeader title={t('nav.title')} onClose={close} />
    </Modal>
  )
}

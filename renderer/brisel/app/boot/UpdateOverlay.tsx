import type { PageUpdate } from '../../../../shared/updates/update-banner'
import { useTexts } from '../../../lib/i18n'
import { Modal, OrbitMark } from '../../../ui'
import './boot.css'

const TURN_MS = 800

/**
 * A newer page takes the place of this one, and what is begun now would be lost. Mark and words stand where
 * those of the welcome will.
 */
export function UpdateOverlay({ update }: { readonly update: PageUpdate | null }) {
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
      fullBleed
      layer="system"
      ariaLabel={text}
    >
      <div className="boot-screen updating" data-theme="dark">
        <OrbitMark size={72} orbitPeriodMs={TURN_MS} />
        <h1 aria-live="polite">{text}</h1>
      </div>
    </Modal>
  )
}

import { DISPLAY_STYLES, displayStyleLabel, displayStyleLocked } from '../../../lib/display-styles'
import { useTexts } from '../../../lib/i18n'
import { look, setSkin, setTheme } from '../../../lib/look/look'
import { useStore } from '../../../lib/store'
import { Modal, ModalBody, ModalHeader, SegmentedControl } from '../../../ui'
import type { DialogProps } from '../../state/dialogs'
import './app-shell.css'

/** What an organisation decides for its members. */
export interface LookLocks {
  readonly theme: boolean
  readonly style: boolean
}

const NO_LOCKS: LookLocks = { theme: false, style: false }

/** Which of the two somebody else has decided. */
function lockNote({ theme, style }: LookLocks) {
  if (theme) {
    return style || displayStyleLocked
      ? 'themeModal.setByOrg.themeAndStyle'
      : 'themeModal.setByOrg.theme'
  }
  return style && !displayStyleLocked ? 'themeModal.setByOrg.style' : null
}

export function ThemeModal({ open, onClose }: DialogProps) {
  const t = useTexts('shell')
  const { theme, skin, lockedByOrg } = useStore(look)
  const locks = lockedByOrg ?? NO_LOCKS
  const close = () => onClose()
  const note = lockNote(locks)
  const skinLabel = (id: string) =>
    id === 'normal' || id === '8bit' ? t(`themeModal.skins.${id}`) : displayStyleLabel(id)
  return (
    <Modal open={open} onClose={close} size="sm">
      <ModalHeader
        title={t('themeModal.title')}
        subtitle={t(displayStyleLocked ? 'themeModal.subtitleThemeOnly' : 'themeModal.subtitle')}
        onClose={close}
      />
      <ModalBody>
        <div className="look-groups">
          {!locks.theme && (
            <div>
              <h3>{t('themeModal.theme')}</h3>
              <SegmentedControl
                aria-label={t('themeModal.theme')}
                value={theme}
                onValueChange={setTheme}
                options={[
                  { value: 'light', label: t('themeModal.light') },
                  { value: 'dark', label: t('themeModal.dark') },
                ]}
              />
            </div>
          )}
          {note && <p>{t(note)}</p>}
          {!displayStyleLocked && !locks.style && (
            <div>
              <h3>{t('themeModal.style')}</h3>
              <SegmentedControl
                aria-label={t('themeModal.style')}
                value={skin}
                onValueChange={setSkin}
                options={DISPLAY_STYLES.filter(({ id }) => id !== 'custom').map(({ id }) => ({
                  value: id,
                  label: skinLabel(id),
                }))}
              />
            </div>
          )}
        </div>
      </ModalBody>
    </Modal>
  )
}

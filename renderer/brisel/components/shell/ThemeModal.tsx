import { DISPLAY_STYLES, displayStyleLabel, displayStyleLocked } from '../../../lib/display-styles'
import { useTexts } from '../../../lib/i18n'
import type { Theme } from '../../../lib/look/custom-theme'
import { Modal, ModalBody, ModalHeader, SegmentedControl } from '../../../ui'

/** What an organisation decides for its members. */
export interface LookLocks {
  readonly theme: boolean
  readonly style: boolean
}

interface ThemeModalProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly theme: Theme
  readonly onThemeChange: (theme: Theme) => void
  readonly skin: string
  readonly onSkinChange: (skin: string) => void
  readonly orgLocks: LookLocks | null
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

export function ThemeModal(props: ThemeModalProps) {
  const t = useTexts('shell')
  const locks = props.orgLocks ?? NO_LOCKS
  const note = lockNote(locks)
  const skinLabel = (id: string) =>
    id === 'normal' || id === '8bit' ? t(`themeModal.skins.${id}`) : displayStyleLabel(id)
  return (
    <Modal open={props.open} onClose={props.onClose} size="sm">
      <ModalHeader
        title={t('themeModal.title')}
        subtitle={t(displayStyleLocked ? 'themeModal.subtitleThemeOnly' : 'themeModal.subtitle')}
        onClose={props.onClose}
      />
      <ModalBody>
        <div className="look-groups">
          {!locks.theme && (
            <div>
              <h3>{t('themeModal.theme')}</h3>
              <SegmentedControl
                aria-label={t('themeModal.theme')}
                value={props.theme}
                onValueChange={props.onThemeChange}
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
                value={props.skin}
                onValueChange={props.onSkinChange}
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

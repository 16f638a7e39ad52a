/*
 * Shows the settings in a modal that the settingsPlace store alone opens and closes: a place opens
 * it, null closes it.
 */
import { useStore } from '../../../lib/store'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { useLast } from '../../../lib/use-last'
import { Modal } from '../../../ui'
import { settingsPlace } from '../../state/settings-dialog'
import { SettingsView } from './SettingsView'

/**
 * Given to both the modal and the view, so that the dialog takes its accessible name from the
 * view's title.
 */
const TITLE_ID = 'settings-modal-title'

/** Stays what it was while it leaves the screen. */
export function SettingsDialog() {
  const place = useStore(settingsPlace)
  // On closing, place is null at once while this keeps the last one, so the content does not
  // vanish before the modal. Until the first opening it is empty and no view is mounted.
  const shown = useLast(place)
  const { isMobile } = useViewportBreakpoints()
  return (
    <Modal
      open={place !== null}
      onClose={() => settingsPlace.set(null)}
      size="lg"
      height="min(820px, 88vh)"
      fullBleed={isMobile}
      labelledBy={TITLE_ID}
    >
      {shown && <SettingsView place={shown} titleId={TITLE_ID} />}
    </Modal>
  )
}

import { diagnostic } from '../../shared/diagnostics'
import type { View } from '../../shell/types'

/** As long as an update that is applied while the app runs has to prove itself. */
const LOAD_CEILING_MS = 15_000
const ABORTED = -3

/**
 * Watches the first load of a page that came as an update. One that fails or hangs is rolled back,
 * and the page that ships with the app is shown instead.
 */
export function armOtaBootSelfHeal(
  view: Pick<View, 'onLoaded' | 'onFailed'>,
  rollBack: () => Promise<void>,
  showBundled: () => void,
): void {
  const disarm = () => {
    clearTimeout(timer)
    for (const off of offs) off()
  }
  const recover = () => {
    disarm()
    diagnostic('main.app', 'ERROR', 'main_ota_renderer_at_boot_rolling_back_to_bundled')
    // It notes the refused version before its first wait, so the next start is safe already.
    rollBack().catch((error: unknown) =>
      diagnostic('main.app', 'ERROR', 'main_ui_rollback_failed', error),
    )
    showBundled()
  }
  // A page that hangs while it is parsed tells neither success nor failure.
  const timer = setTimeout(recover, LOAD_CEILING_MS)
  const offs = [
    view.onLoaded(disarm),
    view.onFailed(({ isMainFrame, code }) => {
      if (isMainFrame && code !== ABORTED) recover()
    }),
  ]
}

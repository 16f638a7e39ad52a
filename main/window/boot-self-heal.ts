import { diagnostic } from '../../shared/diagnostics'
import type { View } from '../../shell/types'
import { pageStarts } from '../updates/page/page-start'
import { rollbackUI, servedVersion } from '../updates/page/ui-cache'
import { PAGE_URL } from './page-files'

/**
 * Watches the first load of a page that came as an update. One that does not come to life is rolled back,
 * and the page that ships with the app is shown instead.
 */
export async function armOtaBootSelfHeal(
  view: Pick<View, 'onLoaded' | 'onFailed' | 'evaluate' | 'load'>,
  rollBack = rollbackUI,
): Promise<void> {
  const version = servedVersion()
  // A newer one may have taken its place meanwhile, and is watched by whoever put it there.
  if ((await pageStarts(view)) || servedVersion() !== version) return
  diagnostic('main.app', 'ERROR', 'main_ota_renderer_at_boot_rolling_back_to_bundled')
  // From this call on the app's own page is served, and the failed one is refused at the next start.
  rollBack().catch((error: unknown) =>
    diagnostic('main.app', 'ERROR', 'main_ui_rollback_failed', error),
  )
  await view.load(PAGE_URL)
}

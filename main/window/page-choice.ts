/*
 * Picks where the page comes from: a development server, the bundled build, or whatever
 * `resolveRendererLoad` settles on. The address is the same in each case, so the choice has to be
 * made before the page loads.
 */
import { diagnostic } from '../../shared/diagnostics'
import { isPackaged } from '../../shell/application'
import type { View } from '../../shell/types'
import { devMode } from '../home/home-settings'
import { resolveRendererLoad } from '../updates/page/ui-cache'
import { armOtaBootSelfHeal } from './boot-self-heal'
import { PAGE_URL, servePageFromDevServer } from './page-files'

const info = (event: string) => diagnostic('main.app', 'INFO', event)

/** Decides which build of the page is served, and answers its address. */
export function choosePage(page: View): string {
  const mode = devMode()
  // `VITE_DEV` counts only in an unpackaged app; the mode 'live' counts in both.
  const live = mode === 'live' || (!isPackaged && process.env.VITE_DEV === '1')
  if (live) {
    info('main_dev_mode_live_loading_from_http_localhost')
    servePageFromDevServer(
      process.env.VITE_RENDERER_URL ?? `http://localhost:${process.env.VITE_RENDERER_PORT ?? 5173}`,
    )
  } else if (mode === 'full') {
    info('main_dev_mode_full_using_bundled_renderer_skipping_ota_cache')
  } else {
    info('main_loading_renderer_from')
    if (resolveRendererLoad() === 'ota') void armOtaBootSelfHeal(page)
  }
  return PAGE_URL
}

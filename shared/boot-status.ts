import { englishApp } from './i18n/english'
import type { Translate } from './i18n/translate'
import type { ShellUpdateSnapshot, UiUpdateStatus } from './ipc-records'

interface BootUpdates {
  readonly shell?: Pick<ShellUpdateSnapshot, 'phase'> | null
  readonly ota?: Pick<UiUpdateStatus, 'phase'> | null
}

/** What the loading screen says of an update. Null where none is under way. */
export function deriveBootStatus(
  { shell, ota }: BootUpdates,
  t: Translate<'app'> = englishApp,
): string | null {
  // The app is about to quit: that comes before anything that its page does.
  if (shell?.phase === 'installing') return t('bootStatus.installing')
  if (ota?.phase === 'downloading') return t('bootStatus.downloading')
  if (ota?.phase === 'reloading') return t('bootStatus.finishing')
  return null
}

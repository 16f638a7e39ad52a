/** A file that was saved is nowhere to be seen in the window: a notice says where it lies. */
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { revealLabel } from '../../lib/reveal-label'
import { notify } from '../store/toasts'
import { showInFolder } from './files'

export const watchDownloads = (): (() => void) =>
  host.onDownloadEnded((name, path) => {
    const t = sharedTranslator('chat')
    if (path === null)
      return notify({ type: 'danger', title: t('browser.download.failed', { name }) })
    const where = path.split(/[\\/]/).at(-2) ?? ''
    return notify({
      type: 'success',
      title: t('browser.download.completed', { name, where }),
      actionProps: {
        children: revealLabel(),
        onClick: () => void showInFolder(path),
      },
    })
  })

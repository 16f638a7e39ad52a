import { sharedTranslator } from '../../lib/i18n'
import { host } from '../../platform/host'

/** What leads to a file's folder: only a Mac calls its own "Finder". */
export const revealLabel = (): string =>
  host.isMac()
    ? sharedTranslator('projects')('projectsView.menu.revealInFinder')
    : sharedTranslator('artifacts')('header.showInFolder')

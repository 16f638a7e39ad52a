import type { Shell, ViewOptions } from '../../shell/types'
import { accountSession } from '../account/account-session'
import { supportsInAppBrowser } from '../browser'
import { QUORL_AUTH_HOST, QUORL_CONSOLE_HOST } from '../home/quorl-urls'
import { buildOffers } from './offers'
import { pageStorage, RESTORE_SOURCE } from './page-storage'
import { codeModeValues, VEKKOTRON_SOURCE, type VekkotronValues } from './vekkotron'

/**
 * The page's storage, and the bridge that it finds. The values are made anew at each load: after a
 * switch of account the page reloads, and must not meet the old one.
 */
export const mainWindowWebPreferences = (shell: Shell, serverPort: number): ViewOptions => ({
  partition: shell.partition('app', { persistent: true }),
  startup: {
    source: `${VEKKOTRON_SOURCE};${RESTORE_SOURCE}`,
    values: () => {
      const vekkotron = {
        serverPort,
        ...codeModeValues(process.env),
        consoleOrigin: QUORL_CONSOLE_HOST,
        identityOrigin: QUORL_AUTH_HOST,
        supportsInAppBrowser: supportsInAppBrowser(shell),
        accountSession: { ...accountSession() },
        offers: { ...buildOffers() },
      } satisfies VekkotronValues
      return { ...vekkotron, pageStorage: pageStorage() }
    },
  },
})

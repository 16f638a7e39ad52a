/** The accounts and databases that the agent may use. */
import { sharedTranslator } from '../../../lib/i18n'
import { createStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { fetchDatasources, type SavedConnection } from '../../api/connections/connectors'
import { notify } from '../store/notices'

export const connections = createStore<readonly SavedConnection[]>([])

/** None where they cannot be had. */
export async function reloadConnections(): Promise<void> {
  connections.set(
    await fetchDatasources().then(
      (answer) => answer.connections,
      () => [],
    ),
  )
}

/** Tells when the app can no longer sign in to a service for the agent. */
export const watchSignIns = (): (() => void) =>
  host.onOAuthRefreshError(({ engine, permanent }) => {
    const t = sharedTranslator('app')
    notify({
      type: permanent ? 'danger' : 'warning',
      title: t(permanent ? 'oauth.reconnectNeeded' : 'oauth.refreshRetrying', { engine }),
      timeout: 0,
    })
  })

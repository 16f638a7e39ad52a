/** The accounts and databases that the agent may use: the person's own, and the organisation's. */
import { useMemo } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import {
  fetchDatasources,
  listCustomConnections,
  listDatasourceConnections,
  type SavedConnection,
} from '../../api/connections/connectors'
import { isOrgMode } from '../../lib/feature-flags'
import { toCustomConnections, toDatasourceConnections } from '../../lib/organization-connections'
import { emphasised } from '../../../lib/emphasised'
import { notify } from '../store/notices'

type Connections = readonly SavedConnection[]

const connections = createStore<Connections>([])
const datasources = createStore<Connections>([])
const customConnections = createStore<Connections>([])

const none = (): Connections => []

/** None where they cannot be had. */
export async function reloadConnections(): Promise<void> {
  const [own] = await Promise.all([
    fetchDatasources().then((answer) => answer.connections, none),
    reloadOrganization(),
  ])
  connections.set(own)
}

async function reloadOrganization(): Promise<void> {
  if (!isOrgMode()) return
  const [databases, custom] = await Promise.all([
    listDatasourceConnections().then(toDatasourceConnections, none),
    listCustomConnections().then(toCustomConnections, none),
  ])
  datasources.set(databases)
  customConnections.set(custom)
}

const isConnected = ({ status }: SavedConnection): boolean => status === 'connected'

/** All that a message may use. */
export function useConnectors(): Connections {
  const own = useStore(connections)
  const databases = useStore(datasources)
  const custom = useStore(customConnections)
  return useMemo(
    () => [...own, ...databases.filter(isConnected), ...custom.filter(isConnected)],
    [own, databases, custom],
  )
}

const LOOK_AGAIN_MS = 3000
const MOST_LOOKS = 10

/** A database that is being checked is looked at again for a while. */
export function watchPendingConnections(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let looks = 0
  const end = datasources.subscribe(() => {
    clearTimeout(timer)
    if (!datasources.get().some(({ status }) => status === 'pending')) looks = 0
    else if (looks < MOST_LOOKS) {
      looks += 1
      timer = setTimeout(() => void reloadOrganization(), LOOK_AGAIN_MS)
    }
  })
  return () => {
    clearTimeout(timer)
    end()
  }
}

/** Tells when the app can no longer sign in to a service for the agent. */
export const watchSignIns = (): (() => void) =>
  host.onOAuthRefreshError(({ engine, permanent }) => {
    const key = permanent ? 'oauth.reconnectNeeded' : 'oauth.refreshRetrying'
    notify({
      type: permanent ? 'danger' : 'warning',
      title: emphasised(
        (name) => sharedTranslator('app')(key, { engine: name }),
        <strong>{engine}</strong>,
      ),
      timeout: 0,
    })
  })

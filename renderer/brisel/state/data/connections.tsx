/** The accounts and databases that the agent may use: the person's own, and the organisation's. */
import { useMemo } from 'react'
import type { AccessMode, OAuthRefreshError } from '../../../../shared/ipc-records'
import { isCustomMcpId } from '../../../../shared/custom-mcp'
import { asRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import {
  fetchDatasources,
  listCustomConnections,
  listDatasourceConnections,
  patchConnectionAccessMode,
  retryDatasourceValidation,
  type SavedConnection,
} from '../../api/connections/connectors'
import { describeConnection } from '../../lib/connection-identity'
import { isOrgMode } from '../../lib/feature-flags'
import { toCustomConnections, toDatasourceConnections } from '../../lib/organization-connections'
import type { ConnectionRef } from '../../lib/turn/types'
import { emphasised } from '../../../lib/i18n/emphasised'
import { closeToast, notify } from '../store/toasts'

type Connections = readonly SavedConnection[]
export type DatasourceConnection = ReturnType<typeof toDatasourceConnections>[number]
export type CustomConnection = ReturnType<typeof toCustomConnections>[number]

/** The person's own. Null until the server has told them. */
export const savedConnections = createStore<Connections | null>(null)
export const datasources = createStore<readonly DatasourceConnection[]>([])
export const customConnections = createStore<readonly CustomConnection[]>([])

const look = createLatest()

/** What cannot be had stays as it was. */
export async function reloadConnections(): Promise<void> {
  const isLatest = look()
  const [own, databases, custom] = await Promise.all([
    fetchDatasources().catch(() => null),
    isOrgMode() ? listDatasourceConnections().catch(() => null) : null,
    isOrgMode() ? listCustomConnections().catch(() => null) : null,
  ])
  if (!isLatest()) return
  if (own) savedConnections.set(own.connections.map(withLostLogin))
  if (databases) datasources.set(toDatasourceConnections(databases).map(withCheck))
  if (custom) customConnections.set(toCustomConnections(custom))
}

/** Screens that list connections hear of it, too. */
export const connectionsChanged = (): void => {
  window.dispatchEvent(new Event('vekko:connections-changed'))
}

/** What the agent may do with the tools of a connection. */
export async function setToolAccess(connection: ConnectionRef, mode: AccessMode): Promise<void> {
  const { engine, name } = connection
  await patchConnectionAccessMode(engine, name, mode)
  const changed = savedConnections
    .get()
    ?.map((one) =>
      one.engine === engine && one.name === name ? { ...one, access_mode: mode } : one,
    )
  if (changed) savedConnections.set(changed)
}

/** What the server said of a database that it was asked to check again. Its list leaves that out. */
interface Check {
  readonly code: string
  readonly revision: unknown
  readonly updatedAt: string
}
const checks = new Map<string, Check>()

function withCheck(connection: DatasourceConnection): DatasourceConnection {
  const check = checks.get(connection.datasourceId)
  const isCurrent =
    connection.status === 'failed' &&
    check?.revision === connection.revision &&
    check?.updatedAt === (connection.updatedAt ?? '')
  return check && isCurrent ? { ...connection, validationCode: check.code } : connection
}

export async function retryDatasource(id: string): Promise<void> {
  const answer = await retryDatasourceValidation(id)
  const { validation_code, revision, updated_at, created_at } = asRecord(answer)
  const code = textOf(validation_code)
  const updatedAt = textOf(updated_at) || textOf(created_at)
  if (code) checks.set(id, { code, revision, updatedAt })
  else checks.delete(id)
  await reloadConnections()
}

const isConnected = ({ status }: { readonly status: string }): boolean => status === 'connected'
const NONE: Connections = []

/** All that a message may use. */
export function useConnectors(): Connections {
  const own = useStore(savedConnections) ?? NONE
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
      timer = setTimeout(() => void reloadConnections(), LOOK_AGAIN_MS)
    }
  })
  return () => {
    clearTimeout(timer)
    end()
  }
}

/** Of an added server the app tells the label in place of the engine. Its name is enough. */
const noticeOf = ({ engine, name }: ConnectionRef): string =>
  `sign-in ${isCustomMcpId(name) ? '' : engine} ${name}`

/** Tells when the app can no longer sign in to a service for the agent. */
export function watchSignIns(): () => void {
  const end = host.onOAuthRefreshError((notice) => {
    tellOfSignIn(notice)
    // It is told, and no page that opens later has to.
    void host.takeOAuthRefreshErrors()
  })
  void host.takeOAuthRefreshErrors().then((missed) => missed.forEach(tellOfSignIn))
  return end
}

/** As the list of connections calls it. Of an added server, the notice itself tells the name. */
function titleOf({ engine, name }: ConnectionRef): string {
  if (isCustomMcpId(name)) return engine
  const known = savedConnections.get()?.find((one) => one.engine === engine && one.name === name)
  return describeConnection(known ?? { engine }).title
}

function tellOfSignIn({ engine, name, permanent }: OAuthRefreshError): void {
  const key = permanent ? 'oauth.reconnectNeeded' : 'oauth.refreshRetrying'
  notify({
    id: noticeOf({ engine, name }),
    type: permanent ? 'danger' : 'warning',
    title: emphasised(
      (name) => sharedTranslator('app')(key, { engine: name }),
      <strong>{titleOf({ engine, name })}</strong>,
    ),
    timeout: 0,
  })
  if (!permanent) return
  if (isCustomMcpId(name)) lostLogins.add(name)
  connectionsChanged()
}

/** Added servers whose login was refused. Only the app hears of it, and not the server with the list. */
const lostLogins = new Set<string>()

const withLostLogin = (connection: SavedConnection): SavedConnection =>
  lostLogins.has(connection.name) ? { ...connection, status: 'needs_reconnect' } : connection

/** The app signs in again, or need not any more. */
export function signInSettled(connection: ConnectionRef): void {
  lostLogins.delete(connection.name)
  closeToast(noticeOf(connection))
}

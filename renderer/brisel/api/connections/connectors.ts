import type { AccessMode, PostResult } from '../../../../shared/ipc-records'
import { asRecord, isRecord, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { host, unlessAborted } from '../../../platform/host'
import { isOrgMode } from '../../lib/feature-flags'
import { shaped, type Shaped } from '../../lib/records'
import {
  apiJson,
  apiRecord,
  requireOrgMode,
  route,
  sending,
  whenRefused,
  withQuery,
  type ApiRequest,
} from '../core'
import { unwrapBridgeResult } from '../publishing/publishing'

// --- Saved connections ----------------------------------------------------------------------

const CONNECTION = {
  slug: 'text',
  user_label: 'text',
  display_name: 'text',
  displayName: 'text',
  label: 'text',
  status: 'text',
  method: 'text',
  access_mode: 'text',
  managed: 'flag',
  shared: 'flag',
  custom: 'flag',
  logo_color: 'text',
  /** Stored secrets come back as a mark that stands for them. */
  fields: 'record',
  /** The fields that hold secrets. */
  secureKeys: 'texts',
  updatedAt: 'text',
  createdAt: 'text',
} as const

/** An account or database that the agent may use: an engine, and the person's name for it. */
export type SavedConnection = Shaped<typeof CONNECTION> & {
  readonly engine: string
  readonly name: string
}

/** Lists and details write the names of times differently. */
export const readConnection = ({
  updated_at,
  created_at,
  ...connection
}: JsonRecord): SavedConnection => ({
  ...shaped(
    { updatedAt: updated_at ?? undefined, createdAt: created_at ?? undefined, ...connection },
    CONNECTION,
  ),
  engine: textOf(connection['engine']),
  name: textOf(connection['name']),
})

const connectionOf = (engine: string, name: string): string =>
  route`/connectors/connections/${engine}/${name}`

export async function fetchDatasources(): Promise<{
  readonly connections: readonly SavedConnection[]
}> {
  const connections = recordsOf(await apiJson('/connectors/connections/')).map(readConnection)
  return { connections: connections.filter(({ engine }) => engine !== '') }
}

export const fetchSavedConnection = async (
  engine: string,
  name: string,
): Promise<SavedConnection> => readConnection(await apiRecord(connectionOf(engine, name)))

export const deleteDatasource = (engine: string, name: string): Promise<unknown> =>
  apiJson(connectionOf(engine, name), { method: 'DELETE' })

/** On the desktop the main process keeps the choice with the connection's secrets. */
export async function patchConnectionAccessMode(
  engine: string,
  name: string,
  mode: AccessMode,
): Promise<unknown> {
  const answer = isOrgMode() ? null : await host.setConnectionAccessMode(engine, name, mode)
  if (!answer) {
    const body = sending('PATCH', { access_mode: mode })
    return apiJson(`${connectionOf(engine, name)}/access-mode`, body)
  }
  if (!answer.ok) throw new Error(answer.reason || 'Could not change tool access.')
  return answer
}

/** A file or page that the person picked, with the `projects` that may use it. */
export type PickedFile = JsonRecord

export async function savePickedFiles(
  engine: string,
  name: string,
  files: readonly PickedFile[],
): Promise<readonly PickedFile[]> {
  const path = `${connectionOf(engine, name)}/picked-files`
  return recordsOf((await apiRecord(path, sending('PATCH', { files })))['files'])
}

/** Takes a file away from one project. */
export const deletePickedFile = (
  engine: string,
  name: string,
  fileId: string,
  project: string,
): Promise<unknown> => {
  const path = connectionOf(engine, name) + route`/picked-files/${fileId}`
  return apiJson(withQuery(path, { project }), { method: 'DELETE' })
}

// --- Notion ---------------------------------------------------------------------------------

interface Giving {
  readonly signal?: AbortSignal
}

/** The main process asks where it can, since it can prove that the app asks. Else the page does. */
async function callBridgeFirst(
  to: string,
  body: object,
  ask: () => Promise<PostResult | null>,
  { signal }: Giving,
): Promise<unknown> {
  signal?.throwIfAborted()
  const answer = isOrgMode() ? null : await unlessAborted(ask(), signal)
  if (answer) return (await unwrapBridgeResult(answer, to)).data
  return apiJson(to, { ...sending('POST', body), signal })
}

export async function searchNotionPages(
  name: string,
  query: string,
  options: Giving = {},
): Promise<readonly JsonRecord[]> {
  const ask = () => host.notionSearchPages(name, query)
  const found = await callBridgeFirst('/connectors/notion/search', { name, query }, ask, options)
  return isRecord(found) ? recordsOf(found['results']) : []
}

/** @param page its id or address */
export async function fetchNotionPage(
  name: string,
  page: string,
  options: Giving = {},
): Promise<{ readonly text: string; readonly truncated: boolean }> {
  const ask = () => host.notionFetchPage(name, page)
  const answer = await callBridgeFirst('/connectors/notion/fetch', { name, page }, ask, options)
  const { text, truncated } = asRecord(answer)
  return { text: textOf(text), truncated: truncated === true }
}

// --- The catalogue --------------------------------------------------------------------------

const CONNECTOR = {
  label: 'text',
  description: 'text',
  category: 'text',
  aliases: 'texts',
  logo: 'text',
  logo_url: 'text',
  logo_color: 'text',
  custom: 'flag',
  featured: 'flag',
  cloud_available: 'flag',
  needs_rebuild: 'flag',
  /** What should be known before it is connected. */
  notice: 'said',
  /** What has to be filled in to connect. */
  form: 'record',
} as const

/** A service that can be connected. */
export type ConnectorEntry = Shaped<typeof CONNECTOR> & { readonly id: string }

const readConnector = (entry: JsonRecord): ConnectorEntry => ({
  ...shaped(entry, CONNECTOR),
  id: textOf(entry['id']),
})

export async function fetchConnectors({ includeUnavailable = false } = {}): Promise<
  readonly ConnectorEntry[]
> {
  const query = { include_unavailable: includeUnavailable || undefined }
  const answer = await apiJson(withQuery('/connectors/specs', query))
  return recordsOf(answer)
    .map(readConnector)
    .filter(({ id }) => id !== '')
}

export const fetchConnector = async (id: string): Promise<ConnectorEntry> =>
  readConnector(await apiRecord(route`/connectors/specs/${id}`))

/** A server without the route lets everybody build one. */
export const fetchCanBuildCustomConnector = (): Promise<boolean> =>
  whenRefused([404], {}, apiJson('/connectors/specs/custom-availability')).then(
    (answer) => !isRecord(answer) || answer['can_build'] !== false,
    () => false,
  )

export const saveConnectorDraft = (spec: JsonRecord): Promise<JsonRecord> =>
  apiRecord('/connectors/custom', sending('POST', spec))

/** Whether a draft of the agent was saved. Null when that cannot be told. */
export const fetchConnectorDraftSaved = (id: string): Promise<boolean | null> =>
  whenRefused([404], null, fetchConnector(id)).then(
    (entry) => entry?.custom === true,
    () => null,
  )

// --- What an organisation's server keeps ----------------------------------------------------

const CLOUD_DATASOURCES_ROUTE = '/connectors/datasources/'
const CUSTOM_CONNECTIONS_ROUTE = '/connectors/custom-connections/'

/** @param feature begins the refusal, as "Custom connections" */
async function askOrganization(
  feature: string,
  path: string,
  request?: ApiRequest,
): Promise<unknown> {
  requireOrgMode(feature)
  return apiJson(path, request)
}

const cloudDatasource = (id: string): string => CLOUD_DATASOURCES_ROUTE + encodeURIComponent(id)

export const listDatasourceConnections = async (): Promise<readonly JsonRecord[]> =>
  recordsOf(await askOrganization('Cloud database connections', CLOUD_DATASOURCES_ROUTE))

export const createDatasourceConnection = (connection: JsonRecord): Promise<unknown> => {
  const feature = 'Connecting a cloud database'
  return askOrganization(feature, CLOUD_DATASOURCES_ROUTE, sending('POST', connection))
}

/** @param revision the one that the changes were made to: a newer one refuses them */
export const editDatasourceConnection = (
  id: string,
  changes: JsonRecord,
  revision: unknown,
): Promise<unknown> => {
  const body = sending('PATCH', { ...changes, expected_revision: revision })
  return askOrganization('Editing a cloud database connection', cloudDatasource(id), body)
}

export const deleteDatasourceConnection = (id: string): Promise<unknown> => {
  const feature = 'Removing a cloud database connection'
  return askOrganization(feature, cloudDatasource(id), { method: 'DELETE' })
}

export const retryDatasourceValidation = (id: string): Promise<unknown> => {
  const path = `${cloudDatasource(id)}/validation-retry`
  return askOrganization('Retrying a cloud database connection', path, { method: 'POST' })
}

export const connectCustomConnector = (id: string, connection: JsonRecord): Promise<unknown> => {
  const path = route`/connectors/custom/${id}/connect`
  return askOrganization('Connecting a custom connector', path, sending('POST', connection))
}

export const listCustomConnections = async (): Promise<readonly JsonRecord[]> =>
  recordsOf(await askOrganization('Custom connections', CUSTOM_CONNECTIONS_ROUTE))

export const deleteCustomConnection = (id: string): Promise<unknown> => {
  const path = CUSTOM_CONNECTIONS_ROUTE + encodeURIComponent(id)
  return askOrganization('Removing a custom connection', path, { method: 'DELETE' })
}

/*
 * Sends the SharePoint calls for saving a connection, browsing its libraries and folders and
 * importing files, and reduces each answer to what callers use. All of them go through
 * sharePointRequest, so a server without these routes gives one recognisable error. Creating and
 * editing share one body, while editing and listing find the connection by the name in the path.
 * Nothing is remembered between calls: the caller hands the cursor of one page back to get the
 * next.
 */
import { asList, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { readConnection, type SavedConnection } from './connectors'
import { ApiError, apiRecord, route, sending, withQuery, type ApiRequest } from '../core'

export const SHAREPOINT_UNAVAILABLE_MESSAGE = 'Update Brisel to use SharePoint.'

/** Tells a server that has no such routes from one that misses what was asked for. */
async function sharePointRequest(path: string, request?: ApiRequest): Promise<JsonRecord> {
  try {
    return await apiRecord(path, request)
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    const { status, message } = error
    // Only the exact text "Not Found" marks a missing route. A 404 with any other message is about
    // the thing asked for and passes through unchanged, as do other refusals.
    if (status !== 405 && !(status === 404 && message === 'Not Found')) throw error
    const code = 'sharepoint_unavailable'
    throw new ApiError(SHAREPOINT_UNAVAILABLE_MESSAGE, { status, code })
  }
}

export interface SharePointFields {
  readonly userLabel?: string
  readonly tenantId: string
  readonly clientId: string
  readonly clientSecret: string
  /** One address a line, as typed. */
  readonly siteUrls: string
}

/**
 * An empty label becomes undefined instead of an empty text. The site addresses stay one text with
 * their line breaks, not split here.
 */
const connectionBody = (fields: SharePointFields): object => ({
  user_label: fields.userLabel || undefined,
  tenant_id: fields.tenantId,
  client_id: fields.clientId,
  client_secret: fields.clientSecret,
  site_urls: fields.siteUrls,
})

export const createSharePointConnection = ({
  name,
  ...fields
}: SharePointFields & { readonly name: string }): Promise<SavedConnection> => {
  const body = { name, ...connectionBody(fields) }
  return sharePointRequest('/connectors/sharepoint/connections', sending('POST', body)).then(
    readConnection,
  )
}

/**
 * The route tag encodes the name, so a slash cannot add a path segment: "a/b" becomes "a%2Fb".
 */
const connectionOf = (name: string): string => route`/connectors/sharepoint/connections/${name}`

export const editSharePointConnection = (
  name: string,
  fields: SharePointFields,
): Promise<SavedConnection> =>
  sharePointRequest(connectionOf(name), sending('PUT', connectionBody(fields))).then(readConnection)

export async function listSharePointLibraries(
  name: string,
  site: string,
): Promise<{ readonly libraries: readonly JsonRecord[] }> {
  const path = withQuery(`${connectionOf(name)}/libraries`, { site })
  return { libraries: recordsOf((await sharePointRequest(path))['libraries']) }
}

/** One page of a folder. `cursor` is empty on the last one. */
export async function listSharePointChildren(
  name: string,
  folder: {
    readonly site: string
    readonly driveId: string
    readonly itemId?: string
    readonly cursor?: string | null
  },
): Promise<{ readonly items: readonly JsonRecord[]; readonly cursor: string }> {
  const { site, driveId, itemId = 'root', cursor } = folder
  // A null or empty cursor is left out of the query, which asks for the first page. Callers must
  // therefore stop at the empty cursor of the last page, or they start over.
  const query = { site, drive_id: driveId, item_id: itemId, cursor: cursor || undefined }
  const answer = await sharePointRequest(withQuery(`${connectionOf(name)}/children`, query))
  return { items: recordsOf(answer['items']), cursor: textOf(answer['cursor']) }
}

/** Copies files into a project. */
export async function importSharePointFiles(
  projectName: string,
  files: {
    readonly connection: string
    readonly site: string
    readonly driveId: string
    readonly folder?: string
    readonly itemIds: readonly string[]
  },
): Promise<{ readonly imported: readonly unknown[]; readonly skipped: readonly JsonRecord[] }> {
  const { connection, site, driveId, folder = '', itemIds } = files
  const body = { connection, site, drive_id: driveId, folder, item_ids: itemIds }
  const path = route`/projects/${projectName}/files/import/sharepoint`
  const { imported, skipped } = await sharePointRequest(path, sending('POST', body))
  // Entries of skipped that are not records are dropped, while those of imported stay unknown and
  // need a check before use.
  return { imported: asList(imported), skipped: recordsOf(skipped) }
}

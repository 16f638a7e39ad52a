/** Files and pages of connected services that people picked, each with the projects that may use it. */
import { parseJson, recordsOf, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf, readable } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import {
  deletePickedFile,
  fetchDatasources,
  fetchSavedConnection,
  type PickedFile,
  type SavedConnection,
} from '../../api/connections/connectors'
import { connectionsChanged } from '../data/connections'
import { connectInNewWindow } from './connect-in-window'

/** A service whose files are picked one by one. */
export interface FileService {
  readonly engine: 'google_drive' | 'notion'
  readonly label: string
}
const texts = () => sharedTranslator('library')

export const GOOGLE_DRIVE: FileService = { engine: 'google_drive', label: 'Google Drive' }
export const NOTION: FileService = { engine: 'notion', label: 'Notion' }

/** None where they cannot be had. */
export const connectionsOf = ({ engine }: FileService): Promise<readonly SavedConnection[]> =>
  fetchDatasources().then(
    ({ connections }) => connections.filter((one) => one.engine === engine),
    () => [],
  )

/** Throws with words for the person, unless they changed their mind or began another sign-in. */
export async function connectFileService({ engine, label }: FileService): Promise<void> {
  if (host.isDesktop) {
    const answer = await host.oauthConnect({ engine, name: '' })
    if (!answer.ok && answer.reason === 'cancelled') return
    if (!answer.ok)
      throw new Error(readable(answer.reason, texts()('connectFailures.connect', { name: label })))
  } else await connectInNewWindow(engine, label)
  connectionsChanged()
}

export type ProjectFile = PickedFile & { readonly _connectionName: string }

/** What a project has of a service. A connection that cannot be read adds nothing. */
export async function pickedFilesOfProject(
  service: FileService,
  project: string,
): Promise<readonly ProjectFile[]> {
  const connections = await connectionsOf(service)
  const lists = connections.map(async ({ engine, name }) => {
    const { fields } = await fetchSavedConnection(engine, name)
    const files = recordsOf(parseJson(textOf(fields?.['_picked_files'])))
    return files
      .filter(({ projects }) => Array.isArray(projects) && projects.includes(project))
      .map((file) => ({ ...file, _connectionName: name }))
  })
  return (await Promise.all(lists.map((list) => list.catch(() => [])))).flat()
}

type Removal = { readonly ok: true } | { readonly ok: false; readonly reason: string }

export async function removeFromProject(
  { engine, label }: FileService,
  file: { readonly id: string; readonly connection: string; readonly project: string },
): Promise<Removal> {
  if (!file.connection)
    return { ok: false, reason: texts()('connectFailures.notConnected', { name: label }) }
  try {
    await deletePickedFile(engine, file.connection, file.id, file.project)
    return { ok: true }
  } catch (error) {
    const what = engine === 'notion' ? 'removePage' : 'removeFile'
    return { ok: false, reason: messageOf(error, texts()(`connectFailures.${what}`)) }
  }
}

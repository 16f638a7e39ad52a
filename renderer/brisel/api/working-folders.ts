/** What the agent may use for a task besides its project. */
import { recordsOf } from '../../../shared/json'
import { shaped, type Shaped } from '../lib/records'
import { apiJson, apiRecord, route, sending } from './core'
import { readFileListing, type FileListing } from './projects'

/**
 * Each listed folder is read against these four fields, three texts and one flag. `as const` keeps
 * 'text' and 'flag' as literal types, which ConversationFolder is derived from, so a field added
 * here reaches the type too.
 */
const FOLDER = { id: 'text', name: 'text', path: 'text', available: 'flag' } as const
export type ConversationFolder = Shaped<typeof FOLDER>

/**
 * The answer's `folders` is untyped, so it passes through recordsOf and shaped before a caller
 * sees it.
 */
export async function listConversationFolders(
  id: string,
): Promise<{ readonly folders: readonly ConversationFolder[] }> {
  const { folders } = await apiRecord(route`/conversations/${id}/folders`)
  return { folders: recordsOf(folders).map((folder) => shaped(folder, FOLDER)) }
}

export const addConversationFolder = (id: string, path: string): Promise<unknown> =>
  apiJson(route`/conversations/${id}/folders`, sending('POST', { path }))

/**
 * Takes the folder's `id` from the listing, not the path it was added with.
 */
export const removeConversationFolder = (id: string, folderId: string): Promise<unknown> =>
  apiJson(route`/conversations/${id}/folders/${folderId}`, { method: 'DELETE' })

export const listConversationFolderFiles = async (
  id: string,
  folderId: string,
): Promise<FileListing> =>
  readFileListing(await apiRecord(route`/conversations/${id}/folders/${folderId}/files`))

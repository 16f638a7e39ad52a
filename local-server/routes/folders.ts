import { randomUUID } from 'node:crypto'
import { basename, isAbsolute } from 'node:path'
import { asText } from '../../shared/json'
import { isFolder } from '../../node/files'
import { json, notFound, refuse } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Stores } from '../stores'
import { listFolder } from '../store/folder-listing'

/** Folders of the person's own that a task may work in. They stay where they are. */
export const folderRoutes = ({ conversations }: Stores) => {
  const foldersOf = (id: string) => conversations.get(id)?.folders

  return [
    route('GET /conversations/{id}/folders', async ({ params: { id = '' } }) => {
      const folders = foldersOf(id)
      if (!folders) return notFound('This task')
      const shown = folders.map(async (folder) => ({
        ...folder,
        available: await isFolder(asText(folder.path)),
      }))
      return json({ folders: await Promise.all(shown) })
    }),
    route('POST /conversations/{id}/folders', async ({ params: { id = '' }, json: body }) => {
      const path = asText((await body()).path)
      const folders = foldersOf(id)
      if (!folders) return notFound('This task')
      if (!isAbsolute(path) || !(await isFolder(path))) {
        return refuse(400, 'This folder cannot be found.')
      }
      const known = folders.find((folder) => folder.path === path)
      if (known) return json({ ...known, available: true })
      const folder = { id: randomUUID(), name: basename(path) || path, path }
      await conversations.update(id, { folders: [...folders, folder] })
      return json({ ...folder, available: true })
    }),
    route('DELETE /conversations/{id}/folders/{folder}', async ({ params }) => {
      const { id = '', folder = '' } = params
      const folders = foldersOf(id)
      if (!folders?.some((known) => known.id === folder)) return notFound('This folder')
      await conversations.update(id, { folders: folders.filter((known) => known.id !== folder) })
      return json({ status: 'deleted', id: folder })
    }),
    route('GET /conversations/{id}/folders/{folder}/files', async ({ params }) => {
      const { id = '', folder = '' } = params
      const found = foldersOf(id)?.find((known) => known.id === folder)
      return found ? json(await listFolder(asText(found.path))) : notFound('This folder')
    }),
  ]
}

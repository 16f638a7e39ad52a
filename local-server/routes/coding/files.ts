import type { Coding } from '../../coding/coding'
import {
  entriesOf,
  filesToMention,
  folderIn,
  linesOfFile,
  searchFolder,
} from '../../workbench/tools/view-files'
import { localeIn } from '../../agent/texts/texts'
import { items, taskRoute } from './coding-route'

const WINDOW_LINES = 200

/** The files of a task's working copy, for people who look into it. */
export const fileRoutes = (coding: Coding) => [
  taskRoute(coding, 'GET /workspace/files', async (task, { query }) =>
    items(await filesToMention(task.session(), query.get('query') ?? '')),
  ),

  taskRoute(coding, 'GET /workspace/resources', (task) => {
    const ready = task.session().workspaces.filter((folder) => folder.workspace_path !== '')
    return items(ready.map(({ folder_id: id, folder_name: name }) => ({ id, name })))
  }),

  taskRoute(coding, 'GET /workspace/entries', async (task, { query }) => {
    const folder = folderIn(task.session(), query.get('resourceId'))
    return items(await entriesOf(task.session(), folder, query.get('path') ?? ''))
  }),

  taskRoute(coding, 'GET /workspace/file', async (task, call) => {
    const { query } = call
    const folder = folderIn(task.session(), query.get('resourceId'))
    const first = Number(query.get('lineStart')) || 1
    const last = Number(query.get('lineEnd')) || first + WINDOW_LINES - 1
    const path = query.get('path') ?? ''
    return await linesOfFile(task.session(), folder, path, [first, last], localeIn(call))
  }),

  taskRoute(coding, 'GET /workspace/search', async (task, { query }) => {
    const folder = folderIn(task.session(), query.get('resourceId'))
    return items(await searchFolder(folder, query.get('query') ?? ''))
  }),
]

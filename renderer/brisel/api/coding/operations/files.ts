import { all, flag, itemsOf, maybe, number, recordOf, text } from '../../readers'
import { ask } from '../request'

const readResource = recordOf({ id: text, name: text })
/** One of the folders that a task works in. */
export type WorkspaceResource = ReturnType<typeof readResource>

const readEntry = recordOf({ name: text, path: text, kind: text, resource_id: text })
export type WorkspaceEntry = ReturnType<typeof readEntry>

const PLACE = { resource_id: text, resource_name: text, path: text } as const
const readFileWindow = recordOf({
  ...PLACE,
  ...all(text, 'name', 'content', 'content_hash'),
  ...all(number, 'line_start', 'line_end', 'line_count'),
  truncated: flag,
})
/** Some lines of a file, counted from 1. */
export type WorkspaceFileWindow = ReturnType<typeof readFileWindow>

const readHit = recordOf({ ...PLACE, line: maybe(number), preview: maybe(text) })
export type WorkspaceSearchHit = ReturnType<typeof readHit>

/** The working copy of a task, as people look into it. Paths begin at the folder that they lie in. */
export const workspaceFilesApi = {
  resources: (id: string) =>
    ask(itemsOf(readResource), 'GET /sessions/{id}/workspace/resources', { id }),
  /** @param path empty for the folder itself */
  entries: (id: string, resourceId: string, path: string) =>
    ask(itemsOf(readEntry), 'GET /sessions/{id}/workspace/entries', { id }, { resourceId, path }),
  file: (
    id: string,
    resourceId: string,
    path: string,
    [lineStart, lineEnd]: readonly [number, number],
  ) => {
    const query = { resourceId, path, lineStart, lineEnd }
    return ask(readFileWindow, 'GET /sessions/{id}/workspace/file', { id }, query)
  },
  search: (id: string, query: string, resourceId: string | undefined) =>
    ask(itemsOf(readHit), 'GET /sessions/{id}/workspace/search', { id }, { query, resourceId }),
}

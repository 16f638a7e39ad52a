import { route, withQuery } from '../../core'
import { flag, itemsOf, maybe, number, recordOf, text } from '../records/fields'
import { codingRequest } from '../request'

const readResource = recordOf({ id: text, name: text })
/** One of the folders that a task works in. */
export type WorkspaceResource = ReturnType<typeof readResource>

const readEntry = recordOf({ name: text, path: text, kind: text, resource_id: text })
export type WorkspaceEntry = ReturnType<typeof readEntry>

const readFileWindow = recordOf({
  resource_id: text,
  resource_name: text,
  path: text,
  name: text,
  content: text,
  line_start: number,
  line_end: number,
  line_count: number,
  truncated: flag,
  content_hash: text,
})
/** Some lines of a file, counted from 1. */
export type WorkspaceFileWindow = ReturnType<typeof readFileWindow>

const readHit = recordOf({
  resource_id: text,
  resource_name: text,
  path: text,
  line: maybe(number),
  preview: maybe(text),
})
export type WorkspaceSearchHit = ReturnType<typeof readHit>

const read = (id: string, what: string, query: Parameters<typeof withQuery>[1] = {}) =>
  codingRequest(withQuery(route`/sessions/${id}/workspace/${what}`, query))

/** The working copy of a task, as people look into it. Paths begin at the folder that they lie in. */
export const workspaceFilesApi = {
  resources: async (id: string): Promise<readonly WorkspaceResource[]> =>
    itemsOf(readResource)(await read(id, 'resources')),
  /** @param path empty for the folder itself */
  entries: async (
    id: string,
    resourceId: string,
    path: string,
  ): Promise<readonly WorkspaceEntry[]> =>
    itemsOf(readEntry)(await read(id, 'entries', { resourceId, path })),
  file: async (
    id: string,
    resourceId: string,
    path: string,
    [lineStart, lineEnd]: readonly [number, number],
  ): Promise<WorkspaceFileWindow> =>
    readFileWindow(await read(id, 'file', { resourceId, path, lineStart, lineEnd })),
  search: async (
    id: string,
    query: string,
    resourceId: string | undefined,
  ): Promise<readonly WorkspaceSearchHit[]> =>
    itemsOf(readHit)(await read(id, 'search', { query, resourceId })),
}

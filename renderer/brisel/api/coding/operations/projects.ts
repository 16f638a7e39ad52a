/*
 * Turns calls about code projects into requests to the server. Every operation hands `ask` a
 * reader for the answer, a route with placeholders and the values that fill them, and some add a
 * query or a body. The readers decide the type that the caller gets, so a route and its reader
 * have to change together. Nothing is kept between calls: paging, project ids and the choice of a
 * connection belong to the caller.
 */
import { asRecord } from '../../../../../shared/json'
import { readComputer } from '../records/computers'
import { flag, itemsOf, listOf, maybe, number, raw, recordOf, text, textItems } from '../../readers'
import {
  readAvailability,
  readGitHubRepository,
  readPlaybook,
  readProject,
  readRepositoryStatus,
  readResource,
} from '../records/projects'
import { readChangedFiles } from '../records/review'
import { readSourceContext, readWorkItem } from '../records/session'
import { ask } from '../request'

/**
 * `next_page` may be missing, and then there is no number to hand back to `githubRepositories` as
 * its `page`.
 */
const readRepositoryPage = recordOf({
  items: listOf(readGitHubRepository),
  next_page: maybe(number),
})
const readFolder = recordOf({
  folder: recordOf({ id: text, name: text, path: text, base_branch: maybe(text) }),
  inspection: recordOf({ exists: flag, is_directory: flag }),
  base_branch_available: flag,
})
/**
 * Resource and availability come as a pair in one row, so a caller need not match them by
 * `resource_id`.
 */
const readAvailable = recordOf({ resource: readResource, availability: readAvailability })
/**
 * Read as a record because `itemsOf` would give the list alone and lose `incomplete`, which
 * belongs to the whole search.
 */
const readWorkItems = recordOf({ incomplete: flag, items: listOf(readWorkItem) })

/**
 * Field names are in snake case because the object goes out as the body unchanged.
 * `connection_name` may be null but may not be left out.
 */
interface LinkRequest {
  readonly provider: string
  readonly kind: string
  readonly url: string
  readonly connection_name: string | null
}

interface WorkItemSearch {
  readonly provider: string
  readonly query: string
  readonly connection_name: string | null
  readonly limit: number
}

/** Code projects, their repositories and the work that their tasks are about. */
export const projectOperations = {
  projects: () => ask(itemsOf(readProject), 'GET /projects', {}),
  project: (id: string) => ask(readProject, 'GET /projects/{id}', { id }),
  createProject: (project: object) => ask(readProject, 'POST /projects', {}, project),
  updateProject: (id: string, changes: object) =>
    ask(readProject, 'PATCH /projects/{id}', { id }, changes),
  // Answers to deletions go through `raw`, so callers get no project record back.
  deleteProject: (id: string) => ask(raw, 'DELETE /projects/{id}', { id }),
  projectFolders: (id: string) => ask(itemsOf(readFolder), 'GET /projects/{id}/folders', { id }),
  projectResources: (id: string) =>
    ask(itemsOf(readAvailable), 'GET /projects/{id}/resources', { id }),
  // Without further arguments the query holds an empty list and an undefined `engineId`. The query
  // keys here are in camel case, while `githubRepositories` sends `connection_name`; the spelling
  // is part of each route.
  projectComputers: (id: string, resourceIds: readonly string[] = [], engineId?: string) => {
    const query = { resourceId: resourceIds, engineId }
    return ask(itemsOf(readComputer), 'GET /projects/{id}/computers', { id }, query)
  },
  repositoryStatus: (id: string) =>
    ask(itemsOf(readRepositoryStatus), 'GET /projects/{id}/repository-status', { id }),
  repositoryBranches: (id: string, resource: string) => {
    const route = 'GET /projects/{id}/repositories/{resource}/branches'
    return ask(textItems, route, { id, resource })
  },
  repositoryDiff: (id: string, resource: string) =>
    ask(readChangedFiles, 'GET /projects/{id}/repositories/{resource}/diff', { id, resource }),
  /** Answers with the resource as the server understands it. */
  resolveLocalResource: (resource: object) =>
    ask(readResource, 'POST /project-resources/inspect', {}, resource),
  // Rows are read with `asRecord` alone, so their fields stay untyped and the caller has to check
  // those it uses.
  integrations: (id: string) => ask(itemsOf(asRecord), 'GET /projects/{id}/integrations', { id }),
  // Pages count from 1, the default. For more, pass the `next_page` of the last answer.
  githubRepositories: (connectionName: string, page = 1) => {
    const query = { connection_name: connectionName, page }
    return ask(readRepositoryPage, 'GET /github/repositories', {}, query)
  },
  // Null picks the route that needs no project: null posts to `/source-context`, while `p1` fills
  // `/projects/{id}/source-context`. Only null does this; an empty string still takes the project
  // route. The key has the same name as the imported reader, but a key declares no variable, so
  // the name inside the function is still the reader.
  readSourceContext: (id: string | null, link: LinkRequest) =>
    id === null
      ? ask(readSourceContext, 'POST /source-context', {}, link)
      : ask(readSourceContext, 'POST /projects/{id}/source-context', { id }, link),
  // Chooses its route by a null id as `readSourceContext` does. Both routes share one reader, so
  // the result has the same type either way.
  searchWorkItems: (id: string | null, search: WorkItemSearch) =>
    id === null
      ? ask(readWorkItems, 'POST /work-items/search', {}, search)
      : ask(readWorkItems, 'POST /projects/{id}/work-items/search', { id }, search),
  playbook: (id: string) => ask(readPlaybook, 'GET /projects/{id}/playbook', { id }),
  configurePlaybook: (id: string, repository: string, branch: string) =>
    ask(readPlaybook, 'POST /projects/{id}/playbook', { id }, { repository, branch }),
  removePlaybook: (id: string) => ask(raw, 'DELETE /projects/{id}/playbook', { id }),
  // Refreshing and applying are separate requests. Both answer with the full playbook status,
  // which can replace the one that the caller holds.
  refreshPlaybook: (id: string) =>
    ask(readPlaybook, 'POST /projects/{id}/playbook/refresh', { id }),
  applyPlaybook: (id: string) => ask(readPlaybook, 'POST /projects/{id}/playbook/apply', { id }),
  // The list is sent as `enabled_paths`, also when it is empty.
  setPlaybookItems: (id: string, paths: readonly string[]) =>
    ask(readPlaybook, 'POST /projects/{id}/playbook/items', { id }, { enabled_paths: paths }),
}

import { asRecord, type JsonRecord } from '../../../../../shared/json'
import { route, sending, withQuery } from '../../core'
import { readComputer, readInspection, type CodeComputer } from '../records/computers'
import { flag, itemsOf, listOf, maybe, number, recordOf, text, texts } from '../records/fields'
import {
  readAvailability,
  readGitHubRepository,
  readPlaybook,
  readProject,
  readRepositoryStatus,
  readResource,
  readWorkItem,
  type CodeProject,
  type CodeProjectResource,
  type PlaybookStatus,
  type RepositoryStatus,
} from '../records/projects'
import { readDiffFile, type CodeDiffFile } from '../records/review'
import { readSourceContext, type SourceContext } from '../records/session'
import { codingRequest } from '../request'

const readRepositoryPage = recordOf({
  items: listOf(readGitHubRepository),
  next_page: maybe(number),
})
const readFolder = recordOf({
  folder: recordOf({ id: text, name: text, path: text, base_branch: maybe(text) }),
  inspection: readInspection,
  base_branch_available: flag,
})
const readAvailable = recordOf({ resource: readResource, availability: readAvailability })
const readBranches = recordOf({ items: texts })
const readFiles = recordOf({ files: listOf(readDiffFile) })
const readWorkItems = recordOf({ incomplete: flag, items: listOf(readWorkItem) })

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

/** Some things can be asked for a project, or for none. */
const inProject = (projectId: string | null, path: string): string =>
  projectId === null ? path : route`/projects/${projectId}` + path

/** Code projects, their repositories and the work that their tasks are about. */
export const projectOperations = {
  projects: async (): Promise<readonly CodeProject[]> =>
    itemsOf(readProject)(await codingRequest('/projects')),
  project: async (id: string): Promise<CodeProject> =>
    readProject(await codingRequest(route`/projects/${id}`)),
  createProject: async (project: object): Promise<CodeProject> =>
    readProject(await codingRequest('/projects', sending('POST', project))),
  updateProject: async (id: string, changes: object): Promise<CodeProject> =>
    readProject(await codingRequest(route`/projects/${id}`, sending('PATCH', changes))),
  deleteProject: (id: string): Promise<unknown> =>
    codingRequest(route`/projects/${id}`, { method: 'DELETE' }),
  projectFolders: async (id: string): Promise<readonly ReturnType<typeof readFolder>[]> =>
    itemsOf(readFolder)(await codingRequest(route`/projects/${id}/folders`)),
  projectResources: async (id: string): Promise<readonly ReturnType<typeof readAvailable>[]> =>
    itemsOf(readAvailable)(await codingRequest(route`/projects/${id}/resources`)),
  projectComputers: async (
    id: string,
    resourceIds: readonly string[] = [],
    engineId?: string,
  ): Promise<readonly CodeComputer[]> => {
    const query = { resourceId: resourceIds, engineId }
    const path = withQuery(route`/projects/${id}/computers`, query)
    return itemsOf(readComputer)(await codingRequest(path))
  },
  repositoryStatus: async (id: string): Promise<readonly RepositoryStatus[]> =>
    itemsOf(readRepositoryStatus)(await codingRequest(route`/projects/${id}/repository-status`)),
  repositoryBranches: async (id: string, resourceId: string): Promise<readonly string[]> => {
    const path = route`/projects/${id}/repositories/${resourceId}/branches`
    return readBranches(await codingRequest(path)).items
  },
  repositoryDiff: async (id: string, resourceId: string): Promise<readonly CodeDiffFile[]> => {
    const path = route`/projects/${id}/repositories/${resourceId}/diff`
    return readFiles(await codingRequest(path)).files
  },
  /** Answers with the resource as the server understands it. */
  resolveLocalResource: async (resource: object): Promise<CodeProjectResource> =>
    readResource(await codingRequest('/project-resources/inspect', sending('POST', resource))),
  integrations: async (id: string): Promise<readonly JsonRecord[]> =>
    itemsOf(asRecord)(await codingRequest(route`/projects/${id}/integrations`)),
  githubRepositories: async (
    connectionName: string,
    page = 1,
  ): Promise<ReturnType<typeof readRepositoryPage>> => {
    const query = { connection_name: connectionName, page }
    return readRepositoryPage(await codingRequest(withQuery('/github/repositories', query)))
  },
  readSourceContext: async (projectId: string | null, link: LinkRequest): Promise<SourceContext> =>
    readSourceContext(
      await codingRequest(inProject(projectId, '/source-context'), sending('POST', link)),
    ),
  searchWorkItems: async (
    projectId: string | null,
    search: WorkItemSearch,
  ): Promise<ReturnType<typeof readWorkItems>> =>
    readWorkItems(
      await codingRequest(inProject(projectId, '/work-items/search'), sending('POST', search)),
    ),
  playbook: async (id: string): Promise<PlaybookStatus> =>
    readPlaybook(await codingRequest(route`/projects/${id}/playbook`)),
  configurePlaybook: async (
    id: string,
    repository: string,
    branch: string,
  ): Promise<PlaybookStatus> => {
    const request = sending('POST', { repository, branch })
    return readPlaybook(await codingRequest(route`/projects/${id}/playbook`, request))
  },
  removePlaybook: (id: string): Promise<unknown> =>
    codingRequest(route`/projects/${id}/playbook`, { method: 'DELETE' }),
  refreshPlaybook: async (id: string): Promise<PlaybookStatus> =>
    readPlaybook(await codingRequest(route`/projects/${id}/playbook/refresh`, { method: 'POST' })),
  applyPlaybook: async (id: string): Promise<PlaybookStatus> =>
    readPlaybook(await codingRequest(route`/projects/${id}/playbook/apply`, { method: 'POST' })),
  setPlaybookItems: async (
    id: string,
    enabledPaths: readonly string[],
  ): Promise<PlaybookStatus> => {
    const request = sending('POST', { enabled_paths: enabledPaths })
    return readPlaybook(await codingRequest(route`/projects/${id}/playbook/items`, request))
  },
}

import { route, sending, withQuery } from '../../core'
import {
  readComputer,
  readEngine,
  readInspection,
  readWorkspaceModes,
  readWorkspaceUsage,
  type CodeComputer,
  type CodingEngine,
  type FolderInspection,
  type WorkspaceModeOptions,
  type WorkspaceUsage,
} from '../records/computers'
import { flag, itemsOf, listOf, number, recordOf, said, text, texts } from '../records/fields'
import { codingRequest } from '../request'

const readModels = recordOf({ items: texts })
const readShell = recordOf({ id: text, label: said })
const readCleanup = recordOf({ failed: number, running: flag })
const readToken = recordOf({ registration_token: text, expires_in_seconds: number })
const readIdentity = recordOf({ name: text, email: text })

type ShellItem = ReturnType<typeof readShell>
type Cleanup = ReturnType<typeof readCleanup>
export type GitIdentity = ReturnType<typeof readIdentity>

/** Where code tasks run, and by what. */
export const computerOperations = {
  engines: async (): Promise<readonly CodingEngine[]> =>
    listOf(readEngine)(await codingRequest('/engines')),
  /** The ids of an engine's models. */
  models: async (engineId: string): Promise<readonly string[]> =>
    readModels(await codingRequest(withQuery('/models', { engineId }))).items,
  inspect: async (path: string): Promise<FolderInspection> =>
    readInspection(await codingRequest(withQuery('/workspace/inspect', { path }))),
  /** @param resourceIds none for the whole project */
  workspaceModes: async (
    projectId?: string | null,
    computerId?: string | null,
    path?: string | null,
    resourceIds: readonly string[] = [],
  ): Promise<WorkspaceModeOptions> => {
    const query = {
      project_id: projectId,
      computer_id: computerId,
      path,
      resourceId: resourceIds,
    }
    return readWorkspaceModes(await codingRequest(withQuery('/workspace-modes', query)))
  },
  initializeGit: async (path: string): Promise<WorkspaceModeOptions> =>
    readWorkspaceModes(await codingRequest('/workspace/initialize-git', sending('POST', { path }))),
  workspaceCleanup: async (): Promise<Cleanup> =>
    readCleanup(await codingRequest('/workspace-cleanup')),
  retryWorkspaceCleanup: async (): Promise<Cleanup> =>
    readCleanup(await codingRequest('/workspace-cleanup/retry', { method: 'POST' })),
  workspaceUsage: async (sessionId?: string): Promise<WorkspaceUsage> =>
    readWorkspaceUsage(
      await codingRequest(withQuery('/workspace-usage', { session_id: sessionId })),
    ),
  computers: async (): Promise<readonly CodeComputer[]> =>
    itemsOf(readComputer)(await codingRequest('/computers')),
  renameComputer: async (id: string, name: string): Promise<CodeComputer> =>
    readComputer(await codingRequest(route`/computers/${id}`, sending('PATCH', { name }))),
  revokeComputer: (id: string): Promise<unknown> =>
    codingRequest(route`/computers/${id}`, { method: 'DELETE' }),
  computerRegistrationToken: async (): Promise<ReturnType<typeof readToken>> =>
    readToken(await codingRequest('/runtime/registration-token', { method: 'POST' })),
  terminalShells: async (): Promise<readonly ShellItem[]> =>
    itemsOf(readShell)(await codingRequest('/terminal-shells')),
  gitIdentity: async (): Promise<GitIdentity> => readIdentity(await codingRequest('/git/identity')),
  setGitIdentity: (identity: GitIdentity): Promise<unknown> =>
    codingRequest('/git/identity', sending('PUT', identity)),
}

/*
 * Gathers the requests about the machines, engines, folders and git identity that code tasks rely
 * on. Each operation hands `ask` a reader, a route, the values for the braces in that route and,
 * where needed, a query or body, and the caller gets what the reader makes of the answer. Nothing
 * is kept between calls. The client spreads this group first, so an operation of the same name in
 * a later group would replace the one here.
 */
import {
  readComputer,
  readEngine,
  readInspection,
  readWorkspaceModes,
  readWorkspaceUsage,
} from '../records/computers'
import { flag, itemsOf, listOf, number, raw, recordOf, said, text, textItems } from '../../readers'
import { ask } from '../request'

const readCleanup = recordOf({ failed: number, running: flag })
const readToken = recordOf({ registration_token: text, expires_in_seconds: number })
const readIdentity = recordOf({ name: text, email: text })
export type GitIdentity = ReturnType<typeof readIdentity>

/** Where code tasks run, and by what. */
export const computerOperations = {
  engines: () => ask(listOf(readEngine), 'GET /engines', {}),
  /** The ids of an engine's models. */
  models: (engineId: string) => ask(textItems, 'GET /models', {}, { engineId }),
  inspect: (path: string) => ask(readInspection, 'GET /workspace/inspect', {}, { path }),
  /** @param resourceIds none for the whole project */
  workspaceModes: (
    projectId?: string | null,
    computerId?: string | null,
    path?: string | null,
    resourceIds: readonly string[] = [],
  ) => {
    // Nulls are left out of the address, and each resource id becomes its own `resourceId`: `['b',
    // 'a']` gives `resourceId=b&resourceId=a`.
    const query = { project_id: projectId, computer_id: computerId, path, resourceId: resourceIds }
    return ask(readWorkspaceModes, 'GET /workspace-modes', {}, query)
  },
  // Answers with the workspace modes, so the caller need not ask for them again after the folder
  // has changed.
  initializeGit: (path: string) =>
    ask(readWorkspaceModes, 'POST /workspace/initialize-git', {}, { path }),
  workspaceCleanup: () => ask(readCleanup, 'GET /workspace-cleanup', {}),
  // Answers in the same shape as the plain read, so a page can show either result.
  retryWorkspaceCleanup: () => ask(readCleanup, 'POST /workspace-cleanup/retry', {}),
  workspaceUsage: (sessionId?: string) =>
    ask(readWorkspaceUsage, 'GET /workspace-usage', {}, { session_id: sessionId }),
  computers: () => ask(itemsOf(readComputer), 'GET /computers', {}),
  // The id fills the braces in the route, while the name is the body.
  renameComputer: (id: string, name: string) =>
    ask(readComputer, 'PATCH /computers/{id}', { id }, { name }),
  revokeComputer: (id: string) => ask(raw, 'DELETE /computers/{id}', { id }),
  computerRegistrationToken: () => ask(readToken, 'POST /runtime/registration-token', {}),
  terminalShells: () =>
    ask(itemsOf(recordOf({ id: text, label: said })), 'GET /terminal-shells', {}),
  gitIdentity: () => ask(readIdentity, 'GET /git/identity', {}),
  // Takes the same shape that `gitIdentity` gives, so both name and email have to be sent even
  // when one changes.
  setGitIdentity: (identity: GitIdentity) => ask(raw, 'PUT /git/identity', {}, identity),
}

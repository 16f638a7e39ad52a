/*
 * Tells the new-task screen what a folder or project allows before work begins, and can make a
 * plain folder a Git repository. The modes are worked out in one helper, which the query uses
 * directly and the Git setup uses again afterwards, so the screen gets the new state in the same
 * answer. The clean-up routes only report and restart a job that lives elsewhere.
 */
import { asText } from '../../../shared/json'
import type { Coding } from '../../coding/coding'
import { initializeGit } from '../../workbench/git/commit'
import { inspect } from '../../workbench/git/inspect'
import { workspaceModes } from '../../workbench/modes'
import { Refusal } from '../../workbench/refusal'
import { sourcesIn } from '../../coding/wish'
import { codingRoute } from './coding-route'

/** What the new-task screen asks of folders before somebody works in them. */
export const workspaceRoutes = (coding: Coding) => {
  const { cleanUp } = coding

  /** @param resources empty for all of the project's */
  async function modesOf(
    projectId: string | null,
    path: string,
    resources: readonly string[] = [],
  ) {
    // Without a choice this is false, and spreading false adds nothing: the key is absent instead
    // of holding an empty list.
    const chosen = resources.length > 0 && { resource_ids: resources }
    const sources = sourcesIn(coding.projects, { project_id: projectId, path, ...chosen })
    const { supported, default: usual, canInitializeGit, reasons } = await workspaceModes(sources)
    // Flattens the reasons into three keys for each mode. A mode named "x" gives
    // x_unavailable_code, x_unavailable_folder and x_unavailable_reason, where the folder is null
    // if the reason names none.
    const why = Object.entries(reasons).flatMap(([mode, reason]) => [
      [`${mode}_unavailable_code`, reason.code],
      [`${mode}_unavailable_folder`, reason.folder ?? null],
      [`${mode}_unavailable_reason`, reason.text],
    ])
    const known = { supported, default: usual, can_initialize_git: canInitializeGit }
    return { ...known, ...Object.fromEntries(why) }
  }

  return [
    codingRoute('GET /coding/workspace/inspect', ({ query }) => inspect(query.get('path') ?? '')),
    codingRoute('GET /coding/workspace-modes', ({ query }) =>
      modesOf(query.get('project_id'), query.get('path') ?? '', query.getAll('resourceId')),
    ),
    codingRoute('POST /coding/workspace/initialize-git', async ({ body }) => {
      const path = asText(body.path)
      const { is_directory: isFolder, revision } = await inspect(path)
      if (!isFolder) throw new Refusal(404, 'This folder is not there any more.')
      // Only a folder without a revision is initialized, so repeating the call on one that has
      // commits does nothing to it.
      if (revision === null) await initializeGit(path)
      return modesOf(null, path)
    }),
    codingRoute('GET /coding/workspace-cleanup', () => cleanUp.state()),
    codingRoute('POST /coding/workspace-cleanup/retry', () => {
      // Not awaited: the answer is the state right after the retry was asked for, not its outcome.
      cleanUp.retry()
      return cleanUp.state()
    }),
  ]
}

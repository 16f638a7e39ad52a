import { sharedTranslator } from '../../../../lib/i18n'
import { codingApi } from '../../../api/coding/client'
import type { RepositorySetup } from '../drawer/repository-setup'
import type { WorkspaceMode } from '../pickers/workspace-modes'

type ProjectFolderCheck = Awaited<ReturnType<typeof codingApi.projectFolders>>[number]

/**
 * What keeps a task from beginning in its folders. Empty where nothing does.
 * @throws where that could not be found out
 */
export async function checkTaskFolders(
  projectId: string,
  checks: readonly ProjectFolderCheck[],
  setup: RepositorySetup | null,
  mode: WorkspaceMode,
): Promise<string> {
  const t = sharedTranslator('code')
  const gone = checks.find(({ inspection }) => !inspection.exists || !inspection.is_directory)
  if (gone) return t('newTaskDraft.folderUnavailable', { name: gone.folder.name })
  // In the person's own folder, a task takes what is checked out there.
  if (mode === 'in_place') return ''
  for (const { folder, base_branch_available: isOwnThere } of checks) {
    const { id, name, base_branch: own } = folder
    const branch = setup?.base_branches[id] ?? own ?? ''
    const isThere =
      branch === '' || branch === own
        ? isOwnThere
        : (await codingApi.repositoryBranches(projectId, id)).includes(branch)
    if (!isThere) {
      const location = setup ? 'setup' : 'project'
      return t('newTaskDraft.baseBranchMissing', { name, branch, location })
    }
  }
  return ''
}

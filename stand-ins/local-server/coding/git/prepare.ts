import { basename, join } from 'node:path'
import { isFolder } from '../../../files'
import type { Session, TaskFolder } from '../records'
import type { Task } from '../store/task-store'
import { TurnFailure } from '../work/turn'
import { askGit } from './git'
import { addWorktree, linkFolders } from './worktrees'

/** Where a task keeps its copies. The id was made here, and is one plain name. */
export const copiesOf = (root: string, { id }: Pick<Session, 'id'>) => join(root, id)

export const treeOf = (root: string, session: Session, { folder_name: name }: TaskFolder) =>
  join(copiesOf(root, session), 'trees', name)

/** Makes the folders that a task works in, where they are not there yet or not any more. */
export async function prepareWorkspace(root: string, task: Task, signal: AbortSignal) {
  const session = task.session()
  if (session.workspace_path !== '' && (await isFolder(session.workspace_path))) return
  const folders: TaskFolder[] = []
  for (const folder of session.workspaces) {
    if (!(await isFolder(folder.source_path))) throw gone(folder)
    folders.push(
      folder.workspace_kind === 'direct_folder'
        ? folder
        : await withCopy(folder, treeOf(root, session, folder), signal),
    )
  }
  const [first, second] = folders
  if (!first) return
  const desk = join(copiesOf(root, session), 'folders')
  if (second) await linkFolders(desk, folders)
  task.change({
    workspaces: folders,
    workspace_path: second ? desk : first.workspace_path,
    base_revision: first.base_revision,
  })
}

const gone = ({ source_path: path }: TaskFolder) =>
  new TurnFailure('folder_gone', `The folder ${basename(path)} is gone.`, path)

async function withCopy(
  folder: TaskFolder,
  tree: string,
  signal: AbortSignal,
): Promise<TaskFolder> {
  const { repository_root: root, base_branch: branch, base_revision: known } = folder
  // A copy that has to be made anew begins where the first one did.
  const isNew = folder.workspace_path === ''
  const ref = ['rev-parse', '-q', '--verify', `${branch}^{commit}`]
  const revision = (isNew && branch !== null && root !== null && (await askGit(root, ref))) || known
  const based = { ...folder, base_revision: revision }
  return { ...based, workspace_path: await addWorktree(based, tree, signal) }
}

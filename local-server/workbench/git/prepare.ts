import { basename, join } from 'node:path'
import { removeDraftsBelow } from '../../../node/drafts'
import { isFolder, removeClosed } from '../../../node/files'
import type { RepositorySetup, Session, TaskFolder } from '../records'
import type { Task } from '../store/task-store'
import { TurnFailure } from '../turn'
import { bringChanges } from './bring-changes'
import { inspect } from './inspect'
import { removeOldLocks } from './old-locks'
import { copyPackages, dropPackages } from './packages'
import { fillSubmodules } from './submodules'
import { addWorktree, linkFolders } from './worktrees'

/** Where a task keeps its copies. The id was made here, and is one plain name. */
export const copiesOf = (root: string, { id }: Pick<Session, 'id'>) => join(root, id)

export const treeFor = (root: string, session: Session, { folder_name: name }: TaskFolder) =>
  join(copiesOf(root, session), 'trees', name)

/** For what the programs of a task keep between two runs, and nobody else reads. */
export const scratchOf = (root: string, task: Pick<Session, 'id'>) =>
  join(copiesOf(root, task), 'scratch')

/** Leads to the copies of a task that has several. */
export const deskOf = (root: string, session: Pick<Session, 'id'>) =>
  join(copiesOf(root, session), 'folders')

/** Whether all that a task works in is there. */
export async function hasFolders({ workspace_path: path, workspaces }: Session): Promise<boolean> {
  const paths = [path, ...workspaces.map((folder) => folder.workspace_path)]
  const found = await Promise.all(paths.map(async (one) => one !== '' && (await isFolder(one))))
  return found.every(Boolean)
}

/** Makes the folders that a task works in, where they are not there yet or not any more. */
export async function prepareWorkspace(root: string, task: Task, signal: AbortSignal) {
  const session = task.session()
  const isCopied = session.workspace_mode === 'worktree'
  if (!isCopied || !(await hasFolders(session))) await makeFolders(root, task, signal)
  if (!isCopied) return
  for (const folder of session.workspaces) {
    if (folder.repository_root === null) continue
    await copyPackages(folder.repository_root, treeFor(root, session, folder), signal)
  }
}

async function makeFolders(root: string, task: Task, signal: AbortSignal) {
  const session = task.session()
  const isCopied = session.workspace_mode === 'worktree'
  for (const folder of session.workspaces) {
    if (!(await isFolder(folder.source_path))) throw gone(folder)
  }
  // Nobody may take the files that are still missing in a copy for deleted ones.
  if (isCopied && session.workspace_path !== '') task.keep({ workspace_path: '' })
  const folders: TaskFolder[] = []
  for (const folder of session.workspaces) {
    folders.push(
      isCopied
        ? await withCopy(folder, treeFor(root, session, folder), signal, session.repository_setup)
        : await fromLatest(folder),
    )
  }
  const [first, second] = folders
  if (!first) return
  const desk = deskOf(root, session)
  if (second) await linkFolders(desk, folders)
  task.keep({
    workspaces: folders,
    workspace_path: second ? desk : first.workspace_path,
    base_revision: first.base_revision,
    writes_allowed: session.writes_allowed || folders.every((one) => one.base_revision !== null),
    needs_setup: isCopied,
  })
}

/** What killed programs have left locked would keep tasks from committing. */
export async function unlockCopies(root: string, tasks: readonly Task[], startedAt: number) {
  for (const session of tasks.map((task) => task.session())) {
    for (const folder of session.workspaces) {
      if (folder.workspace_kind !== 'git_worktree') continue
      await removeOldLocks(treeFor(root, session, folder), folder.task_branch, startedAt)
    }
  }
}

const HALF_APPLIED =
  'Brisel ended while it applied this task’s changes, so your folder may hold only some of them. “Apply locally” brings the rest.'

/** A server that was killed while it wrote a task's changes has left drafts between the person's files. */
export async function removeLostDrafts(tasks: readonly Task[]) {
  for (const task of tasks.filter((one) => one.session().is_applying)) {
    for (const folder of task.session().workspaces) await removeDraftsBelow(folder.source_path)
    task.happened({ is_applying: undefined, workspace_warning: HALF_APPLIED })
  }
}

/** For a task that is put away. */
export async function makeSmall(root: string, session: Session) {
  await removeClosed(scratchOf(root, session))
  for (const folder of session.workspaces) {
    if (folder.workspace_kind === 'git_worktree') await dropPackages(treeFor(root, session, folder))
  }
}

/** The person's own folder moves on between the turns, and that is nothing of the task's. */
const fromLatest = async (folder: TaskFolder): Promise<TaskFolder> => ({
  ...folder,
  base_revision: (await inspect(folder.source_path)).revision,
})

const gone = ({ source_path: path }: TaskFolder) =>
  new TurnFailure('folder_gone', `The folder ${basename(path)} is gone.`, path)

async function withCopy(
  folder: TaskFolder,
  tree: string,
  signal: AbortSignal,
  { include_local_changes: withChanges }: RepositorySetup,
): Promise<TaskFolder> {
  const { place, finish } = await addWorktree(folder, tree, signal)
  const copied = { ...folder, workspace_path: place }
  if (folder.repository_root !== null) await fillSubmodules(folder.repository_root, tree, signal)
  const isNew = folder.workspace_path === ''
  if (isNew && withChanges) await bringChanges(theirsOf(folder), copied)
  await finish()
  return copied
}

const theirsOf = ({ source_path: path, base_revision }: TaskFolder) => ({
  workspace_path: path,
  workspace_kind: 'direct_folder' as const,
  base_revision,
})

import { randomUUID } from 'node:crypto'
import { branchNameFor } from './create'
import { bringChanges } from './git/bring-changes'
import { git } from './git/git'
import type { Session } from './records'
import type { Task, TaskStore } from './store/task-store'

/** A second task that knows all that this one does, and goes on in copies of its own. */
export async function forkTask(
  task: Task,
  tasks: TaskStore,
  prepare: (fork: Task) => Promise<unknown>,
): Promise<Task> {
  const session = task.session()
  const id = randomUUID()
  const now = new Date().toISOString()
  const workspaces = []
  for (const [at, folder] of session.workspaces.entries()) {
    if (folder.workspace_kind === 'direct_folder') {
      workspaces.push(folder)
      continue
    }
    const task_branch = `${branchNameFor(session.title, id)}${at === 0 ? '' : `-${at + 1}`}`
    await git(folder.workspace_path, ['branch', '--no-track', task_branch, 'HEAD'])
    workspaces.push({ ...folder, task_branch, workspace_path: '' })
  }
  const fresh: Partial<Session> = {
    id,
    workspaces,
    workspace_path: '',
    status: 'ready',
    run_status: 'ready',
    pinned: false,
    archived: false,
    queued_instructions: [],
    handed_over: {},
    seen_versions: {},
    deliveries: [],
    fix_attempts: [],
    delivery_policy: undefined,
    created_at: now,
  }
  const fork = tasks.add({ ...session, ...fresh })
  for (const event of task.events().after(0)) fork.tell(event)
  await prepare(fork)
  for (const [at, folder] of fork.session().workspaces.entries()) {
    const from = session.workspaces[at]?.workspace_path
    if (folder.workspace_kind === 'git_worktree' && from) await bringChanges(from, folder)
  }
  return fork
}

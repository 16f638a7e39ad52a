/*
 * Moves a task to another project, first in the local list and then on the server. The dialog's
 * version wraps this, reports a failure and reloads both lists, which replaces the early local
 * change with the server's state.
 */
import { diagnostic } from '../../../../shared/diagnostics'
import { moveTaskToProject } from '../../api/conversations'
import { createProject } from '../../api/projects'
import type { MoveOptions } from '../../components/shell/MoveToProjectModal'
import type { TaskRecord } from '../../lib/turn/types'
import { reloadProjects } from '../data/projects'
import { reloadTasks } from '../data/refresh'
import { taskToMove } from '../store/frame'
import { projects } from '../store/projects'
import { changeTask } from '../store/tasks'

/** Shows the task in its new project at once. */
export async function moveTask(
  task: TaskRecord,
  target: string,
  { isNew = false, moveEverything = true }: Partial<MoveOptions> = {},
): Promise<void> {
  // A new project has to exist first, since its name, path and id go into the row.
  const created = isNew ? await createProject(target) : null
  if (created) await reloadProjects()
  const projectName = created?.name ?? target
  const project = created ?? projects.get().find(({ name }) => name === target)
  // A target that isn't among the known projects leaves the task's path as it was, and its id
  // becomes null.
  const projectPath = project?.path ?? task.projectPath
  const projectId = project?.id ?? null
  changeTask(task.id, (row) => ({ ...row, projectName, projectPath, projectId }))
  await moveTaskToProject(task.id, projectName, moveEverything)
}

/** From the dialog. Whatever came of it, the lists then show what the server has. */
export async function moveTaskToProjectAndRefresh(
  target: string,
  options: MoveOptions,
): Promise<void> {
  const task = taskToMove.get()
  try {
    if (task) await moveTask(task, target, options)
  } catch (error) {
    diagnostic('renderer.brisel.App', 'ERROR', 'move_task_failed', error)
  }
  // Cleared after a failure as well.
  taskToMove.set(null)
  await Promise.all([reloadTasks(), reloadProjects()])
}

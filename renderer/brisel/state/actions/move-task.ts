import { diagnostic } from '../../../../shared/diagnostics'
import { moveTaskToProject } from '../../api/conversations'
import { createProject } from '../../api/projects'
import type { TaskRecord } from '../../lib/turn/types'
import { reloadArtifacts } from '../data/artifacts'
import { reloadProjects } from '../data/projects'
import { reloadTasks } from '../data/refresh'
import { untilNamed } from '../settle/stop'
import { ownProjectNamed } from '../../lib/projects'
import { projects } from '../store/projects'
import { changeTask } from '../store/tasks'
import { workOf } from '../store/work'
import { tellUpdateFailure } from './tasks'

export interface MoveOptions {
  readonly isNew: boolean
  /** Takes along what the task made. */
  readonly moveEverything: boolean
}

/** Shows the task in its new project at once, and back in its old one when it could not be moved. */
export async function moveTask(
  task: TaskRecord,
  target: string,
  { isNew = false, moveEverything = true }: Partial<MoveOptions> = {},
): Promise<void> {
  const created = isNew ? await createProject(target) : null
  if (created) await reloadProjects()
  const projectName = created?.name ?? target
  const project = created ?? ownProjectNamed(target, projects.get())
  showIn(task.id, {
    projectName,
    projectPath: project?.path ?? task.projectPath,
    projectId: project?.id ?? null,
  })
  const work = workOf(task.id)
  try {
    // The server names a task that has only just been sent.
    await untilNamed(work)
    await moveTaskToProject(work.id, projectName, moveEverything)
  } catch (error) {
    showIn(work.id, task)
    throw error
  }
}

type Place = Pick<TaskRecord, 'projectName' | 'projectPath' | 'projectId'>

const showIn = (id: string, { projectName, projectPath, projectId }: Place): void =>
  changeTask(id, (row) => ({ ...row, projectName, projectPath, projectId }))

/** From the dialog. Whatever came of it, the lists then show what the server has. */
export async function moveTaskToProjectAndRefresh(
  task: TaskRecord,
  target: string,
  options: MoveOptions,
): Promise<void> {
  try {
    await moveTask(task, target, options)
  } catch (error) {
    diagnostic('renderer.brisel.App', 'ERROR', 'move_task_failed', error)
    tellUpdateFailure(error)
  }
  await Promise.all([reloadTasks(), reloadProjects(), reloadArtifacts()])
}

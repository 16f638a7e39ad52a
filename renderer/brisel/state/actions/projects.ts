/** What screens do with projects. */
import { diagnostic } from '../../../../shared/diagnostics'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { createProject, deleteProject, renameProject as renameOnServer } from '../../api/projects'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { ownProjectNamed, type ProjectRecord } from '../../lib/projects'
import { projectDisplayName } from '../../lib/project-names'
import { hasCapability } from '../../lib/shared-items'
import type { TaskRecord } from '../../lib/turn/types'
import { forgetArtifact } from '../artifacts/forget-artifact'
import { artifacts, changeArtifacts, reloadArtifacts } from '../data/artifacts'
import { reloadProjects } from '../data/projects'
import { reloadTasks } from '../data/refresh'
import { confirm } from '../dialogs'
import { forgetDrafts, forgetTask, isForTool } from '../settle/delete-task'
import { notify } from '../store/toasts'
import { projects, selectedProject, setProjects } from '../store/projects'
import { select } from '../store/selection'
import { tasks } from '../store/tasks'

interface NewProject {
  readonly name: string
  readonly isCreated?: boolean
  /** Stays on the screen that is shown. */
  readonly isInline?: boolean
}

/** @throws an error whose message is fit to show */
export async function createProjectAndSelect(given: NewProject): Promise<ProjectRecord> {
  // With `isCreated` the server is not asked to create it again, and the bare name stands in for
  // the record.
  const created = given.isCreated ? { name: given.name } : await createProject(given.name)
  await reloadProjects()
  // The reloaded record is preferred. What was created serves only when the list has no own
  // project of that name.
  const project = ownProjectNamed(given.name, projects.get()) ?? created
  selectedProject.set(project)
  if (!given.isInline) select({ route: 'projects' })
  return project
}

/** The new name shows once the server has taken it. */
export async function renameProject(project: ProjectRecord, name: string): Promise<void> {
  try {
    await renameOnServer(project, name)
  } catch (error) {
    const t = sharedTranslator('projects')
    notify({ type: 'danger', title: t('projectsView.renameFailed', { error: messageOf(error) }) })
    return
  }
  await Promise.all([reloadProjects(), reloadTasks()])
}

/**
 * A project without an id is known by its name, and one with neither by the empty string.
 */
const keyOf = ({ id, name }: ProjectRecord): string => id ?? name ?? ''

const deletingProjects = createStore<ReadonlySet<string>>(new Set())

export const useIsDeleting = (project: ProjectRecord): boolean =>
  useStore(deletingProjects).has(keyOf(project))

export async function requestDeleteProject(project: ProjectRecord): Promise<void> {
  const canDelete = project.name && hasCapability(project, 'canDelete')
  // The key stays in the set while a deletion runs, which holds off a repeated request for the
  // same project.
  if (!canDelete || deletingProjects.get().has(keyOf(project))) return
  const t = sharedTranslator('app')
  const isOutside = project.capabilities?.['directoryIsExternal'] === true
  const isConfirmed = await confirm({
    title: t('deleteProject.title', { name: projectDisplayName(project) }),
    message: isOutside
      ? t('deleteProject.messageExternal', { path: project.path ?? '' })
      : t('deleteProject.message'),
    confirmLabel: t('deleteProject.confirm'),
    cancelLabel: t('common.keep'),
    destructive: true,
  })
  if (isConfirmed) await performDeleteProject(project)
}

async function performDeleteProject(project: ProjectRecord): Promise<void> {
  const key = keyOf(project)
  // The set is replaced and not altered, as readers may hold the former one.
  deletingProjects.set(new Set([...deletingProjects.get(), key]))
  try {
    // The tools come first, because `endTools` finds them through the task store and
    // `removeProject` takes those tasks out of it.
    await endTools(project)
    await deleteProject(project)
    // Reached only once the server has deleted the project. A refusal throws before this, and the
    // tasks, drafts and artifacts here stay as they were.
    removeProject(project)
    await Promise.all([reloadProjects(), reloadArtifacts(), reloadTasks()])
  } catch (error) {
    diagnostic('renderer.brisel.App', 'ERROR', 'performdeleteproject_failed', error)
    notify({
      type: 'danger',
      title: sharedTranslator('app')('deleteProject.failed'),
      description: messageOf(error),
      timeout: 0,
    })
  } finally {
    // Also runs after a failure, so that the person can try again. It reads the set anew, as the
    // deletion of another project may have begun or ended during the waits.
    deletingProjects.set(new Set([...deletingProjects.get()].filter((one) => one !== key)))
  }
}

/** Values that neither side has say nothing: they would match everything without a project. */
const isSame = (one: string | null | undefined, other: string | null | undefined): boolean =>
  Boolean(one) && one === other

/** Two projects may work in one folder. */
const isTaskOf =
  (project: ProjectRecord) =>
  ({ projectId, projectName, projectPath }: TaskRecord): boolean =>
    projectId && project.id
      ? projectId === project.id
      : isSame(projectName, project.name) || isSame(projectPath, project.path)

/** The coding tool works on while nobody looks, also in a folder that is gone. The server ends its own agent. */
async function endTools(project: ProjectRecord): Promise<void> {
  // Where task and project both have an id, only the ids count: a task of 'cakes' in '/bakery' is
  // left alone when 'bread' in '/bakery' goes. If either lacks one, an equal name or an equal path
  // is enough.
  const worked = tasks.get().filter(isTaskOf(project)).filter(isForTool)
  // Waits for all calls and passes over those that reject, so a terminal that cannot be ended does
  // not keep the project from being deleted.
  await Promise.allSettled(worked.map(({ id }) => host.killCodingTerminal(id)))
}

function removeProject(project: ProjectRecord): void {
  // `filter` gives an array of its own, so the loop goes through all matches even as tasks leave
  // the store.
  for (const { id } of tasks.get().filter(isTaskOf(project))) forgetTask(id)
  forgetDrafts(`project:${keyOf(project)}`)
  // Compares names only. `requestDeleteProject` lets no project without a name through, so other
  // nameless projects are not dropped here.
  setProjects(projects.get().filter(({ name }) => name !== project.name))
  const selected = selectedProject.get()
  // With nothing selected both sides are undefined, which `isSame` does not count as a match.
  if (isSame(selected?.id, project.id) || isSame(selected?.name, project.name)) {
    selectedProject.set(null)
  }
  const isGone = (one: ArtifactRecord) =>
    isSame(one.projectId, project.id) || isSame(one.projectName, project.name)
  // Must come before the list is changed, as the artifacts to forget are looked up in that same
  // list.
  artifacts.get().filter(isGone).forEach(forgetArtifact)
  changeArtifacts((all) => all.filter((one) => !isGone(one)))
}

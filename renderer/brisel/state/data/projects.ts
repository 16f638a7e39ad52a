import { diagnostic } from '../../../../shared/diagnostics'
import { createProject, fetchProjects } from '../../api/projects'
import type { ProjectRecord } from '../../lib/projects'
import { projects, projectsLoaded, runnableGeneral, setProjects } from '../store/projects'

/** One project always exists: a list without any is a list that could not be had. */
export async function reloadProjects(): Promise<void> {
  const next = await fetchProjects()
  if (next.length > 0 || projects.get().length === 0) setProjects(next)
}

/** The project for what has no other. It is made when the server has none yet. */
export async function ensureGeneralProject(): Promise<ProjectRecord | null> {
  if (!projectsLoaded.get()) await reloadProjects()
  const known = runnableGeneral()
  if (known) return known
  try {
    await createProject('general')
    await reloadProjects()
    return runnableGeneral() ?? { name: 'general' }
  } catch (error) {
    const event = 'ensuregeneralproject_could_not_bootstrap_general_project'
    diagnostic('renderer.brisel.App', 'WARNING', event, error)
    return null
  }
}

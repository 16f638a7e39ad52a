import { diagnostic } from '../../../../shared/diagnostics'
import { createProject, fetchProjects } from '../../api/projects'
import type { ProjectRecord } from '../../lib/projects'
import { projectsLoaded, runnableGeneral, setProjects } from '../store/projects'

const SCOPE = 'renderer.brisel.App'

/** The project for what has no other. It is made when the server has none yet. */
export async function ensureGeneralProject(): Promise<ProjectRecord | null> {
  if (!projectsLoaded.get()) setProjects(await fetchProjects())
  const known = runnableGeneral()
  if (known) return known
  try {
    await createProject('general')
    setProjects(await fetchProjects())
    return runnableGeneral() ?? { name: 'general' }
  } catch (error) {
    const event = 'ensuregeneralproject_could_not_bootstrap_general_project'
    diagnostic(SCOPE, 'WARNING', event, error)
    return null
  }
}

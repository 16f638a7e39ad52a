import { diagnostic } from '../../../../shared/diagnostics'
import { createLatest } from '../../../lib/latest'
import { createProject, listProjects } from '../../api/projects'
import type { ProjectRecord } from '../../lib/projects'
import { giveUp, lookAgain } from '../store/list-status'
import { projects, projectsStatus, runnableGeneral, setProjects } from '../store/projects'

const look = createLatest()
let newest = Promise.resolve(true)

/** @returns false when they cannot be had now */
export const reloadProjects = (): Promise<boolean> => (newest = read())

async function read(): Promise<boolean> {
  const isLatest = look()
  lookAgain(projectsStatus)
  const next = await listProjects().catch(() => null)
  // Whoever waits for the list goes on with what it is now.
  if (!isLatest()) return newest
  if (!next) return giveUp(projectsStatus)
  // Where there were projects, one is always left: without any the list could not be had.
  const isList = next.length > 0 || projects.get().length === 0
  if (isList) setProjects(next)
  return isList
}

/** The project for what has no other. It is made when the server has none yet. */
export async function ensureGeneralProject(): Promise<ProjectRecord | null> {
  if (projectsStatus.get() !== 'ready') await reloadProjects()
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

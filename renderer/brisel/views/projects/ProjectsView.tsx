/*
 * Picks a screen from the projects store. A pending project id wins over everything else, then a
 * missing selection gives the list, and `shared` decides between the two pages for an opened
 * project.
 */
import { useEffect } from 'react'
import { useStore } from '../../../lib/store'
import { ScreenLoading } from '../../components/shell/screen-states'
import { loadOlderTasks } from '../../state/data/refresh'
import { pendingProjectId, selectedProject } from '../../state/store/projects'
import { ProjectDetail } from './ProjectDetail'
import { ProjectsList } from './ProjectsList'
import { SharedProjectFiles } from './SharedProjectFiles'
import './projects.css'

/** The projects, or the one that was opened. */
export function ProjectsView() {
  const project = useStore(selectedProject)
  const isFinding = useStore(pendingProjectId) !== null
  useEffect(() => void loadOlderTasks(), [])
  if (isFinding) return <ScreenLoading />
  if (!project) return <ProjectsList />
  // Another key remounts the page, so state kept for one project doesn't carry over to the next.
  const key = project.id ?? project.name
  return project.shared ? (
    <SharedProjectFiles key={key} project={project} />
  ) : (
    <ProjectDetail key={key} project={project} />
  )
}

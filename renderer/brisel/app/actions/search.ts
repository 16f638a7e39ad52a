/*
 * Turns a search result into navigation by its type. Whatever matches no case ends at 'artifacts',
 * such as a pin that isn't a task.
 */
import type { SearchResult } from '../../api/conversations'
import { navigateTo, selectTask } from '../navigation'
import { focusComposerAfterDialog } from '../store/composer'
import { projects, selectedProject } from '../store/projects'

/** Leads to what was found. */
export function openSearchResult({ type, id = '', ...item }: SearchResult): void {
  focusComposerAfterDialog()
  const { route, sessionId } = item
  if (type === 'task' || (type === 'pin' && route === 'task')) selectTask(id)
  else if (type === 'project') {
    // The result's id may be a project's id, name or path.
    const project = projects.get().find((one) => [one.id, one.name, one.path].includes(id))
    navigateTo('projects')
    if (project) selectedProject.set(project)
  } else if (type === 'attachment' && typeof sessionId === 'string') selectTask(sessionId)
  else navigateTo(type === 'schedule' ? 'scheduled' : 'artifacts')
}

/** What the person does with a project, whichever screen shows: its dialog is a standing part. */
import { createStore } from '../../../lib/store'

interface ProjectDialog {
  readonly kind: 'settings' | 'delete'
  /** Null for a project that is not there yet. */
  readonly projectId: string | null
  /** Tells one opening from the next. */
  readonly opened: number
}

export const projectDialog = createStore<ProjectDialog | null>(null)

let lastOpened = 0
const open = (kind: ProjectDialog['kind'], projectId: string | null): void =>
  projectDialog.set({ kind, projectId, opened: (lastOpened += 1) })

export const openProjectSettings = (projectId: string | null): void => open('settings', projectId)

export const askToDeleteProject = (projectId: string): void => open('delete', projectId)

/** Who only looks something up for the settings goes on in them afterwards. Every other step closes them. */
export function keepProjectDialog(step: () => void): void {
  const kept = projectDialog.get()
  step()
  projectDialog.set(kept)
}

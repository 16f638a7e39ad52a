/** Steps of the person. Each shows the workspace for code, wherever it was taken. */
import { changeWorkspace } from '../../state/navigation'
import { focusComposer } from '../../state/store/composer'
import { openCodeRoute, selectCodeTask } from '../data/navigation'

export function showCodeTask(id: string): void {
  selectCodeTask(id)
  changeWorkspace('code')
}

export function startCodeTask(): void {
  selectCodeTask(null)
  changeWorkspace('code')
  // On that screen already, no new one takes the focus.
  focusComposer()
}

export function showCodeRoute(...route: Parameters<typeof openCodeRoute>): void {
  openCodeRoute(...route)
  changeWorkspace('code')
}

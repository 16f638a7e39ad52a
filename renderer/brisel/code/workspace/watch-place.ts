import { codeNavigation, type CodeNavigation } from '../data/navigation'
import { taskActionError } from '../data/task-actions'
import { connectorsReturn } from '../places/connectors-return'
import { leavePanels } from '../places/open-panels'
import { projectDialog } from '../places/project-dialog'

const placeOf = ({ selectedId, isNewTask, route }: CodeNavigation): string =>
  [selectedId, isNewTask, route].join()

/** What belongs to one place does not follow the person to the next. Gives back how to end that. */
export function watchCodePlace(): () => void {
  let last = placeOf(codeNavigation.get())
  return codeNavigation.subscribe(() => {
    const place = placeOf(codeNavigation.get())
    const isLookingUp = connectorsReturn.get() !== null
    // Who is there already, and asks for it once more, has not turned away from what waits.
    if (place !== last || !isLookingUp) projectDialog.set(null)
    if (place === last) return
    last = place
    taskActionError.set('')
    leavePanels()
    connectorsReturn.set(null)
  })
}

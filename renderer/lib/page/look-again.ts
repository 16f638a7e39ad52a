import { endAll } from '../end-all'
import { isWindowVisible, onWindowVisibilityChange } from './window-visibility'

/** Looks every so often while somebody can see the window, and when it comes back. Gives back how to end that. */
export function lookAgain(look: () => unknown, everyMs: number): () => void {
  const lookIfSeen = () => {
    if (isWindowVisible()) void look()
  }
  const timer = setInterval(lookIfSeen, everyMs)
  return endAll([() => clearInterval(timer), onWindowVisibilityChange(lookIfSeen)])
}

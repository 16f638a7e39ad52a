/** A browser at the hosted service takes a while to start: it is asked for before the agent needs it. */
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { host } from '../../../platform/host'
import { provisionBrowser } from '../../api/browse'
import { selection } from '../store/selection'
import { browserControls } from './controls'
import { browserOffered } from './offer'

const ONCE_IN_MS = 120_000

/** By task, when it was asked for last. */
const asked = new Map<string, number>()

/** @param key the task that will need it, or what stands for one */
export function warmUp(key: string, provision: () => Promise<unknown> = provisionBrowser): void {
  const now = Date.now()
  for (const [one, at] of asked) if (now - at >= ONCE_IN_MS) asked.delete(one)
  if (asked.has(key)) return
  asked.set(key, now)
  // Without it the first page comes later.
  provision().catch(() => undefined)
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchWarmUp(): () => void {
  if (!host.isWeb) return () => {}
  const forTask = () => {
    const { route, activeTaskId } = selection.get()
    const isUsed = Boolean(browserControls.get()?.sessionId)
    if (route === 'task' && activeTaskId && isUsed && browserOffered.get()) warmUp(activeTaskId)
  }
  const forWindow = () => {
    if (isWindowVisible() && browserOffered.get()) warmUp('web-session')
  }
  return endAll([
    browserControls.subscribe(forTask),
    // Whoever writes in such a task will soon send something.
    onEvent(document, 'input', forTask),
    onWindowVisibilityChange(forWindow),
    browserOffered.subscribe(forWindow),
  ])
}

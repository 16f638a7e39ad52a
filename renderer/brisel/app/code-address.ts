/** The page's process may die: the address of the desktop's page also says what of the workspace for code shows. */
import { endAll } from '../../lib/end-all'
import { host } from '../../platform/host'
import { codeNavigation, CODE_ROUTES } from '../code/data/navigation'
import { showCodeRoute, showCodeTask, startCodeTask } from '../code/places/steps'
import { goesOn } from '../state/route-paths'
import { workspace } from '../state/store/frame'

const NAME = 'code'

/** Begins there, if the page that died was there. */
export function startAtCodeAddress(): void {
  const place = new URLSearchParams(window.location.search).get(NAME)
  if (place === null || host.isWeb || !goesOn()) return
  const route = CODE_ROUTES.find((name) => name === place)
  if (route) showCodeRoute(route)
  else if (place === '') startCodeTask()
  else showCodeTask(place)
}

function noteCodeAddress(): void {
  const { route, selectedId } = codeNavigation.get()
  const place = new URLSearchParams({ [NAME]: route ?? selectedId ?? '' })
  const search = workspace.get() === 'code' ? `?${place}` : window.location.pathname
  window.history.replaceState(null, '', search + window.location.hash)
}

/** Gives back how to end that. */
export function watchCodeAddress(): () => void {
  if (host.isWeb) return () => {}
  noteCodeAddress()
  return endAll([workspace.subscribe(noteCodeAddress), codeNavigation.subscribe(noteCodeAddress)])
}

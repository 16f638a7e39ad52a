import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { RouterProvider } from 'react-router'
import '../../lib/english-home'
import { whenIdle } from '../../lib/idle-steps'
import { useStore } from '../../lib/store'
import { loadTypesetter } from '../components/markdown/MathFormula'
import { useToasts } from '../components/shell/toasts'
import { UsageContext } from '../state/account/usage'
import { openConversation } from '../state/settle/open-conversation'
import { startData } from '../state/start'
import { useAccountUsage } from '../state/account/account-usage'
import { Frame } from './Frame'
import { enterHome, enterProjectDetail, enterRoute, enterScheduleDetail } from '../state/navigation'
import { BriselProvider, type AppRouteContext } from './route-context'
import { initialRouteFromUrl } from '../state/route-paths'
import { createAppRouter } from './router'
import { connectNotices } from '../state/store/notices'
import { pendingProjectId, selectedProject } from '../state/store/projects'
import { builtRoutes, select, selection, type AppRouteName } from '../state/store/selection'
import { bootState } from './boot/boot'
import { loadSettings } from './dialogs/AppDialogs'
import { screens } from './screens'
import { useBootDecisions } from './useBootDecisions'

const shell = <Frame />

/** Begins where the address leads, before anything of it has loaded. */
function startRouter() {
  const { selectedProjectId, ...start } = initialRouteFromUrl()
  builtRoutes.set(new Set(Object.keys(screens) as readonly AppRouteName[]))
  pendingProjectId.set(selectedProjectId)
  select(start)
  return createAppRouter()
}

const NOTHING_TO_DO_MS = 1000

/** What the person will want next is there before they ask, and home doesn't wait for it. */
function loadWhileIdle(): () => void {
  const parts = [
    ...Object.values(screens).map(({ Part }) => Part.load),
    loadSettings,
    loadTypesetter,
  ]
  const loadNext = () => {
    void parts.shift()?.()
    return parts.length > 0
  }
  let timer = 0
  const begin = () => {
    if (bootState.get() !== 'terminal') return
    endWatch()
    timer = window.setTimeout(whenIdle, NOTHING_TO_DO_MS, loadNext)
  }
  const endWatch = bootState.subscribe(begin)
  begin()
  return () => {
    endWatch()
    clearTimeout(timer)
  }
}

function enter(route: AppRouteName): void {
  enterRoute(route)
  screens[route]?.onEnter?.()
}

/** The workspace, from the end of the boot to the end of the window. */
export function App() {
  const [router] = useState(startRouter)
  // What the first address asks for may come while the App is drawn out of sight. The provider doesn't
  // listen there, so it begins anew with what there is.
  const listen = useCallback((changed: () => void) => router.subscribe(changed), [router])
  const isLoaded = useSyncExternalStore(listen, () => router.state.initialized)
  const toasts = useToasts()
  useEffect(() => connectNotices(toasts))
  useEffect(startData, [])
  useEffect(loadWhileIdle, [])
  useBootDecisions()

  const { route, activeTaskId, selectedScheduleId } = useStore(selection)
  const project = useStore(selectedProject)
  const selectedProjectId = project?.id ?? project?.name ?? null
  const context = useMemo<AppRouteContext>(
    () => ({
      shell,
      route,
      activeTaskId,
      selectedProjectId,
      selectedScheduleId,
      enterHome,
      enterRoute: enter,
      openConversation: (id, data) => void openConversation(id, data),
      enterProjectDetail,
      enterScheduleDetail,
    }),
    [route, activeTaskId, selectedProjectId, selectedScheduleId],
  )
  return (
    <BriselProvider value={context}>
      <UsageContext value={useAccountUsage()}>
        <RouterProvider key={String(isLoaded)} router={router} />
      </UsageContext>
    </BriselProvider>
  )
}

import { useEffect, useMemo, useState } from 'react'
import { RouterProvider } from 'react-router'
import '../../lib/english'
import { useStore } from '../../lib/store'
import { useToasts } from '../components/shell/toasts'
import { UsageContext } from '../state/account/usage'
import { openConversation } from '../state/data/open-conversation'
import { startData } from '../state/data/start'
import { useAccountUsage } from '../state/data/usage'
import { Frame } from './Frame'
import { enterHome, enterProjectDetail, enterRoute, enterScheduleDetail } from '../state/navigation'
import { BriselProvider, type AppRouteContext } from './route-context'
import { initialRouteFromUrl } from '../state/route-paths'
import { createAppRouter } from './router'
import { connectNotices } from '../state/store/notices'
import { pendingProjectId, selectedProject } from '../state/store/projects'
import { select, selection } from '../state/store/selection'
import { useBootDecisions } from './useBootDecisions'

const shell = <Frame />

/** Begins where the address leads, before anything of it has loaded. */
function startRouter() {
  const { selectedProjectId, ...start } = initialRouteFromUrl()
  pendingProjectId.set(selectedProjectId)
  select(start)
  return createAppRouter()
}

/** The workspace, from the end of the boot to the end of the window. */
export function App() {
  const [router] = useState(startRouter)
  const toasts = useToasts()
  useEffect(() => connectNotices(toasts))
  useEffect(startData, [])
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
      enterRoute,
      openConversation: (id, data) => void openConversation(id, data),
      enterProjectDetail,
      enterScheduleDetail,
    }),
    [route, activeTaskId, selectedProjectId, selectedScheduleId],
  )
  return (
    <BriselProvider value={context}>
      <UsageContext value={useAccountUsage()}>
        <RouterProvider router={router} />
      </UsageContext>
    </BriselProvider>
  )
}

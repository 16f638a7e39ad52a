/**
 * Keeps the address and the App in step, so that back and forward work. All effects run with the
 * drawing that they belong to: one that came later would undo what the person has done since.
 */
import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import {
  createBrowserRouter,
  createMemoryRouter,
  Navigate,
  Outlet,
  redirect,
  useLoaderData,
  useLocation,
  useNavigate,
  useNavigation,
  useNavigationType,
  useParams,
  type RouteObject,
} from 'react-router'
import { host } from '../../platform/host'
import {
  fetchConversationForRoute,
  type ConversationRouteData,
} from '../state/settle/open-conversation'
import { useBrisel } from './route-context'
import {
  notePath,
  openedPath,
  pathForRoute,
  ROUTE_SECTIONS,
  sectionPath,
} from '../state/route-paths'
import { ScreenFailed } from '../components/shell/screen-states'
import { isOptimisticConversationId } from '../state/store/held-ids'
import type { AppRouteName } from '../state/store/selection'

export async function conversationRouteLoader(params: {
  readonly conversationId?: string
}): Promise<ConversationRouteData | Response> {
  const id = params.conversationId ?? ''
  if (isOptimisticConversationId(id)) return { id, optimistic: true }
  const result = await fetchConversationForRoute(id)
  switch (result.status) {
    case 'not_found':
      return redirect('/')
    case 'unavailable':
      return { id, unavailable: true }
    case 'ok':
      return { id, task: result.task, knownIds: result.knownIds }
  }
}

/** Marks a navigation that follows what the App shows already. */
const BY_THE_APP = 'by-the-app'

/**
 * Whether the App should enter the route that is drawn. Where the App itself led here, it may have
 * gone on meanwhile.
 * @param isShown the App shows what the route stands for
 */
function useIsWanted(isShown: boolean): boolean {
  const { state } = useLocation()
  const isBackOrForward = useNavigationType() === 'POP'
  return isShown || state !== BY_THE_APP || isBackOrForward
}

/** Ids go into a path as they are, and come out encoded. */
const isSamePath = (one: string, other: string): boolean =>
  new URL(one, 'http://app').pathname === new URL(other, 'http://app').pathname

/** Draws the App, and writes its changes into the address. */
function RouteSync() {
  const { shell, route, activeTaskId, selectedProjectId, selectedScheduleId } = useBrisel()
  const { pathname } = useLocation()
  const pending = useNavigation().location?.pathname
  const navigate = useNavigate()
  const path = pathForRoute(route, activeTaskId, selectedProjectId, selectedScheduleId)
  const isFirst = useRef(true)
  const follow = useEffectEvent((next: string | null) => {
    if (next === null || isSamePath(next, pending ?? pathname)) return
    // Back to where the address still is: that calls off what is being loaded.
    void navigate(next, { replace: isSamePath(next, pathname), state: BY_THE_APP })
  })
  useLayoutEffect(() => {
    // The first address leads the App, not the other way round.
    if (isFirst.current) isFirst.current = false
    else follow(path)
  }, [path])
  return (
    <>
      {shell}
      <Outlet />
    </>
  )
}

function HomeRoute() {
  const { enterHome, route } = useBrisel()
  const isWanted = useIsWanted(route === 'home')
  const { key } = useLocation()
  const enter = useEffectEvent(() => {
    if (isWanted) enterHome()
  })
  // Also when a task that was opened from here turns out to be gone.
  useLayoutEffect(() => enter(), [key])
  return null
}

function ConversationRoute() {
  const { openConversation, activeTaskId } = useBrisel()
  const data: ConversationRouteData = useLoaderData()
  const { conversationId = '' } = useParams()
  const isWanted = useIsWanted(activeTaskId === conversationId)
  const open = useEffectEvent((id: string, loaded: ConversationRouteData) => {
    if (isWanted) openConversation(id, loaded)
  })
  useLayoutEffect(() => {
    if (data.id === conversationId) open(conversationId, data)
  }, [conversationId, data])
  return null
}

function ProjectRoute() {
  const { enterProjectDetail, route } = useBrisel()
  const { projectId = '' } = useParams()
  const isWanted = useIsWanted(route === 'projects')
  const navigate = useNavigate()
  const enter = useEffectEvent(async (id: string, isCurrent: () => boolean) => {
    if (!isWanted) return
    const isKnown = await enterProjectDetail(id)
    if (!isKnown && isCurrent()) await navigate('/projects', { replace: true })
  })
  useLayoutEffect(() => {
    let isCurrent = true
    void enter(projectId, () => isCurrent)
    return () => {
      isCurrent = false
    }
  }, [projectId])
  return null
}

function ScheduleRoute() {
  const { enterScheduleDetail, selectedScheduleId, route } = useBrisel()
  const { scheduleId = '' } = useParams()
  const isWanted = useIsWanted(route === 'schedule-detail' && selectedScheduleId === scheduleId)
  const enter = useEffectEvent((id: string) => {
    if (isWanted) enterScheduleDetail(id)
  })
  useLayoutEffect(() => enter(scheduleId), [scheduleId])
  return null
}

function SectionRoute({ name }: { readonly name: AppRouteName }) {
  const { enterRoute, route } = useBrisel()
  const isWanted = useIsWanted(route === name)
  const enter = useEffectEvent((section: AppRouteName) => {
    if (isWanted) enterRoute(section)
  })
  useLayoutEffect(() => enter(name), [name])
  return null
}

const routes: RouteObject[] = [
  {
    element: <RouteSync />,
    errorElement: <ScreenFailed onRetry={() => location.reload()} />,
    // The App is there at once: what a route loads, its screen waits for.
    hydrateFallbackElement: <></>,
    children: [
      { index: true, element: <HomeRoute /> },
      {
        path: 'c/:conversationId',
        element: <ConversationRoute />,
        loader: ({ params }) => conversationRouteLoader(params),
      },
      { path: 'projects/:projectId', element: <ProjectRoute /> },
      { path: 'scheduled/:scheduleId', element: <ScheduleRoute /> },
      ...ROUTE_SECTIONS.map((name) => ({
        path: sectionPath(name),
        element: <SectionRoute name={name} />,
      })),
      { path: '*', element: <Navigate to="/" replace /> },
    ],
  },
]

export function createAppRouter() {
  if (host.isWeb) return createBrowserRouter(routes)
  const router = createMemoryRouter(routes, { initialEntries: [openedPath()] })
  notePath(router.state.location.pathname)
  // What loads is on the screen already.
  router.subscribe(({ location, navigation }) =>
    notePath((navigation.location ?? location).pathname),
  )
  return router
}

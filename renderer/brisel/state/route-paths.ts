/** How the App's screens are written as addresses. */
import { isTemporaryId } from '../../lib/temporary-id'
import { host } from '../../platform/host'
import type { AppRouteName, Selection } from './store/selection'

export const ROUTE_SECTIONS = [
  'projects',
  'scheduled',
  'artifacts',
  'tasks',
  'channels',
  'customize',
  'skills',
  'memory',
  'compare',
  'publish',
] as const satisfies readonly AppRouteName[]

type Section = (typeof ROUTE_SECTIONS)[number]

const ROUTE_PATH_ALIASES: Readonly<Partial<Record<AppRouteName, string>>> = {
  customize: 'connect',
}

export const sectionPath = (route: AppRouteName): string => ROUTE_PATH_ALIASES[route] ?? route

const withId = (path: string, id: string | null): string => (id ? `${path}/${id}` : path)

/** Null leaves the address as it is: the server does not know the task yet. */
export function pathForRoute(
  route: AppRouteName | '',
  activeTaskId: string | null,
  selectedProjectId: string | null,
  selectedScheduleId: string | null,
): string | null {
  if (route === '' || route === 'home') return '/'
  if (route === 'projects') return withId('/projects', selectedProjectId)
  if (route === 'schedule-detail') return withId('/scheduled', selectedScheduleId)
  if (route !== 'task') return `/${sectionPath(route)}`
  if (!activeTaskId) return '/'
  return isTemporaryId(activeTaskId) ? null : `/c/${activeTaskId}`
}

export interface InitialRoute extends Selection {
  readonly selectedProjectId: string | null
}

const HOME: InitialRoute = {
  route: 'home',
  activeTaskId: null,
  selectedProjectId: null,
  selectedScheduleId: null,
}

function decoded(text: string): string | null {
  try {
    return decodeURIComponent(text)
  } catch {
    return null
  }
}

/**
 * The path that the page was opened with. The desktop's page has but one address, and keeps its path
 * behind the "#": when its process dies, it is opened there again. A reload begins at home, since it
 * mostly means another account.
 */
export function openedPath(): string {
  if (host.isWeb) return window.location.pathname
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return load?.type === 'navigate' ? window.location.hash.slice(1) || '/' : '/'
}

/** Keeps the path of a desktop's page for the next time that it is opened. */
export function notePath(path: string): void {
  window.history.replaceState(null, '', `#${path}`)
}

/** Where a page starts. */
export function initialRouteFromUrl(path = openedPath()): InitialRoute {
  const [, kind, rest] = /^\/(c|projects|scheduled)\/(.+)$/s.exec(path) ?? []
  const id = rest === undefined ? null : decoded(rest)
  if (kind === 'c') return id === null ? HOME : { ...HOME, route: 'task', activeTaskId: id }
  if (kind === 'projects') return { ...HOME, route: 'projects', selectedProjectId: id }
  if (kind === 'scheduled') {
    return { ...HOME, route: id ? 'schedule-detail' : 'scheduled', selectedScheduleId: id }
  }
  const word = path.replace(/^\/+/, '')
  const section = ROUTE_SECTIONS.find((name: Section) => sectionPath(name) === word)
  return section ? { ...HOME, route: section } : HOME
}

/**
 * Keeps the address and the App in step. What a person chooses is on the screen at once; the address
 * follows, and what belongs to it is loaded. The first address, back and forward lead the App instead.
 */
import { endAll } from '../../lib/end-all'
import { onEvent } from '../../lib/page/on-event'
import { host } from '../../platform/host'
import { fetchProjects } from '../api/projects'
import type { ProjectRecord } from '../lib/projects'
import { openedPath, pathForRoute, placeAt, type Place } from './route-paths'
import { fetchConversationForRoute, loadOpenedConversation } from './settle/open-conversation'
import { isOptimisticConversationId } from './store/held-ids'
import { pendingProjectId, projects, selectedProject, setProjects } from './store/projects'
import { select, selection, type AppRouteName } from './store/selection'
import { conversationErrorId } from './store/tasks'

/**
 * Where the person has been on the desktop. The window's own history outlives a reload, and with it
 * mostly the account.
 */
let trail: readonly string[] = ['/']
let trailAt = 0

/** The page's process may die: its address says where the next one begins. */
const noteTrail = (): void => window.history.replaceState(null, '', `#${trail[trailAt] ?? '/'}`)

export const currentPath = (): string =>
  host.isWeb ? window.location.pathname : (trail[trailAt] ?? '/')

function pushPath(path: string): void {
  if (host.isWeb) return window.history.pushState(null, '', path)
  trail = [...trail.slice(0, trailAt + 1), path]
  trailAt += 1
  noteTrail()
}

function replacePath(path: string): void {
  if (host.isWeb) return window.history.replaceState(null, '', path)
  trail = trail.with(trailAt, path)
  noteTrail()
}

/** Back by a negative number of steps, forward by a positive one. */
export function goInHistory(steps: number): void {
  if (host.isWeb) return window.history.go(steps)
  if (!(trailAt + steps in trail)) return
  trailAt += steps
  noteTrail()
  leadApp()
}

const isNamed = (key: string | null) => (project: ProjectRecord) =>
  project.id === key || project.name === key

function shownPath(): string | null {
  const project = selectedProject.get()
  const selectedProjectId = pendingProjectId.get() ?? project?.id ?? project?.name ?? null
  return pathForRoute({ ...selection.get(), selectedProjectId })
}

/** The path of what the App shows, as far as the address has followed. */
let followedPath: string | null = null

function followApp(): void {
  const path = shownPath()
  if (path === followedPath) return
  followedPath = path
  if (path === null) return
  if (path !== currentPath()) pushPath(path)
  void enter(placeAt(path))
}

/** A step of the person changes several stores, and the address is of them all. */
let isFollowDue = false
function followSoon(): void {
  if (isFollowDue) return
  isFollowDue = true
  queueMicrotask(() => {
    isFollowDue = false
    followApp()
  })
}

/** For what turns out about the place that the person is at already: it is no step from there. */
function amendPlace(change: () => void): void {
  change()
  followedPath = shownPath()
  if (followedPath !== null && followedPath !== currentPath()) replacePath(followedPath)
}

function show({ route, activeTaskId, selectedProjectId, selectedScheduleId }: Place): void {
  if (route === 'projects') {
    const known = projects.get().find(isNamed(selectedProjectId))
    selectedProject.set(known ?? null)
    pendingProjectId.set(known ? null : selectedProjectId)
  } else pendingProjectId.set(null)
  select({
    route,
    ...(activeTaskId && { activeTaskId }),
    ...(selectedScheduleId && { selectedScheduleId }),
  })
}

function leadApp(): void {
  const place = placeAt(currentPath())
  amendPlace(() => show(place))
  void enter(place)
}

let onEnter: (route: AppRouteName) => void = () => {}

/** Only what the latest place has asked for may still change what the person sees. */
let latest: Place | null = null

/** Loads what belongs to a place that the App shows. */
async function enter(place: Place): Promise<void> {
  latest = place
  const { route, activeTaskId, selectedProjectId } = place
  if (route === 'task' && activeTaskId) return loadTask(place, activeTaskId)
  conversationErrorId.set(null)
  if (selectedProjectId) return findProject(place, selectedProjectId)
  onEnter(route)
}

async function loadTask(place: Place, id: string): Promise<void> {
  if (isOptimisticConversationId(id)) return loadOpenedConversation(id, { id, optimistic: true })
  const result = await fetchConversationForRoute(id)
  const { route, activeTaskId } = selection.get()
  if (latest !== place || route !== 'task' || activeTaskId !== id) return
  switch (result.status) {
    case 'not_found':
      return amendPlace(() => select({ route: 'home' }))
    case 'unavailable':
      return loadOpenedConversation(id, { id, unavailable: true })
    case 'ok':
      return loadOpenedConversation(id, { id, task: result.task, knownIds: result.knownIds })
  }
}

async function findProject(place: Place, id: string): Promise<void> {
  const fresh = await fetchProjects()
  if (latest !== place || selection.get().route !== 'projects') return
  amendPlace(() => {
    pendingProjectId.set(null)
    // A project always exists: an empty list could not be had, and says nothing of this one.
    if (fresh.length === 0) return
    setProjects(fresh)
    selectedProject.set(fresh.find(isNamed(id)) ?? null)
  })
}

/** A step to an address that comes from outside the page. */
export function goToPath(path: string): void {
  if (path !== currentPath()) pushPath(path)
  leadApp()
}

/** Once more, for what could not be had. */
export const reloadPlace = (): Promise<void> => enter(placeAt(currentPath()))

/**
 * Begins where the page was opened.
 * @param entered hears of each screen that an address leads to
 */
export function startAtAddress(entered: (route: AppRouteName) => void): void {
  onEnter = entered
  trail = [openedPath()]
  trailAt = 0
  if (!host.isWeb) noteTrail()
  leadApp()
}

/** From then on they stay in step. Gives back how to end that. */
export function watchAddress(): () => void {
  const ends = [selection, selectedProject, pendingProjectId].map((store) =>
    store.subscribe(followSoon),
  )
  if (host.isWeb) ends.push(onEvent(window, 'popstate', leadApp))
  followApp()
  return endAll(ends)
}

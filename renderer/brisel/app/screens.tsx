/** Every screen of the App: one line here and one folder in `views/`. */
import type { ComponentType } from 'react'
import { createPart, type Part } from '../../lib/part'
import type { SearchResult } from '../api/search'
import type { SidebarEntry } from '../components/shell/sidebar/ChatNavigation'
import { reloadArtifacts } from '../state/data/artifacts'
import { reloadProjects } from '../state/data/projects'
import { navigateTo, openProjectById } from '../state/navigation'
import type { AppRouteName } from '../state/store/selection'
import { ScreenLoading } from '../components/shell/screen-states'
import { HomeScreen } from '../views/home/HomeScreen'

/**
 * A type claimed in `finds` ends the matter in `openSearchResult`: it calls `open` and returns,
 * before any task is selected or any file opened.
 */
export interface ScreenEntry {
  /**
   * Renders without props and carries a `load` that gives a promise. For home that promise has
   * already settled.
   */
  readonly Part: Part<object>
  /** Where the sidebar lists it. */
  readonly sidebar?: SidebarEntry
  /** What the search finds that only this screen can show. */
  readonly finds?: {
    /**
     * Compared with a result's `type` in the order of the table, and the first match wins. Two
     * screens with the same type would leave the later one unreachable from the search.
     */
    readonly type: string
    readonly open: (result: SearchResult) => void
  }
  /** When the address leads there. */
  readonly onEnter?: () => void
}

/**
 * The `import()` stays inside `load`, so building the table loads none of these modules; a static
 * import would bring the screen in with the App. The views export by name, so each loader takes
 * its component out of the module.
 */
const screen = (
  load: () => Promise<ComponentType>,
  rest: Omit<ScreenEntry, 'Part'> = {},
): ScreenEntry => ({ Part: createPart(load, ScreenLoading), ...rest })

/** The first thing that most people see comes with the App. */
const first = (Component: ComponentType): ScreenEntry => ({
  Part: Object.assign(() => <Component />, { load: () => Promise.resolve() }),
})

/**
 * A route may have no entry, as `channels` has none, so a lookup can give undefined. The order of
 * the keys is also the order of `sidebarEntries`.
 */
export const screens: Readonly<Partial<Record<AppRouteName, ScreenEntry>>> = {
  home: first(HomeScreen),
  task: screen(async () => (await import('../views/chat/TaskScreen')).TaskScreen),
  projects: screen(async () => (await import('../views/projects/ProjectsView')).ProjectsView, {
    sidebar: { label: 'sidebar.nav.projects', icon: 'folder' },
    finds: { type: 'project', open: ({ id }) => openProjectById(id) },
    // `void` drops the promise: whoever calls `onEnter` gets nothing to wait for.
    onEnter: () => void reloadProjects(),
  }),
  scheduled: screen(async () => (await import('../views/schedules/ScheduledView')).ScheduledView, {
    sidebar: { label: 'sidebar.nav.scheduled', icon: 'clock' },
    finds: { type: 'schedule', open: () => navigateTo('scheduled') },
  }),
  'schedule-detail': screen(
    async () => (await import('../views/schedules/ScheduleDetail')).ScheduleDetail,
  ),
  artifacts: screen(async () => (await import('../views/artifacts/ArtifactsView')).ArtifactsView, {
    sidebar: { label: 'sidebar.nav.artifacts', icon: 'spark' },
    onEnter: () => void reloadArtifacts(),
  }),
  customize: screen(
    async () => (await import('../views/connections/CustomizeView')).CustomizeView,
    { sidebar: { label: 'sidebar.nav.connectApps', icon: 'link' } },
  ),
  memory: screen(async () => (await import('../views/memories/MemoriesView')).MemoriesView, {
    sidebar: { label: 'sidebar.nav.memories', icon: 'brain', group: 'agent' },
  }),
  publish: screen(async () => (await import('../views/publish/PublishView')).PublishView),
  skills: screen(async () => (await import('../views/skills/SkillsView')).SkillsView, {
    sidebar: { label: 'sidebar.nav.skillsLibrary', icon: 'cube', group: 'agent' },
  }),
  compare: screen(async () => (await import('../views/compare/CompareView')).CompareView, {
    sidebar: { label: 'sidebar.nav.compare', icon: 'columns', group: 'agent' },
  }),
  tasks: screen(async () => (await import('../views/tasks/TasksView')).TasksView),
}

/**
 * A screen without `sidebar` gives an empty array, which `flatMap` drops: `home` leaves nothing,
 * `memory` becomes its label, icon and group with `route: 'memory'`. The cast is needed because
 * `Object.entries` widens the keys to plain strings.
 */
export const sidebarEntries = Object.entries(screens).flatMap(([route, { sidebar }]) =>
  sidebar ? { ...sidebar, route: route as AppRouteName } : [],
)

/*
 * Binds the stores and the navigation to the Sidebar, which gets what it shows and does through
 * props. AppSidebar reads tasks, pins, schedules, settings and server state and draws again when
 * one of them changes. What the person does goes back out through handlers that navigate, open a
 * dialog or change a task, and the result returns by way of the stores.
 */
import { useStore } from '../../lib/store'
import { UserMenu } from '../components/shell/account/UserMenu'
import { openMoveTask, openServerHelp } from '../components/shell/open-dialogs'
import { NoticesMenu } from '../components/shell/NoticesMenu'
import { Sidebar } from '../components/shell/sidebar/Sidebar'
import type { TaskRowActions } from '../components/shell/sidebar/SidebarTaskRow'
import { useCurrentUser } from '../state/account/useCurrentUser'
import { pinTask, renameTask, unpinTask } from '../state/actions/tasks'
import { useConnectors } from '../state/data/connections'
import { serverActivity } from '../state/data/local-server'
import { pins } from '../state/data/pins'
import { refreshData } from '../state/data/refresh'
import { schedules } from '../state/data/schedules'
import {
  openNotice,
  readAllNotices,
  serverNotices,
  showNotices,
} from '../state/actions/server-notices'
import { settings } from '../state/data/settings'
import { navigateTo, openSchedule, openSearch, selectTask, showNewTask } from '../state/navigation'
import { handleDeleteTask } from '../state/settle/delete-task'
import { workspace } from '../state/store/frame'
import { openSettings, settingsPlace } from '../state/settings-dialog'
import { selection } from '../state/store/selection'
import { agentLabel, isServerOnline } from '../state/store/server'
import { listedTasks, tasksStatus } from '../state/store/tasks'
import { inFlightIds } from '../state/store/work'
import { sidebarEntries } from './screens'

/**
 * Made once, outside the component, so the rows get the same object at every drawing. The `void`
 * wrappers drop the promises, so a row can't wait for a pin, a rename or a deletion to finish.
 */
const actions: TaskRowActions = {
  onSelectTask: selectTask,
  onOpenSchedule: openSchedule,
  onPinTask: (task) => void pinTask(task),
  onUnpinTask: (id) => void unpinTask(id),
  onRenameTask: (id, title) => void renameTask(id, title),
  onDeleteTask: (id) => void handleDeleteTask(id),
  onMoveTaskToProject: (task) => void openMoveTask(task),
}

interface AppSidebarProps {
  readonly collapsed?: boolean
  /** Missing where the sidebar stays. */
  readonly onToggle?: () => void
}

export function AppSidebar({ collapsed = false, onToggle }: AppSidebarProps) {
  // activeTaskId is handed on only while the route is 'task'; on other screens no row is given as
  // active, whatever the store holds.
  const { route, activeTaskId } = useStore(selection)
  const shownWorkspace = useStore(workspace)
  // Null means the server is not busy. The Sidebar then gets serverBusy false and an undefined
  // kind.
  const activity = useStore(serverActivity)
  const user = useCurrentUser()
  // Several hooks are called right inside these props. They run at every drawing in the same
  // order, so none of them may move behind a condition or an early return. A schedule's own page
  // has no entry in the list, so 'schedule-detail' is passed as 'scheduled' to mark the entry it
  // belongs to.
  return (
    <Sidebar
      collapsed={collapsed}
      onToggleCollapsed={onToggle}
      onOpenSearch={openSearch}
      notices={<Notices />}
      entries={sidebarEntries}
      activeRoute={route === 'schedule-detail' ? 'scheduled' : route}
      onNavigate={navigateTo}
      counts={{ scheduled: useStore(schedules).length, customize: useConnectors().length }}
      workspace={shownWorkspace}
      onNewTask={showNewTask}
      tasks={{
        tasks: useStore(listedTasks),
        pins: useStore(pins),
        schedules: useStore(schedules),
        inFlightIds: useStore(inFlightIds),
        tasksStatus: useStore(tasksStatus),
        onRetryTasks: refreshData,
        onViewAll: () => navigateTo('tasks'),
        activeTaskId: route === 'task' ? activeTaskId : null,
        agentLabel: useStore(agentLabel),
        showCounters: useStore(settings).showCounters === true,
        actions,
      }}
      footer={{
        serverOnline: useStore(isServerOnline),
        serverBusy: activity !== null,
        serverBusyKind: activity ?? undefined,
        userMenu: user && <UserMenu user={user} onOpenSettings={() => openSettings()} />,
        onShowServerHelp: () => void openServerHelp(),
        onOpenSettings: openSettings,
        settingsActive: useStore(settingsPlace) !== null,
      }}
    />
  )
}

/**
 * Subscribes to the notices on its own, so a new notice draws this menu again without AppSidebar
 * having to read that store.
 */
function Notices() {
  return (
    <NoticesMenu
      {...useStore(serverNotices)}
      showList={() => void showNotices()}
      openNotice={(notice) => void openNotice(notice)}
      markAllRead={readAllNotices}
    />
  )
}

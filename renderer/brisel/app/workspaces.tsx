/** The App's workspaces. One loads when it is first opened, and then stays, hidden, as it was left. */
import type { ComponentType } from 'react'
import { createPart } from '../../lib/part'
import { startCodeTask } from '../code/places/steps'
import { onCodeModeChange, readCodeModePreference } from '../lib/settings/code-mode-preference'
import { ScreenLoading } from '../components/shell/screen-states'
import { ChatNavigation } from '../components/shell/sidebar/ChatNavigation'
import { showNewTask } from '../state/navigation'
import type { AppWorkspace } from '../state/store/frame'
import { Screen } from './Screen'
import { sidebarEntries } from './screens'

interface WorkspaceEntry {
  /** Everything else it reads from stores. One that is not active asks nobody for anything. */
  readonly Part: ComponentType<{ readonly isActive: boolean }>
  /** The sidebar's own part for it, between the switch and the footer. */
  readonly Navigation: ComponentType<{ readonly isHidden: boolean }>
  /** What Ctrl+N does. */
  readonly startTask: () => void
}

const ToScreens: WorkspaceEntry['Navigation'] = ({ isHidden }) => (
  <ChatNavigation entries={sidebarEntries} isHidden={isHidden} />
)

/** Keeps the sidebar's foot where it is. */
const Room = () => <div className="grow" />

export const workspaces: Readonly<Record<AppWorkspace, WorkspaceEntry>> = {
  brisel: { Part: Screen, Navigation: ToScreens, startTask: showNewTask },
  code: {
    Part: createPart(
      async () => (await import('../code/workspace/CodeWorkspaceView')).CodeWorkspaceView,
      ScreenLoading,
    ),
    Navigation: createPart(
      async () => (await import('../code/workspace/CodeNavigation')).CodeNavigation,
      Room,
    ),
    startTask: startCodeTask,
  },
}

/** Whoever switches code mode off wants nothing to go on there. Gives back how to end the watch. */
export function watchCodeTasks(): () => void {
  let wasOn = readCodeModePreference().enabled
  return onCodeModeChange(() => {
    const { enabled } = readCodeModePreference()
    if (wasOn && !enabled) void stopCodeTasks()
    wasOn = enabled
  })
}

const stopCodeTasks = async () => (await import('../code/data/stop-tasks')).stopCodeTasks()

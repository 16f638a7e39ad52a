/** What the window's frame shows around the screens. */
import { createStore } from '../../../lib/store'
import type { ComingSoonDialogProps } from '../../components/shell/ComingSoonDialog'
import type { AppWorkspace } from '../../components/shell/WorkspaceModeSwitch'
import type { TaskRecord } from '../../lib/turn/types'

export const workspace = createStore<AppWorkspace>('brisel')

export const sidebarCollapsed = createStore(false)
/** In narrow windows the sidebar lies over the page when it is called. */
export const navPopoutOpen = createStore(false)

export const searchOpen = createStore(false)
export const serverHelpOpen = createStore(false)
export const displaySettingsOpen = createStore(false)
export const taskToMove = createStore<TaskRecord | null>(null)
/** A connector that was asked for and that this build cannot connect itself. */
export const comingSoon = createStore<Omit<ComingSoonDialogProps, 'onClose'> | null>(null)

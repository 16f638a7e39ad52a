/** What the window's frame shows around the screens. */
import { createStore } from '../../../lib/store'

/** The chat workspace, or the one for code. */
export type AppWorkspace = 'brisel' | 'code'
export const workspace = createStore<AppWorkspace>('brisel')
/** Those that were opened. They stay as they are while another one shows. */
export const openedWorkspaces = createStore<ReadonlySet<AppWorkspace>>(new Set(['brisel']))

export const sidebarCollapsed = createStore(false)
/** In narrow windows the sidebar lies over the page when it is called. */
export const navPopoutOpen = createStore(false)

export const searchOpen = createStore(false)

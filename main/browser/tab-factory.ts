import { Tab } from './tab'
import type { ShowMenu, TabContext, TabFactory } from './tab-types'

/** Makes the tabs of a window. `closedPorts` are this machine's that no page may reach. */
export const createTabFactory =
  (closedPorts: () => readonly number[], showMenu: ShowMenu) =>
  (context: TabContext): TabFactory => ({
    create: (hooks, url) => new Tab({ context, hooks, closedPorts, showMenu }, { url }),
  })

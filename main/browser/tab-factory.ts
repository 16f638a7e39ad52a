import { Tab } from './tab'
import type { TabContext, TabFactory } from './tab-types'

/** Makes the tabs of a window. `closedPorts` are this machine's that no page may reach. */
export const createTabFactory =
  (closedPorts: () => readonly number[]) =>
  (context: TabContext): TabFactory => ({
    create: (hooks, url) => new Tab({ context, hooks, closedPorts }, { url }),
  })

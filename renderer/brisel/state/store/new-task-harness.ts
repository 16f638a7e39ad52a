import { createStore } from '../../../lib/store'

/** Who does the work of a chat task: the App's own agent, or the coding tool of this computer. */
export type Harness = 'vekko' | 'claude-code'

/** What the composer in view begins tasks with. */
export const newTaskHarness = createStore<Harness>('vekko')

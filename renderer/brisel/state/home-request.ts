/** What another part of the App wants the home screen to begin with. */
import { createStore } from '../../lib/store'
import type { TaskMode, TaskSample } from '../lib/task-modes/task-modes'

export type HomeRequest =
  | { readonly kind: 'examples' | 'own-work' }
  | {
      readonly kind: 'example'
      readonly id: string
      readonly title: string
      readonly mode: TaskMode
      readonly sample: TaskSample
      /** Sent at once where it can be, and put into the composer otherwise. */
      readonly send: boolean
    }

/** Waits until the composer can be written in. */
export const homeRequest = createStore<HomeRequest | null>(null)

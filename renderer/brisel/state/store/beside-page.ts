/** The page in the browser beside a screen on which tasks begin. The next one begins with it. */
import { createStore } from '../../../lib/store'

export interface BesidePage {
  readonly url: string
  /** Opens it in the browser of a task. */
  readonly giveTo: (taskId: string) => void
}

export const besidePage = createStore<BesidePage | null>(null)

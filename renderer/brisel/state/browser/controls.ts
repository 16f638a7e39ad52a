/** What the chat can do with the browser that the person and the agent share. */
import { createStore } from '../../../lib/store'

export interface BrowserControls {
  readonly sessionId: string | null
  /** The person has it now, as far as is known. */
  readonly isYours: boolean
  /** It can be seen beside the chat. */
  readonly paneShown: boolean
  readonly openBrowser: () => void
  /** Tells the agent that the browser is its own again. */
  readonly continueTask: () => void
  readonly stopTask: () => void
  readonly agentLabel: string
}

/** Of the task that is shown. Null where no browser is offered. */
export const browserControls = createStore<BrowserControls | null>(null)

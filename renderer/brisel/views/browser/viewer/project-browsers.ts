/*
 * Turns the hosted service's JSON list of browsers into typed records for the menu, reading each
 * field by itself so that callers need not know the service's names.
 */
import { type JsonRecord, recordsOf, textOf } from '../../../../../shared/json'

export interface RemoteTab {
  readonly id: string
  readonly title: string
  readonly url: string
  readonly isActive: boolean
}
/**
 * isHeld means a human has control. isWatched needs a viewer count above zero: 2 gives true, while
 * a missing count becomes NaN and gives false.
 */
export interface TaskBrowser {
  readonly taskId: string
  readonly sessionId: string
  readonly isHeld: boolean
  readonly isWatched: boolean
  readonly url: string
  readonly tabs: readonly RemoteTab[]
  /** Closed, and kept to be opened again. */
  readonly parked: readonly RemoteTab[]
}

/**
 * Only a literal true marks a tab as active; 1 or 'true' does not.
 */
const readTab = (tab: JsonRecord): RemoteTab => ({
  id: textOf(tab['id']),
  title: textOf(tab['title']),
  url: textOf(tab['url']),
  isActive: tab['active'] === true,
})

/** Reads the browsers of several tasks, as the hosted service lists them. */
export const readTaskBrowsers = (answer: JsonRecord): readonly TaskBrowser[] =>
  recordsOf(answer['browsers']).map((browser) => ({
    taskId: textOf(browser['conversation_id']),
    sessionId: textOf(browser['session_id']),
    isHeld: browser['holder'] === 'human',
    isWatched: Number(browser['viewers']) > 0,
    url: textOf(browser['url']),
    tabs: recordsOf(browser['tabs']).map(readTab),
    parked: recordsOf(browser['parked_tabs']).map(readTab),
  }))

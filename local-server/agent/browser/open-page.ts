import type { PageAnswer } from '../../../shared/browser/page'
import type { Stage } from '../agent'
import type { PageAfterStep, TaskBrowser } from './task-browser'

type Here = Pick<Stage, 'browser' | 'emit'>

/** Lets the person watch from the beginning, and keeps what is open already. */
export async function showBrowser({ browser, emit }: Here): Promise<void> {
  await browser.start()
  emit({ type: 'response.browser_session_opened', session_id: browser.id })
}

export async function openPage(here: Here, url: string): Promise<PageAnswer | null> {
  await showBrowser(here)
  return here.browser.step({ action: 'navigate', url })
}

const LOOKS = 4
/** For one that shows nothing at all. */
const MOST_LOOKS = 8
const LOOK_AGAIN_MS = 400
const LITTLE_TEXT = 500

/** Many pages draw themselves only after they have loaded. */
export async function onceDrawn(browser: TaskBrowser, page: PageAfterStep): Promise<PageAfterStep> {
  let seen = page
  for (let look = 0; look < (seen.text === '' ? MOST_LOOKS : LOOKS) && isBare(seen); look += 1) {
    const { note } = seen
    const now = await browser.step({ action: 'wait', ms: LOOK_AGAIN_MS })
    if (now) seen = { ...now, note }
  }
  return seen
}

const isBare = ({ url, elements, text }: PageAnswer) =>
  url.startsWith('http') && elements.length === 0 && text.length < LITTLE_TEXT

/** The browser beside the screens on which tasks begin. It belongs to none, and its page goes to the next. */
import { host } from '../../../platform/host'
import { allocateConversationId } from '../../api/conversations'
import { readUserClaims } from '../../lib/account/user'
import { offTaskBrowserId } from '../../lib/browser/session-ids'
import { parseWebUrl } from '../../lib/web-url'
import { startAppTask } from '../send/start-task'
import { tellUnsent } from '../send/tell-unsent'
import { besidePage } from '../store/beside-page'
import { openBrowser } from './open'
import { beginOpening, placeBrowser, takeBrowserAway } from './pane'

const LONGEST_ADDRESS = 4096

async function browserKey(): Promise<string> {
  const token = await host.getAccessToken().catch(() => null)
  return offTaskBrowserId(allocateConversationId, readUserClaims(token)?.sub ?? null)
}

/** Opens an address beside the screen. Without one the browser comes as it was left. */
export async function openHomeBrowser(url: string | null): Promise<void> {
  const isLatest = beginOpening()
  try {
    const sessionId = await openBrowser(await browserKey(), url)
    if (isLatest()) placeBrowser({ sessionId, taskId: null, isBlank: url === null })
  } catch (error) {
    if (url !== null) throw error
    if (isLatest()) placeBrowser({ sessionId: null, taskId: null })
  }
}

/** A task that the person words in the browser's own field. */
export function startTaskFromBrowser(text: string): void {
  takeBrowserAway()
  void startAppTask(text, { attachments: [], disabledConnections: [] }).catch(tellUnsent)
}

/** The page that is looked at without a task. */
export function hearHomePage(address: string): void {
  const url = address.length <= LONGEST_ADDRESS ? parseWebUrl(address)?.href : undefined
  besidePage.set(url === undefined ? null : { url, giveTo: (taskId) => void give(taskId, url) })
}

/** The agent may have opened a page of its own by then. */
async function give(taskId: string, url: string): Promise<void> {
  const isLatest = beginOpening()
  const sessionId = await openBrowser(taskId, url, true).catch(() => null)
  if (sessionId && isLatest()) placeBrowser({ sessionId, taskId })
}

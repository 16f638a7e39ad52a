/** Opens browsers: in the window, or at the hosted service where there is no window of the app's own. */
import { textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { openBrowserAt } from '../../api/browse'
import { taskBrowserSessionId } from '../../lib/browser/session-ids'

/**
 * @param key a task, or what stands for one
 * @param url null for an empty page
 * @param isOffer a browser that is open already keeps its page
 * @returns its session
 * @throws an error whose message is fit to show
 */
export async function openBrowser(
  key: string,
  url: string | null,
  isOffer = false,
): Promise<string> {
  try {
    if (host.supportsInAppBrowser) {
      const sessionId = await taskBrowserSessionId(key)
      await host.inAppBrowser.open(sessionId, url, isOffer)
      return sessionId
    }
    const sessionId = textOf((await openBrowserAt(key, url))['session_id'])
    if (sessionId) return sessionId
  } catch (error) {
    // What the engine calls a failure says nothing to people.
    const message = messageOf(error)
    if (message && !/\bERR_[A-Z_]+/.test(message)) throw error
  }
  throw new Error(sharedTranslator('chat')('browser.blank.couldNotOpen'))
}

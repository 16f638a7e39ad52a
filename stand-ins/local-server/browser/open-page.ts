import type { PageAnswer } from '../../../shared/browser/page'
import type { Stage } from '../agent/agent'

/** Goes to an address. The person can watch from the beginning. */
export async function openPage(
  { browser, emit }: Pick<Stage, 'browser' | 'emit'>,
  url: string,
): Promise<PageAnswer | null> {
  await browser.start()
  emit({ type: 'response.browser_session_opened', session_id: browser.id })
  return browser.step({ action: 'navigate', url })
}

import { type Browser, chromium, type LaunchOptions } from 'playwright-core'
import { findBrowser } from '../../../shell/browser/find-browser.mjs'
import { unwantedFeatures } from '../../../shell/browser/flags'

/** A busy machine makes a page slow, not wrong. */
const PATIENCE_MS = 90_000

/** A browser as people have one beside the app. */
export async function openBrowser({ args = [], ...options }: LaunchOptions = {}): Promise<Browser> {
  const browser = await chromium.launch({
    executablePath: findBrowser(process.env.BRISEL_BROWSER),
    args: [`--disable-features=${unwantedFeatures.join(',')}`, ...args],
    ...options,
  })
  const newContext = browser.newContext.bind(browser)
  browser.newContext = async (device) => {
    const context = await newContext(device)
    context.setDefaultTimeout(PATIENCE_MS)
    return context
  }
  return browser
}

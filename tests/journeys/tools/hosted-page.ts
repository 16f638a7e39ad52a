import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { type BrowserContext, type BrowserContextOptions, type Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import { startHosted } from './hosted'
import { openBrowser } from './open-browser'

const dist = join(import.meta.dirname, '../../../dist')

/** The names and the port that the built page knows its services by. */
const NAMED_PORT = 26_880
const PAGE = `http://brisel.localhost:${NAMED_PORT}/`

const DESK: BrowserContextOptions = { viewport: { width: 1200, height: 800 } }
/** A phone in one hand. */
export const PHONE: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
}

/** The hosted page as a deployment serves it, and a browser to visit it with. Both end with the test. */
export async function startHostedPage(device = DESK) {
  const { url, wish } = await startHosted(join(dist, 'web'))
  const browser = await openBrowser({
    args: [`--host-resolver-rules=MAP *.localhost:${NAMED_PORT} ${new URL(url).host}`],
  })
  onTestFinished(() => browser.close())
  return {
    url,
    wish,
    browser: await browser.newContext(device),
    /** Somebody else's, who shares nothing with it. */
    otherBrowser: () => browser.newContext(device),
    /** Changes a person's organisation as their other devices do. */
    switchElsewhere: (token: string, organization: string) =>
      fetch(`${url}/auth/realms/tasmery/users/switch-organization`, {
        method: 'PUT',
        headers: { Authorization: `Bearer ${token}` },
        body: JSON.stringify({ id: organization }),
      }),
  }
}

export async function visit(browser: BrowserContext, person?: string): Promise<Page> {
  const page = await browser.newPage()
  await page.goto(PAGE)
  if (person) await page.getByText(person).click()
  await page.getByText('Create slides').waitFor()
  return page
}

/** Calls what the page itself uses for its sign-in. */
export async function callSignIn<Result>(
  page: Page,
  name: 'getAccessToken' | 'listWebOrganizations' | 'switchWebOrganization',
  ...given: readonly unknown[]
): Promise<Result> {
  const assets = await readdir(join(dist, 'web/assets'))
  const module = assets.find((file) => /^sign-in-.*\.js$/.test(file))
  const call = `import('/assets/${module}').then((module) => module.${name}(...${JSON.stringify(given)}))`
  return page.evaluate<Result>(call)
}

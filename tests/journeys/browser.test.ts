// A person and the agent share a browser: the agent compares prices on three sites, the person takes over in
// the middle, signs in where it can't, saves a file, and is still signed in after a quit.
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startHosted, temporaryFolder } from './tools/hosted'
import { reachTabs } from './tools/tab-hands'

const SIZE = { width: 1200, height: 800 }
const ANSWER = 'Koppel Mill has the better price'

async function compare(app: JourneyApp): Promise<void> {
  await app.click('#root textarea')
  await app.type('/scenario browser')
  await app.press('Enter')
}

const savedIn = (home: string): string => {
  const folder = join(home, 'home', 'Downloads')
  return existsSync(folder) ? readdirSync(folder, { recursive: true }).join() : ''
}

test('a browser is shared, left and found again', async () => {
  const { url, folder } = await startHosted()
  const { browser, handsOn } = await reachTabs(folder)
  const home = await temporaryFolder()
  const env = { BRISEL_PROVIDER_ORIGIN: `${url}/services`, BRISEL_BROWSER: browser }
  const slowly = { ...env, BRISEL_AGENT_SPEED: '1' }

  await journey(
    'a shared browser',
    { isSetUp: true, home, size: SIZE, env: slowly },
    async (app) => {
      await compare(app)
      await app.see('Working on the page')
      await app.click('Show browser')
      await app.click('Take over')
      await app.see('Waiting for you')
      await app.click('Done')

      await app.see('Your turn in the browser')
      const person = await handsOn('koppel-mill')
      await person.click('[name=email]')
      await person.type('ann@example.com')
      await person.click('[name=password]')
      await person.type('sourdough')
      await person.click('form button')
      await app.see(ANSWER)
      expect(await app.evaluate('document.body.innerText')).not.toContain('sourdough')

      await app.click('Take over')
      await person.click('a[href="/trade.csv"]')
      await expect.poll(() => savedIn(home)).toContain('koppel-prices.csv')
      await app.click('Close browser')
      await app.notSee('koppel-prices.csv is in')
    },
  )

  await journey('a browser found again', { home, size: SIZE, env }, async (app) => {
    await compare(app)
    await app.see(ANSWER)
    await app.notSee('Your turn in the browser')
    await app.click('Settings')
    await app.click('Agent')
    await app.click('Sign out')
    await app.see('Signed out')
    await app.press('Escape')
    await app.click('New task')
    await compare(app)
    await app.see('Your turn in the browser')
  })
})

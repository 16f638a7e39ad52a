// A person uses the browser beside the chat on sites that ask for much: a log-in of the browser's own, a form that is
// not done yet, and a name too long for its place. Keys lead everywhere.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { journey } from './tools/app'
import { startHosted } from './tools/hosted'
import { reachTabs } from './tools/tab-hands'

const LONG = `www.my-bank.com.customer-login.secure-session.accounts-overview.evil-example.localhost`
const FORM = `<title>Form</title><input autofocus>
  <script>addEventListener('beforeunload', (event) => event.preventDefault())</script>`

const SHOWS_END = `(() => {
  const [site, name] = ['.browser-site', '.browser-site bdi'].map((part) => document.querySelector(part))
  return Math.round(name.getBoundingClientRect().right) <= Math.round(site.getBoundingClientRect().right)
})()`

async function startSite(): Promise<number> {
  const site = createServer((request, response) => {
    const { url } = request
    if (url === '/locked') response.writeHead(401, { 'www-authenticate': 'Basic realm="Vault"' })
    else response.writeHead(200, { 'content-type': 'text/html' })
    response.end(url === '/form' ? FORM : `<h1>${url}</h1>`)
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void site.close())
  await new Promise((resolve) => site.once('listening', resolve))
  return (site.address() as AddressInfo).port
}

test('The browser beside the chat can be used by keyboard, left and begun anew', async () => {
  const port = await startSite()
  const { url, folder } = await startHosted()
  const { browser, handsOn } = await reachTabs(folder)
  const env = { BRISEL_PROVIDER_ORIGIN: `${url}/services`, BRISEL_BROWSER: browser }
  const options = { isSetUp: true, size: { width: 1300, height: 800 }, env }
  await journey('browser by hand', options, async (app) => {
    const focused = () => app.evaluate('document.activeElement?.textContent')
    const isInPage = () => app.evaluate('!document.hasFocus()')
    const open = async (address: string) => {
      await app.see('What to look up')
      await app.click('[aria-label="What to look up"]')
      await expect.poll(isInPage).toBe(false)
      // Key by key: a text put in as a whole may still go to the page that had the keyboard last.
      for (const key of address) await app.press(key)
      await app.press('Enter')
    }
    await app.click('Show browser')
    await open(`http://${LONG}:${port}/form`)
    await expect.poll(focused).toBe('Take over')
    expect(await app.evaluate(SHOWS_END)).toBe(true)
    await app.press('Enter')
    await expect.poll(isInPage).toBe(true)
    const person = await handsOn('/form')
    await person.type('Half a w')
    await app.press('F6')
    await expect.poll(isInPage).toBe(false)
    expect(await focused()).toBe('Done')
    await app.press('F6')
    await expect.poll(isInPage).toBe(true)
    await app.click('Reload page')
    await app.see('Leave this page?')
    await app.click('Stay')
    await app.click('Back')
    await app.click('Leave')
    await open(`http://localhost:${port}/locked`)
    await app.see('asks you to sign in')
    await app.click('Cancel')
    await app.notSee('asks you to sign in')
    await app.click('Back')
    await app.see('What to look up')
  })
})

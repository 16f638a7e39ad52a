// The agent asks for access: a person fills a form in, fails once, mends it, and connects an account
// in their browser.
import { createServer } from 'node:net'
import { delimiter } from 'node:path'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startHosted } from './tools/hosted'
import { openHome } from './tools/picture'

/** A browser in which this person lets the app use their account at once. */
const BROWSER = `#!${process.execPath}
const { origin, pathname, searchParams } = new URL(process.argv[2])
searchParams.set('email', 'alex@example.com')
fetch(origin + pathname, { method: 'POST', body: searchParams })
`

async function ask(app: JourneyApp, scene: string): Promise<void> {
  await app.click('#root textarea')
  await app.type(`/scenario ${scene}`)
  await app.press('Enter')
}

async function fill(app: JourneyApp, field: string, text: string): Promise<void> {
  await app.click(`[data-field="${field}"] input`)
  await app.press('Control+a')
  await app.type(text)
}

const SIZE = { width: 1200, height: 800 }

test('a database is connected at the second try', async () => {
  const database = createServer()
  await new Promise<void>((resolve) => database.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void database.close())
  const address = database.address()
  const port = typeof address === 'object' ? String(address?.port) : ''

  await journey('connect a database', { size: SIZE }, async (app) => {
    await openHome(app)
    await ask(app, 'database')
    await app.see('Connect Postgres')
    await app.click('Submit')
    await app.see('Host is required.')
    await fill(app, 'host', '127.0.0.1')
    await fill(app, 'port', '1')
    await fill(app, 'database', 'till')
    await fill(app, 'username', 'reader')
    await fill(app, 'password', 'brotzeit-07')
    await app.click('Submit')
    await app.see('Allow a private address?')
    await app.click('Allow for this test')
    await app.see('Nothing answers at 127.0.0.1, port 1.')

    await app.click('Try again')
    await fill(app, 'port', port)
    await app.press('Enter')
    await app.click('Allow for this test')
    await app.see('Postgres connected')
    const stores = await app.evaluate<string>(
      'JSON.stringify([{ ...localStorage }, document.body.innerText])',
    )
    expect(stores).not.toContain('brotzeit-07')
    await app.click('Close')
    await app.notSee('Postgres connected')
  })
})

test('an account is connected with one press', async () => {
  const { url, folder } = await startHosted()
  writeFileSync(join(folder, 'xdg-open'), BROWSER, { mode: 0o755 })
  const env = {
    BRISEL_PROVIDER_ORIGIN: `${url}/services`,
    BRISEL_OPEN_ENV: JSON.stringify({ PATH: folder + delimiter + process.env.PATH }),
  }
  await journey('connect an account', { size: SIZE, env }, async (app) => {
    await openHome(app)
    await ask(app, 'account')
    await app.click('Authorize with Google Drive')
    await app.see('Google Drive connected')
  })
})

// The agent asks for access: a person fills a form in, fails once, mends it, and connects an account
// in their browser.
import { spawnSync } from 'node:child_process'
import { createServer } from 'node:net'
import { delimiter } from 'node:path'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startHosted } from './tools/hosted'
import { openBrowser } from './tools/open-browser'

/** A browser in which this person lets the app use their account at once. Other pages wait for them. */
const BROWSER = `#!${process.execPath}
const { origin, pathname, searchParams } = new URL(process.argv[2])
require('node:fs').writeFileSync(__dirname + '/opened', process.argv[2])
searchParams.set('email', 'alex@example.com')
if (pathname !== '/') fetch(origin + pathname, { method: 'POST', body: searchParams })
`

/**
 * Starts a scene from the message field. The word after /scenario picks what the agent asks for,
 * and nothing here waits for it, so each caller first looks for the form or button that the scene
 * brings.
 */
async function ask(app: JourneyApp, scene: string): Promise<void> {
  await app.click('#root textarea')
  await app.type(`/scenario ${scene}`)
  await app.press('Enter')
}

/**
 * Control+a selects what the field already holds, so typing replaces it instead of adding to it.
 * The second try depends on this: port “1” has to become the real port, not end up in front of it.
 */
async function fill(app: JourneyApp, field: string, text: string): Promise<void> {
  await app.click(`[data-field="${field}"] input`)
  await app.press('Control+a')
  await app.type(text)
}

const SIZE = { width: 1200, height: 800 }

test('a database is connected at the second try', async () => {
  const database = createServer((socket) => {
    // An error event on a socket without a listener is thrown, so a connection that the app cuts
    // off could end the whole test run.
    socket.on('error', () => {})
    // As PostgreSQL lets in somebody who needs no password, and waits for questions.
    socket.on('data', () => socket.write(Buffer.from('R\0\0\0\x08\0\0\0\0Z\0\0\0\x05I', 'latin1')))
  })
  // Port 0 lets the system choose a free port. It is known only once the server listens, so
  // address() has to come after this wait.
  await new Promise<void>((resolve) => database.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void database.close())
  const address = database.address()
  // address() can also give a string or null by its type. For a listening TCP server it is an
  // object, so the empty text only satisfies the type check.
  const port = typeof address === 'object' ? String(address?.port) : ''

  await journey('connect a database', { isSetUp: true, size: SIZE }, async (app) => {
    await ask(app, 'database')
    await app.see('Connect Postgres')
    // Sent with nothing filled in, so that the form has to name the missing host.
    await app.click('Submit')
    await app.see('Host is required.')
    await app.click('.vault-label input')
    await app.type('Orders')
    await fill(app, 'host', '127.0.0.1')
    // A port at which nothing is expected to listen. The first try therefore gets past the
    // question about the private address and fails at the connection itself.
    await fill(app, 'port', '1')
    await fill(app, 'database', 'till')
    await fill(app, 'username', 'reader')
    await fill(app, 'password', 'brotzeit-07')
    await app.click('Submit')
    await app.see('Allow a private address?')
    await app.click('Allow for this test')
    await app.see('Nothing answers at 127.0.0.1, port 1.')

    await app.click('Try again')
    // Only the port is written anew. The other fields are expected to have kept their text, which
    // is why the success message can still name “Orders”.
    await fill(app, 'port', port)
    await app.press('Enter')
    // The permission given before covered only the first try, so the question comes again.
    await app.click('Allow for this test')
    await app.see('“Orders” is in the data vault.')
    const stores = await app.evaluate<string>(
      'JSON.stringify([{ ...localStorage }, document.body.innerText])',
    )
    // The password may be neither in localStorage nor in the visible text of the page once the
    // connection is saved. Values inside input fields are not part of innerText.
    expect(stores).not.toContain('brotzeit-07')
    await app.click('Close')
    await app.notSee('Postgres connected')
  })
})

test('a key that a service refuses can be put right', async () => {
  await journey('connect with a key', { isSetUp: true, size: SIZE }, async (app) => {
    await ask(app, 'key')
    await app.see('Connect Airtable')
    await fill(app, 'api_key', 'wrong')
    await app.click('Submit')
    // The agent has nothing to say to it, and its turn is over.
    await app.see('Airtable refused this key.')
    await app.notSee('[aria-busy="true"]')
    await app.click('Try again')
    await fill(app, 'api_key', 'right')
    await app.click('Submit')
    // A key that the service accepts is saved only after this further press. The refused key never
    // got as far as this step.
    await app.click('Confirm and save')
    await app.see('Airtable connected')
  })
})

/**
 * Starts the hosted services and puts BROWSER into their folder under the name xdg-open. That
 * folder comes first in the PATH given to the app for opening pages, so a lookup by that name
 * finds the script before any real one. It has to be executable, hence the mode.
 */
async function withServices() {
  const { url, folder } = await startHosted()
  writeFileSync(join(folder, 'xdg-open'), BROWSER, { mode: 0o755 })
  const env = {
    BRISEL_PROVIDER_ORIGIN: `${url}/services`,
    BRISEL_OPEN_ENV: JSON.stringify({ PATH: folder + delimiter + process.env.PATH }),
  }
  // The script overwrites this file at each call, so only the latest address can be read. Before
  // the first page was opened there is no file, and reading throws.
  return { env, opened: () => readFileSync(join(folder, 'opened'), 'utf8') }
}

test('an account is connected with one press, and lets its files be picked', async () => {
  const { env, opened } = await withServices()
  const browser = await openBrowser()
  onTestFinished(() => browser.close())
  await journey('connect an account', { isSetUp: true, size: SIZE, env }, async (app) => {
    await ask(app, 'account')
    await app.click('Authorize with Google Drive')
    await app.click('View connectors →')
    await app.click('.item-activator')

    const visitPicker = async () => {
      // Authorizing has already opened a page, so there is an address to read here. It is
      // remembered because the script runs in a process of its own and writes the new one some
      // time after the click; without the comparison the old page could be visited.
      const before = opened()
      await app.click('Select files from Google Drive')
      await app.see('.drive-waiting')
      const page = await browser.newPage()
      await expect.poll(opened).not.toBe(before)
      // The script only notes the address of the picker. A real browser has to go there, as a
      // person picks the files by hand.
      await page.goto(opened())
      return page
    }
    // Who closes the page need not wait for anything.
    await (await visitPicker()).close({ runBeforeUnload: true })
    await app.notSee('.drive-waiting')
    const page = await visitPicker()
    await page.getByText('Recipes').click()
    // Without exact, the search would also take longer texts that contain this word, in any case
    // of letters.
    await page.getByText('Select', { exact: true }).click()
    await app.see('Granted access to 1 file:')
  })
})

/**
 * The files in which a text is left. A keychain that cannot be reached may still have an entry, so the
 * file in its place notes that it counts as gone, by its name.
 */
const kept = (home: string, text: string): string =>
  spawnSync('grep', [
    '-rl',
    '--exclude-dir=browser',
    '--exclude=keychain-fallback.json',
    text,
    home,
  ]).stdout.toString()

test('what was connected from the directory can be changed, used and taken away', async () => {
  const { env } = await withServices()
  await journey('connections page', { isSetUp: true, size: SIZE, env }, async (app) => {
    // Whoever has nothing yet is shown what there is.
    await app.click('Connect Apps and Data')
    await app.see('Connectors Directory')
    // Nothing is clicked before, so the search field must have the focus as soon as the directory
    // opens.
    await app.type('wiki')
    await app.click('Search pages and databases')
    await app.click('Authorize with Notion')
    await app.see('Notion connected')
    await app.click('Connected Apps and Data')
    await app.see('Read only')
    expect(kept(app.home, 'Nordlicht Bakery')).not.toBe('')

    await app.click('.item-activator')
    await app.click('Tool access')
    await app.click('Read and write')
    await app.click('Close')
    await app.notSee('Tool access')
    // Looked for only after the dialog is gone, because the same words are a choice inside it.
    await app.see('Read and write')

    await app.click('New task')
    await app.click('Add context')
    await app.click('Add pages from Notion')
    await app.see('Search your Notion and pick pages for this message.')
    await app.type('hours')
    await app.click('Opening hours')
    await app.click('Add page')
    await app.see('.attachment-chip')

    await app.click('Connected Apps and Data')
    await app.click('Disconnect')
    await app.see('Disconnect notion/nordlicht-bakery?')
    await app.press('Enter')
    await app.see('No apps connected yet')
    // grep prints the names of the files with a match, so an empty result means that no searched
    // file still holds this account.
    expect(kept(app.home, 'alex@example.com:nordlicht')).toBe('')
  })
})

test('files of a site are copied into a project, with a connection that is made on the way', async () => {
  await journey('sharepoint', { isSetUp: true, size: SIZE }, async (app) => {
    // Does what fill does, but finds the field by its label.
    const write = async (label: string, text: string) => {
      await app.click(label)
      await app.press('Control+a')
      await app.type(text)
    }
    await app.click('Add context')
    await app.click('Add files from SharePoint')
    await app.see('Connect SharePoint')
    await write('Connection name', 'shop')
    await write('Directory (tenant) ID', '4f1c2a90')
    await write('Application (client) ID', 'b8e3d514')
    await write('Client secret', 'wrong')
    await write('Site addresses', 'https://nordlicht.example/sites/shop')
    await app.click('Save')
    await app.see('Microsoft refused this client secret.')
    await write('Client secret', 'right')
    await app.click('Save')
    await app.click('Expand Orders')
    await app.click('Pick How we take orders.md')
    await app.click('Pick Orders')
    // Two picks count as one: the folder Orders takes in the file that was picked inside it
    // before. The limit counts picks, not files, as this single one brings in three files below.
    await app.see('1 of 100 picked.')
    await app.click('Import into General')
    await app.see('Imported 3 files.')
    expect(kept(app.home, 'Until Thursday evening.')).toContain('How we take orders.md')
  })
})

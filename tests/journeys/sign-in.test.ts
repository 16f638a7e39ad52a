// Without a key: a newcomer signs in with the browser, works, is still signed in the next day, and leaves.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { type Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startHosted, temporaryFolder } from './tools/hosted'
import { openBrowser } from './tools/open-browser'
import { organizationId } from '../../stand-ins/hosted-service/accounts'

/**
 * The composer may be a plain text field or an editable element, and either will do.
 */
const COMPOSER = '.composer-frame textarea, .composer-frame [contenteditable]'

/**
 * One browser serves both tests. Each sign-in opens a page of its own in it.
 */
let browser: Browser
beforeAll(async () => {
  browser = await openBrowser()
})
afterAll(() => browser.close())

/** A hosted service to sign in to, and the person's browser, which opens what the app asks it to. */
async function surroundings() {
  const hosted = await startHosted()
  const asked = join(hosted.folder, 'asked')
  // The address is written to a second file and then renamed. A rename happens in one step, so
  // whoever waits for `asked` to exist never reads half an address.
  const program = `#!/bin/sh\necho "$1" > '${asked}.new' && mv '${asked}.new' '${asked}'\n`
  writeFileSync(join(hosted.folder, 'xdg-open'), program, { mode: 0o755 })
  return {
    ...hosted,
    env: { QUORL_API_HOST: hosted.url, PATH: hosted.folder + delimiter + process.env.PATH },
    /** The page that the app opened for the person. */
    async page() {
      await expect.poll(() => existsSync(asked)).toBe(true)
      const page = await browser.newPage()
      await page.goto(readFileSync(asked, 'utf8').trim())
      // Without this the next call would find the old address at once and open a sign-in that is
      // over.
      await rm(asked)
      return page
    },
  }
}
type Surroundings = Awaited<ReturnType<typeof surroundings>>

async function signIn(app: JourneyApp, person: Surroundings, name: string): Promise<void> {
  await app.click('Sign in')
  const page = await person.page()
  await page.getByRole('button', { name }).click()
  // The tab is closed only after the service has confirmed, as closing it earlier could cut the
  // sign-in short.
  await page.getByText("You're authorized!").waitFor()
  await page.close()
}

async function ask(app: JourneyApp, message: string): Promise<void> {
  await app.click(COMPOSER)
  await app.type(message)
  await app.press('Enter')
}

/** All that stands in the files of a folder. */
function textsIn(folder: string): string {
  // Read as latin1, each byte becomes one character, so files that are not text can be searched
  // too and a token in plain letters is still found.
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(join(entry.parentPath, entry.name), 'latin1'))
    .join('\n')
}

test('from a fresh home by signing in to an answer, and out again', async () => {
  // The three journeys below share this folder, so each one starts from what the one before left
  // on the disk.
  const home = await temporaryFolder()
  const person = await surroundings()
  const { env } = person

  await journey('sign in', { home, env }, async (app) => {
    await app.see('Get started')
    // The browser's tab is closed.
    await app.click('Sign in')
    // Nobody chose an account in this tab, so the app is still waiting, and the person has to
    // cancel by hand.
    await (await person.page()).close()
    await app.click('Cancel')
    await app.see('Sign-in was cancelled')
    await signIn(app, person, 'Mira Lund')
    await app.see('Choose an organization')
    await app.click('Harbour Market')
    await app.click('Continue')
    await app.see('SETUP COMPLETE!')
    await app.see('No tasks yet')
    // The account brings the voice service along.
    await app.see('Voice mode')
    await ask(app, 'Hello')
    await app.see('practice agent')
    // Two sign-ins were begun, but the cancelled one may leave no session behind.
    expect(person.sessions()).toHaveLength(1)
  })

  // At this speed the second answer is still running when the person logs out, which is what
  // brings up the warning about a running task.
  const slowly = { ...env, BRISEL_AGENT_SPEED: '0.01' }
  await journey('still signed in', { home, env: slowly }, async (app) => {
    await app.see('Hello')
    const token = await app.evaluate<string>('vekkotron.getAccessToken()')
    // The middle one of the token's three parts holds its claims as base64url JSON. They are only
    // read here, and the signature is not checked.
    const claims = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
    expect(claims).toMatchObject({
      sub: 'mira',
      active_organization: { id: organizationId('harbour-market') },
    })
    const [session] = person.sessions()
    // Neither the access token nor the refresh token may stand readable in the app's files or in
    // its log.
    const kept = textsIn(join(home, 'brisel')) + app.log()
    expect(kept).not.toContain(token)
    expect(kept).not.toContain(session?.refreshToken)

    await ask(app, 'And again')
    await app.see('Stop')
    await app.click('.user-menu')
    await app.click('Logout')
    await app.see('1 running task stops mid-answer.')
    await app.click('Sign out')
    await app.see('Get started')
    // Signing out has to end the session at the service as well, not just forget it on this
    // machine.
    await expect.poll(person.sessions).toEqual([])
    expect(await app.evaluate('vekkotron.getAccessToken()')).toBeNull()
    expect(readFileSync(join(home, 'brisel/.env'), 'utf8')).not.toContain('QUORL')
  })

  // A further start shows that the sign-out was kept, and did not hold only for the running app.
  await journey('signed out', { home, env }, (app) => app.see('Get started'))
})

test('a new account without a browser that opens, and a day when the service is out of reach', async () => {
  const home = await temporaryFolder()
  const person = await surroundings()
  // The file exists already and keeps its right to be run. It now fails on each call, so the app
  // has to tell the address in its log instead.
  writeFileSync(join(person.folder, 'xdg-open'), '#!/bin/sh\nexit 3\n')

  await journey('sign up', { home, env: person.env }, async (app) => {
    await app.click('Create a free account')
    await app.see('FINISH SIGN-UP IN YOUR BROWSER')
    // Without the g flag the expression keeps no position, so `test` and `exec` both search the
    // log from its beginning.
    const told = /open this address:\n(http\S+)/
    await expect.poll(() => told.test(app.log())).toBe(true)
    const page = await browser.newPage()
    await page.goto(told.exec(app.log())?.[1] ?? '')
    await page.getByRole('button', { name: 'Create account' }).click()
    await app.see('SETUP COMPLETE!')
    await app.see('No tasks yet')
  })

  // The service is gone before the app starts, so home has to open from what the first journey
  // left.
  await person.wish({ away: true })
  await journey('out of reach', { home, env: person.env }, async (app) => {
    await app.see('No tasks yet')
    await person.wish()
    // The token has to come by itself once the service is back, with no new sign-in.
    await expect.poll(() => app.evaluate('vekkotron.getAccessToken()')).not.toBeNull()
    await ask(app, 'Hello')
    await app.see('practice agent')
  })
})

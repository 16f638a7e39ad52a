// What the agent made reaches one other person, comes back with a comment, is mended for it, reaches
// everyone, and is taken back.
import { writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { journey, type JourneyApp } from './tools/app'
import { startEditingModel } from './tools/editing-model'
import { startHosted } from './tools/hosted'
import { openBrowser } from './tools/open-browser'

const PAGE = '<!doctype html><title>Our bread</title><h1>Bread of the day</h1><p>Rye and salt</p>'

/** The person's browser signs Mira in at once. */
async function surroundings() {
  // The service's folder also holds the program below, and `wish` changes how the service behaves
  // while a test runs.
  const { url, folder, wish } = await startHosted()
  // Stands in for the program that opens a browser. It gets the sign-in address as its argument,
  // adds the account to the query, and posts that query as a form to the same path, so nobody has
  // to press a button on a page.
  const program = `#!${process.execPath}
const { origin, pathname, searchParams } = new URL(process.argv[2])
searchParams.set('account', 'mira')
fetch(origin + pathname, { method: 'POST', body: searchParams })
`
  writeFileSync(join(folder, 'xdg-open'), program, { mode: 0o755 })
  // The folder comes first in PATH, so this `xdg-open` is found before one that the machine may
  // have.
  return { wish, env: { QUORL_API_HOST: url, PATH: folder + delimiter + process.env.PATH } }
}

async function otherBrowser(): Promise<Page> {
  const browser = await openBrowser()
  // Registered with the test, so the browser is closed also when an expectation fails halfway.
  onTestFinished(() => browser.close())
  return browser.newPage()
}

async function signIn(app: JourneyApp): Promise<void> {
  await app.click('Settings')
  await app.click('Account')
  await app.click('Sign in / Sign up to Verdile')
  await app.see('.user-menu')
}

async function makePage(app: JourneyApp): Promise<void> {
  await app.click('#root textarea')
  // The message holds the whole page, which gives the later steps known words to click, comment on
  // and replace.
  await app.type(`Make bread.html: ${PAGE}`)
  await app.press('Enter')
  await app.see('That is done.')
  await app.click('.chat-artifact-title')
  await app.see('.artifact-viewer')
}

/**
 * This only picks the audience. The callers press the button at the foot of the popup afterwards,
 * and only then look for the result.
 */
const choose = async (app: JourneyApp, audience: string) => {
  await app.click('.access-trigger')
  await app.click(audience)
}

// Two sides run at once: `app` is the owner's, and `jonas` is a separate browser that knows
// nothing but the link. Most steps act on one side and then wait for the effect on the other.
test('a page goes to one person, comes back with a comment, and is taken back in the end', async () => {
  const { env, wish } = await surroundings()
  const { address: model, asked } = await startEditingModel()
  const jonas = await otherBrowser()
  // A frame locator is looked up anew at each use, so this one stays good through the sign-ins and
  // reloads below.
  const shown = jonas.frameLocator('iframe')
  await journey('sharing', { isSetUp: true, ownModel: model, env }, async (app) => {
    await signIn(app)
    await makePage(app)

    await app.click('Share')
    await choose(app, 'Specific people')
    await app.see('Add people by email')
    expect(await accessFaults(app, { within: '.share-popup' })).toEqual([])
    await app.type('jonas@example.com')
    await app.press('Enter')
    await app.click('.share-foot .btn.primary')
    await app.click("Don't notify")
    await app.see('Website URL')
    const link = await app.evaluate<string>(`document.querySelector('.share-link-text').title`)

    await jonas.goto(link)
    // First an account that was not invited, which has to be turned away, then the invited one
    // through the same link.
    await jonas.getByText('Aino Salmi').click()
    await jonas.getByText('Not shared with you').waitFor()
    await jonas.getByText('Somebody else').click()
    await jonas.getByText('Jonas Falk').click()
    await jonas.getByRole('button', { name: 'Comment' }).click()
    // The page has a process of its own, and hears of it a little later.
    await shown.locator('html[style*="crosshair"]').waitFor()
    await shown.getByText('Rye and salt').click()
    await jonas.keyboard.type('Say Rye and honey instead of Rye and salt')
    // From here the service answers 503 where comments are posted, until the empty wish below
    // lifts it.
    await wish({ refuse: { path: '/threads', status: 503 } })
    // The wait begins before the key is pressed. Begun afterwards, it could miss a quick answer
    // and hang.
    const refused = jonas.waitForResponse(
      (response) => response.request().method() === 'POST' && response.status() === 503,
    )
    await jonas.keyboard.press('Enter')
    await refused
    await wish()
    // What was not taken is still there to be sent.
    const isThere = `document.querySelector('[aria-label="Comments, 1 open"]') !== null`
    // The key is pressed in the reader's browser, but the look is into the owner's app, so true
    // means that the comment has made the whole way. It is tried every half second, as the first
    // press after the refusal may come too early.
    const send = async () => {
      await jonas.keyboard.press('Enter')
      return app.evaluate(isThere)
    }
    await expect.poll(send, { interval: 500, timeout: 30_000 }).toBe(true)

    await app.press('Escape')
    await app.click('Comments, 1 open')
    await app.click('Say Rye and honey instead of Rye and salt')
    await app.click('Reply to this comment')
    await app.type('Good idea')
    await app.press('Enter')
    await app.see('1 reply')
    await app.click('Address with agent')
    // Nobody else sees the change before its owner has looked at it.
    await app.see('Review the change before publishing')
    await app.see('Rye and honey')
    // It was told the place and the words.
    expect(asked.join('')).toMatch(/on the element `p .*Rye and salt/)
    await app.click('Publish this change')
    await app.notSee('.artifact-compare')
    await app.see('No open comments')
    // The reader's page is loaded again after publishing, and has to show the mended words under
    // the same link.
    await jonas.reload()
    await shown.getByText('Rye and honey').waitFor()

    await app.click('Shared')
    await choose(app, 'Public')
    await app.click('.share-foot .btn.primary')
    await app.see('Anyone on the internet with the URL')
    // Without cookies the reader is a stranger again, so what loads below is open to everyone and
    // not just to the invited account.
    await jonas.context().clearCookies()
    // What a reader enters in the page stays with them, also what it saves only while it closes.
    await shown.locator('body').evaluate(() => {
      sessionStorage.setItem('eaten', 'one')
      addEventListener('beforeunload', () => localStorage.setItem('eaten', 'two'))
    })
    await jonas.reload()
    await shown.getByText('Rye and honey').waitFor()
    const kept = () => [sessionStorage['eaten'], localStorage['eaten']] as unknown
    expect(await shown.locator('body').evaluate(kept)).toEqual(['one', 'two'])

    await app.press('Escape')
    await app.click('Stats')
    await app.see('jonas@example.com')
    await app.click('Shared')
    await app.click('Stop sharing')
    await app.notSee('.share-popup')
    await app.see('Draft')
    // The link is the same as before, and now has to lead nowhere.
    await jonas.reload()
    await jonas.getByText('Nothing here').waitFor()
  })
})

test('a doc that is shared shows others what is written in it later', async () => {
  // No model of its own is passed here: the doc comes from the scenario that the message below
  // names.
  const { env } = await surroundings()
  const reader = await otherBrowser()
  await journey('a shared doc', { isSetUp: true, env }, async (app) => {
    await signIn(app)
    await app.press('Escape')
    await app.click('#root textarea')
    await app.type('/scenario doc')
    await app.press('Enter')
    await app.see('.doc')
    await app.see('What we could change')
    await app.click('Share')
    await choose(app, 'Public')
    await app.click('.share-foot .btn.primary')
    await app.see('Website URL')
    const link = await app.evaluate<string>(`document.querySelector('.share-link-text').title`)
    await reader.goto(link)
    const shown = reader.frameLocator('iframe')
    await shown.getByText('Team is the one plan').waitFor()

    await app.press('Escape')
    // The click puts the caret into the paragraph and End moves it behind the last word, so the
    // text is added and replaces nothing.
    await app.click('Team is the one plan')
    await app.press('End')
    await app.type(' Mostly small ones.')
    // Each try reloads the reader's page, so the sentence counts only once the shared link itself
    // delivers it. Nothing is published a second time in between.
    await expect
      .poll(
        async () => {
          await reader.reload()
          return shown.locator('body').textContent()
        },
        { interval: 1000 },
      )
      .toContain('Mostly small ones.')
  })
})

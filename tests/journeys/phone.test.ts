// The hosted page on a phone, by touch: from the first task through every screen that the drawer leads to.
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { fingerFaults } from './tools/fingers'
import { PHONE, startHostedPage, visit } from './tools/hosted-page'

/**
 * In CSS pixels, taken off the window's inner height: a window 800 high would keep 460 in view.
 */
const KEYBOARD_HEIGHT = 340

/** Covers the lower part of the page, as a phone's keyboard does. */
const openKeyboard = (page: Page) =>
  page.evaluate((height) => {
    const left = window.innerHeight - height
    // Defined on the viewport object itself, the value hides the browser's own getter. It has to
    // be in place before the resize event goes out, because a listener that reads the height then
    // must find the smaller one.
    Object.defineProperty(window.visualViewport, 'height', { value: left })
    window.visualViewport?.dispatchEvent(new Event('resize'))
    return left
  }, KEYBOARD_HEIGHT)

/**
 * Holds one screen to two sets of rules, what a finger can hit and what assistive technology
 * needs. An empty list of faults passes, and the screen's name goes into the message so that a
 * failure tells where it happened.
 */
async function check(page: Page, screen: string): Promise<void> {
  // While somebody writes, the page can't be enlarged.
  await page.evaluate(`document.activeElement?.blur()`)
  // Polled, as a screen may still be moving when it is first measured. The access check after it
  // looks only once.
  await expect.poll(() => fingerFaults(page), { message: screen }).toEqual([])
  expect(await accessFaults(page), screen).toEqual([])
}

/**
 * Taps the names in the order given, so an earlier one can unfold the part that holds the next, as
 * "Projects" does for "General". Keeping to the drawer leaves out buttons of the same name on the
 * page behind it.
 */
async function openFromDrawer(page: Page, ...names: readonly string[]): Promise<void> {
  await page.getByRole('button', { name: 'Open menu' }).tap()
  for (const name of names) await page.locator('.drawer').getByRole('button', { name }).tap()
}

async function ask(page: Page, text: string): Promise<void> {
  await page.locator('.composer-textarea').fill(text)
  // Not the one of a viewer that is only closing.
  await page.locator('.composer-frame').getByRole('button', { name: 'Send', exact: true }).tap()
}

/** They stand at one place, where a press that follows at once is taken for the same. */
async function closeAll(page: Page, ...names: readonly string[]): Promise<void> {
  for (const name of names) {
    await page.getByRole('button', { name }).tap()
    // The pause follows the last tap too, so whatever the caller does next also comes late enough.
    await wait(500)
  }
}

test('everything is in reach of one thumb', async () => {
  const { browser } = await startHostedPage(PHONE)
  const page = await visit(browser, 'Mira Lund')
  await page.getByText('Use Case Gallery').waitFor()
  await check(page, 'examples')
  await page.getByRole('button', { name: 'Hide the gallery' }).tap()
  await check(page, 'home')
  const file = { name: 'orders.csv', mimeType: 'text/csv', buffer: Buffer.from('loaf,96') }
  // Listening starts before the taps, because a chooser that opened earlier would be missed. The
  // promise is awaited only once the second tap has been made.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add context' }).tap()
  await page.getByText('Attach files or photos').tap()
  await (await chooser).setFiles([file])
  await check(page, 'home with a file')

  await ask(page, '/scenario page')
  // A locator is looked up anew at each use, so this one still serves for the tap after the panel
  // has come and gone.
  const made = page.getByRole('button', { name: 'Open preview: Nordlicht Bakery' })
  await made.waitFor()
  // Words that have just arrived are still faint.
  await page.getByRole('button', { name: 'Worked for' }).waitFor()
  await check(page, 'chat')
  await page.getByRole('button', { name: 'Expand panel' }).tap()
  await page.getByText('orders.csv').last().waitFor()
  await check(page, 'files')
  // A bare point near the left edge instead of a named button: it leads from the panel back to the
  // chat, where the preview is tapped next.
  await page.touchscreen.tap(20, 400)
  await made.tap()
  await page.locator('.artifact-viewer iframe').waitFor()
  // The frame can be there while this label still shows, so the screen is checked only when both
  // waits are over.
  await page.getByText('Preview', { exact: true }).waitFor({ state: 'hidden' })
  await check(page, 'viewer')
  await page.getByRole('button', { name: 'Comments' }).tap()
  await page.getByPlaceholder('Add a comment…').waitFor()
  await check(page, 'comments')
  await page.getByRole('button', { name: 'Live edit' }).tap()
  // Typing goes to whatever has the focus, so the heading inside the frame has to be tapped first.
  await page.frameLocator('.artifact-html-edit-iframe').locator('h1').tap()
  await page.keyboard.type('Good ')
  await page.getByRole('button', { name: 'Save', exact: true }).tap()
  await page.getByRole('button', { name: 'Close Live edit panel' }).tap()
  // The choice of revisions is waited for after the save, since the comparison below needs an
  // earlier state to go back to.
  const history = page.getByRole('combobox', { name: 'Compare with revision' })
  await history.waitFor()
  await check(page, 'viewer of a changed page')
  await history.tap()
  await page.getByRole('option', { name: 'Revision 1' }).tap()
  // One edit was saved, the word typed into the heading, so against Revision 1 there is exactly
  // one change to step through.
  await page.getByText('1 of 1 change').waitFor()
  await check(page, 'comparison')
  // From the inside out. A name given as a string also matches as part of a longer one, so "Close"
  // would fit "Close comparison" as well while that is still open.
  await closeAll(page, 'Close comparison', 'Close')

  await ask(page, '/scenario doc')
  await page.getByText('Closed the business').first().waitFor()
  await check(page, 'document')
  await page.getByRole('button', { name: 'Close doc' }).tap()

  await openFromDrawer(page, 'Projects', 'General')
  await page.getByPlaceholder('Start a new task in General').waitFor()
  await check(page, 'project')
  await openFromDrawer(page, 'Scheduled Tasks', 'All scheduled tasks')
  await page.getByText('No scheduled tasks yet').waitFor()
  await check(page, 'schedules')
  await openFromDrawer(page, 'Live Artifacts', 'View all artifacts')
  await page.locator('.item').first().waitFor()
  await check(page, 'library')
  await openFromDrawer(page, 'Settings')
  await page.getByText('Appearance').tap()
  await page.getByText('Corners').waitFor()
  await check(page, 'settings')
  // "Back" leaves the Appearance part for the list of settings, and "Close" then leaves the
  // settings.
  await closeAll(page, 'Back', 'Close')
  await openFromDrawer(page, 'Connect Apps and Data')
  await page.getByText('Connectors Directory').waitFor()
  await check(page, 'connections')
})

test('the keyboard comes when it is called, and leaves the composer in sight', async () => {
  const { browser } = await startHostedPage(PHONE)
  const page = await visit(browser, 'Mira Lund')
  await page.getByRole('button', { name: 'Hide the gallery' }).tap()
  const composer = page.locator('.composer-textarea')
  // Nothing has tapped the field yet. If it had the focus on arrival, a phone could raise its
  // keyboard over the page unasked.
  expect(await composer.evaluate((field) => field === document.activeElement)).toBe(false)
  await ask(page, '/scenario question')
  await page.getByText('By date').waitFor()
  await composer.tap()
  const left = await openKeyboard(page)
  // A composer that isn't visible has no box. Both values then become 0, and the next line fails
  // on it instead of letting it through.
  const { y = 0, height = 0 } = (await page.locator('.composer-frame').boundingBox()) ?? {}
  expect(y).toBeGreaterThan(0)
  // The lower edge may touch the keyboard but not go under it: with 460 left, a composer at 380
  // that is 80 high just fits.
  expect(y + height).toBeLessThanOrEqual(left)
  await page.getByText('By date').tap()
  await page.getByText('Worked for').waitFor()
})

interface Point {
  readonly x: number
  readonly y: number
}

/** Moves a finger over the page. */
async function push(page: Page, from: Point, to: Point): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove', share: number) => {
    // The share is how much of the way is done: from 92 to 500, a half gives 296.
    const [x, y] = [from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share]
    return session.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y }] })
  }
  await touch('touchStart', 0)
  for (let step = 1; step <= 8; step += 1) await touch('touchMove', step / 8)
  // After a finger that leaves in full speed the browser takes the next tap for a stop.
  await page.waitForTimeout(150)
  // A last small move after the pause makes the finger slow before it lifts. On a way of 408
  // pixels it goes about 4 beyond the end.
  await touch('touchMove', 1.01)
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

test('the way back and a push close what is open before they lead elsewhere', async () => {
  const { browser } = await startHostedPage(PHONE)
  const page = await visit(browser, 'Mira Lund')
  const goBack = () => page.evaluate(() => window.history.back())
  /** Nobody is as quick as a script: what they want closed has long been there. */
  const closeByGoingBack = async () => {
    // Going back too early would leave the page instead of closing something. Without a state the
    // comparison is false, so the wait goes on until an entry says that something covers the page.
    await page.waitForFunction(() => window.history.state?.covers > 0)
    await goBack()
  }
  const drawer = page.locator('.drawer')
  const menu = page.getByRole('button', { name: 'Open menu' })

  const gallery = page.locator('.gallery')
  await gallery.getByText('Neon falling blocks').first().tap()
  await closeByGoingBack()
  await gallery.getByText('Start here').waitFor()
  // The step back closed only the example and left the gallery open, so there is still something
  // for the push downwards to close.
  await push(page, { x: 195, y: 92 }, { x: 195, y: 500 })
  await gallery.waitFor({ state: 'detached' })

  await menu.tap()
  await drawer.waitFor()
  await push(page, { x: 280, y: 400 }, { x: 60, y: 400 })
  await drawer.waitFor({ state: 'detached' })
  await openFromDrawer(page, 'Settings')
  await page.getByText('Appearance').tap()
  await page.getByText('Corners').waitFor()
  // Two layers, two steps: the first leads from Appearance to the list of settings, the second
  // closes the dialog.
  await closeByGoingBack()
  await page.getByText('Channels').waitFor()
  await closeByGoingBack()
  await page.getByRole('dialog', { name: 'Settings' }).waitFor({ state: 'detached' })

  // What was opened and closed on the way is no step of it.
  await openFromDrawer(page, 'Scheduled Tasks', 'All scheduled tasks')
  await page.getByText('No scheduled tasks yet').waitFor()
  await menu.tap()
  await closeByGoingBack()
  await drawer.waitFor({ state: 'detached' })
  await page.getByText('No scheduled tasks yet').waitFor()
  // Without the wait for a cover, as nothing lies over the page now and that wait would never end.
  // This step leaves the schedules for the start page.
  await goBack()
  await page.getByText('Create slides').waitFor()
})

test('on a tablet, the way back closes what lies over the page, and comments leave a doc its room', async () => {
  const { browser } = await startHostedPage({ ...PHONE, viewport: { width: 820, height: 1180 } })
  const page = await visit(browser, 'Mira Lund')
  await page.getByRole('button', { name: 'Hide the gallery' }).tap()
  await ask(page, '/scenario page')
  await page.getByRole('button', { name: 'Open preview: Nordlicht Bakery' }).tap()
  await page.getByRole('button', { name: 'Comments' }).tap()
  const comments = page.getByPlaceholder('Add a comment…')
  await comments.waitFor()
  // The viewer and its comments are two layers. The first round takes the comments away at a count
  // of 2, the second goes back from 1, and the viewer's end is awaited after the loop.
  for (const covers of [2, 1]) {
    await page.waitForFunction((count) => window.history.state?.covers === count, covers)
    await page.evaluate(() => window.history.back())
    await comments.waitFor({ state: 'detached' })
  }
  await page.locator('.artifact-viewer').waitFor({ state: 'detached' })
  await page.locator('.composer-textarea').waitFor()
  // Both steps back were used up by the layers, so the address is still that of the chat.
  expect(new URL(page.url()).pathname).toMatch(/^\/c\//)

  await ask(page, '/scenario doc')
  await page.getByText('Closed the business').first().waitFor()
  await page.goto(new URL('/artifacts', page.url()).href)
  await page.getByRole('button', { name: 'Why Team customers left in July' }).tap()
  await page.getByRole('button', { name: 'Comments' }).tap()
  await page.getByPlaceholder('Add a comment…').waitFor()
  // Playwright taps only what would really receive the touch, so this fails if the comments lie
  // over the text.
  await page.getByText('Write to the 31 customers').tap()
})

// The hosted page on a phone, by touch: from the first task through every screen that the drawer leads to.
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { fingerFaults } from './tools/fingers'
import { PHONE, startHostedPage, visit } from './tools/hosted-page'

const KEYBOARD_HEIGHT = 340

/** Covers the lower part of the page, as a phone's keyboard does. */
const openKeyboard = (page: Page) =>
  page.evaluate((height) => {
    const left = window.innerHeight - height
    Object.defineProperty(window.visualViewport, 'height', { value: left })
    window.visualViewport?.dispatchEvent(new Event('resize'))
    return left
  }, KEYBOARD_HEIGHT)

async function check(page: Page, screen: string): Promise<void> {
  // While somebody writes, the page can't be enlarged.
  await page.evaluate(`document.activeElement?.blur()`)
  await expect.poll(() => fingerFaults(page), { message: screen }).toEqual([])
  expect(await accessFaults(page), screen).toEqual([])
}

async function openFromDrawer(page: Page, ...names: readonly string[]): Promise<void> {
  await page.getByRole('button', { name: 'Open menu' }).tap()
  for (const name of names) await page.locator('.drawer').getByRole('button', { name }).tap()
}

async function ask(page: Page, text: string): Promise<void> {
  await page.locator('.composer-textarea').fill(text)
  await page.getByRole('button', { name: 'Send' }).tap()
}

test('everything is in reach of one thumb', async () => {
  const { browser } = await startHostedPage(PHONE)
  const page = await visit(browser, 'Mira Lund')
  await page.getByText('Use Case Gallery').waitFor()
  await check(page, 'examples')
  await page.getByRole('button', { name: 'Hide the gallery' }).tap()
  await check(page, 'home')
  const file = { name: 'orders.csv', mimeType: 'text/csv', buffer: Buffer.from('loaf,96') }
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add context' }).tap()
  await page.getByText('Attach files or photos').tap()
  await (await chooser).setFiles([file])
  await check(page, 'home with a file')

  await ask(page, '/scenario page')
  const made = page.getByRole('button', { name: 'Open preview: Nordlicht Bakery' })
  await made.waitFor({ timeout: 30_000 })
  await check(page, 'chat')
  await page.getByRole('button', { name: 'Expand panel' }).tap()
  await page.getByText('orders.csv').last().waitFor()
  await check(page, 'files')
  await page.touchscreen.tap(20, 400)
  await made.tap()
  await page.locator('.artifact-viewer iframe').waitFor()
  await page.getByText('Preview', { exact: true }).waitFor({ state: 'hidden' })
  await check(page, 'viewer')
  await page.getByRole('button', { name: 'Close', exact: true }).tap()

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
  await page.getByRole('button', { name: 'Back' }).tap()
  await page.getByRole('button', { name: 'Close' }).tap()
  await openFromDrawer(page, 'Connect Apps and Data')
  await page.getByText('Connectors Directory').waitFor()
  await check(page, 'connections')
})

test('the keyboard comes when it is called, and leaves the composer in sight', async () => {
  const { browser } = await startHostedPage(PHONE)
  const page = await visit(browser, 'Mira Lund')
  await page.getByRole('button', { name: 'Hide the gallery' }).tap()
  const composer = page.locator('.composer-textarea')
  expect(await composer.evaluate((field) => field === document.activeElement)).toBe(false)
  await ask(page, '/scenario question')
  await page.getByText('By date').waitFor()
  await composer.tap()
  const left = await openKeyboard(page)
  const { y = 0, height = 0 } = (await page.locator('.composer-frame').boundingBox()) ?? {}
  expect(y).toBeGreaterThan(0)
  expect(y + height).toBeLessThanOrEqual(left)
  await page.getByText('By date').tap()
  await page.getByText('Worked for').waitFor({ timeout: 30_000 })
})

// How an organisation looks to everybody in it, changed by its admin with the keyboard alone.
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startHostedPage, visit } from './tools/hosted-page'

/**
 * Bounds the walk with Tab, so that an unreachable control ends in an error.
 */
const MOST_STEPS = 60
/**
 * Fits the address on whatever host the page is served from.
 */
const SAVES = '**/org-branding/appearance'

async function tabTo(page: Page, name: string): Promise<void> {
  const wanted = page.getByLabel(name, { exact: true }).or(page.getByRole('button', { name }))
  for (let steps = 0; steps < MOST_STEPS; steps += 1) {
    await page.keyboard.press('Tab')
    // Counting doesn't wait: it tells at once whether the wanted element has the focus after this
    // press, and if not, the next Tab follows.
    if (await wanted.and(page.locator(':focus')).count()) return
  }
  throw new Error(`No way leads to "${name}"`)
}

test('a refused change stays to be saved, and a saved one reaches a colleague', async () => {
  const { browser } = await startHostedPage()
  const mira = await visit(browser, 'Mira Lund')
  await tabTo(mira, 'Open Settings')
  await mira.keyboard.press('Enter')
  await tabTo(mira, 'Branding')
  await mira.keyboard.press('Enter')
  const greeting = mira.getByLabel('Organization greeting')
  await greeting.waitFor()
  await tabTo(mira, 'Organization greeting')
  await mira.keyboard.type('What shall we bake?')

  // Answers in the browser with an error, so this save never gets to the server.
  await mira.route(SAVES, (route) => route.fulfill({ status: 500, json: {} }))
  await tabTo(mira, 'Save branding')
  await mira.keyboard.press('Enter')
  await mira.getByText("Couldn't save the branding. Try again.").waitFor()
  expect(await greeting.inputValue()).toBe('What shall we bake?')

  await mira.unroute(SAVES)
  // No Tab before it: the focus has to be on the save button still, and the text unchanged, for
  // one press to try again.
  await mira.keyboard.press('Enter')
  await mira.getByText('Saved. Members see it').waitFor()

  // A context of its own shares no cookies with Mira's, so both can be signed in side by side.
  const other = await browser.browser()?.newContext()
  const aino = other && (await visit(other, 'Aino Salmi'))
  await aino?.getByText('What shall we bake?').waitFor()
  await aino?.getByRole('button', { name: 'Open Settings' }).press('Enter')
  await aino?.getByRole('button', { name: 'Appearance' }).waitFor()
  // A count is taken at once, so it comes after the wait for "Appearance"; before the settings are
  // drawn, 0 would prove nothing.
  expect(await aino?.getByRole('button', { name: 'Branding' }).count()).toBe(0)
})

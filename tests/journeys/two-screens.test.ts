// One person with the hosted page open on two devices: what they do on one shows on the other.
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startHostedPage, visit } from './tools/hosted-page'

const composer = (page: Page) => page.locator('.composer-textarea')

async function ask(page: Page, text: string): Promise<void> {
  await composer(page).fill(text)
  await composer(page).press('Enter')
}

test('a task goes on, waits and goes on both screens alike', async () => {
  const { browser, otherBrowser } = await startHostedPage()
  const desk = await visit(browser, 'Mira Lund')
  const phone = await visit(await otherBrowser(), 'Mira Lund')
  await ask(desk, 'Rye for Monday')
  await phone.locator('.sidebar').getByText('Rye for Monday').click()
  await phone.getByText('Show me a spreadsheet').waitFor()

  // Of two messages at the same moment, one waits for the other's answer.
  await Promise.all([ask(desk, 'Seeds from the desk'), ask(phone, 'Salt from the phone')])
  for (const page of [desk, phone]) {
    await page.getByText('Seeds from the desk', { exact: true }).first().waitFor()
    await page.getByText('Salt from the phone', { exact: true }).first().waitFor()
    expect(await page.getByText('Task stopped').count()).toBe(0)
  }

  // Deleted on one, and still written in on the other.
  await composer(phone).fill('And butter')
  await desk.getByRole('button', { name: 'Task menu: Rye for Monday' }).click()
  await desk.getByRole('menuitem', { name: 'Delete' }).click()
  await desk.locator('.btn.danger-solid').click()
  await phone.getByText('deleted on another screen').waitFor()
  expect(await composer(phone).inputValue()).toBe('And butter')
})

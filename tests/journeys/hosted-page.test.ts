// The page as a hosted deployment serves it: who shares a browser, and what they see of each other.
import { symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { callSignIn, startHostedPage, visit } from './tools/hosted-page'

const COMPOSER = '.composer-frame textarea, .composer-frame [contenteditable]'

const accent = (page: Page) =>
  page.evaluate<string>(`getComputedStyle(document.body).getPropertyValue('--accent').trim()`)
const stored = (page: Page) => page.evaluate<string>('JSON.stringify(localStorage)')

const composed = (page: Page) =>
  page.locator(COMPOSER).evaluate((field) => ('value' in field ? field.value : field.textContent))

/** Notes each headline that the page ever shows from its next load on. */
const NOTE_HEADLINES = `(() => {
  globalThis.headlines = []
  const look = () => {
    const shown = [...document.querySelectorAll('h1')].map((headline) => headline.textContent)
    headlines.push(...shown.filter((text) => !headlines.includes(text)))
    requestAnimationFrame(look)
  }
  look()
})()`

/** What came by mail, and wants to know what lies beside it. */
const LETTER = `<!doctype html><link rel="stylesheet" href="look.css"><h1>Offer</h1><script src="prices.js"></script>
<iframe src=".env"></iframe><iframe src="plain.txt"></iframe><p></p><script>
addEventListener('load', async () => {
  const names = ['.env', 'plain.txt', 'notes.txt']
  const reads = names.map((name) => fetch(name).then((answer) => answer.text(), () => 'refused'))
  const shown = [...document.querySelectorAll('iframe')].map((frame) => frame.contentDocument?.body.textContent ?? 'apart')
  document.querySelector('p').textContent = [prices, ...shown, ...(await Promise.all(reads))].join()
})
</script>`

interface OrganizationList {
  readonly orgs: readonly { readonly id: string; readonly displayName: string }[]
  readonly activeOrgId: string | null
}

const activeOrganization = (page: Page) =>
  callSignIn<OrganizationList>(page, 'listWebOrganizations').then(
    ({ activeOrgId }) => activeOrgId,
    whenReloaded,
  )

/** A page that loads anew takes its answer along. */
const whenReloaded = () => undefined

async function saveGreeting(page: Page, greeting: string): Promise<void> {
  const token = await callSignIn<string>(page, 'getAccessToken')
  const status = await page.evaluate(
    async ([bearer, value]) => {
      const answer = await fetch('/api/v1/settings/', {
        method: 'PUT',
        headers: { Authorization: `Bearer ${bearer}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({ values: { greeting: value } }),
      })
      return answer.status
    },
    [token, greeting],
  )
  expect(status).toBe(200)
}

test('who signs in after somebody else finds nothing of theirs, in any tab', async () => {
  const { browser } = await startHostedPage()
  const first = await visit(browser, 'Mira Lund')
  await saveGreeting(first, 'The ovens are warm')
  const second = await visit(browser)
  await second.getByText('The ovens are warm').waitFor()
  // Her page begins as she knows it, however late the server tells of her settings.
  await second.route('**/api/v1/settings/', () => {})
  await second.addInitScript(NOTE_HEADLINES)
  await second.reload()
  await second.getByText('The ovens are warm').waitFor()
  expect(await second.evaluate('headlines.join()')).not.toContain('off your list')
  await second.unroute('**/api/v1/settings/')
  await second.reload()
  await second.getByText('The ovens are warm').waitFor()
  const accentOfCompany = await accent(second)
  // Both write in one place, and each tab finds its own text again.
  await first.locator(COMPOSER).fill('Order rye')
  await second.locator(COMPOSER).fill('A secret recipe')
  await expect.poll(() => stored(first)).toMatch(/Drafts\.tab.*Order rye/)
  await first.reload()
  await first.getByText('Create slides').waitFor()
  expect(await composed(first)).toBe('Order rye')

  await first.getByText('Mira Lund').click()
  await first.getByText('Logout').click()
  // She still writes in the other tab.
  await second.locator(COMPOSER).fill('A secret recipe with rye')
  await first.getByRole('button', { name: 'Sign out' }).click()
  // Both tabs ask who is there.
  for (const page of [first, second]) {
    await page.getByText('Jonas Falk').click()
    await page.getByText('Jonas Falk').waitFor()
    await page.getByText('Create slides').waitFor()
    expect(await page.locator('body').textContent()).not.toContain('The ovens are warm')
    expect(await composed(page)).toBe('')
    expect(await accent(page)).not.toBe(accentOfCompany)
    expect(await stored(page)).not.toMatch(/secret recipe|rye|ovens are warm|Nordlicht/)
  }
})

test('a service that restarts asks no member for a new account', async () => {
  const { browser } = await startHostedPage()
  const page = await visit(browser, 'Mira Lund')
  const asked = new Set<string>()
  await page.route('**/api/v1/**', (route) => {
    const { pathname } = new URL(route.request().url())
    if (asked.has(pathname)) return route.continue()
    asked.add(pathname)
    return route.fulfill({ status: 502, body: '<h1>Bad gateway</h1>' })
  })
  await page.reload()
  await page.getByText('Create slides').waitFor()
})

test('who finds themselves outside their company is brought there, once', async () => {
  const { browser, switchElsewhere } = await startHostedPage()
  const page = await visit(browser, 'Mira Lund')
  const list = await callSignIn<OrganizationList>(page, 'listWebOrganizations')
  const own = list.orgs.at(-1)?.id ?? ''
  const goHome = async () => {
    await page.evaluate('globalThis.isOld = true')
    await switchElsewhere(await callSignIn(page, 'getAccessToken'), own)
    // It loads anew by itself as soon as it hears of the change.
    await page.reload().catch(whenReloaded)
    await page.waitForFunction('!globalThis.isOld')
  }
  const arriveAt = (name: string) => page.locator('.user-menu', { hasText: name }).waitFor()
  await goHome()
  await arriveAt('Nordlicht Bakery')
  await goHome()
  await arriveAt('Personal')
  await page.getByText('Mira Lund').click()
  await page.getByRole('menuitem', { name: 'Nordlicht Bakery' }).waitFor()
  await arriveAt('Personal')
})

test('a change of organisation takes all tabs along, and leaves everything of the old one', async () => {
  const { browser, switchElsewhere } = await startHostedPage()
  const first = await visit(browser, 'Mira Lund')
  const second = await visit(browser)
  await saveGreeting(first, 'The ovens are warm')
  await first.locator(COMPOSER).fill('Rye for Monday')
  const accentOfBakery = await accent(first)
  const list = await callSignIn<OrganizationList>(first, 'listWebOrganizations')
  expect(list.orgs.map(({ displayName }) => displayName)).toEqual([
    'Nordlicht Bakery',
    'Harbour Market',
    'Personal',
  ])
  const [bakery = '', market = ''] = list.orgs.map(({ id }) => id)

  const arriveAt = async (organization: string) => {
    for (const page of [first, second]) {
      await expect.poll(() => activeOrganization(page)).toBe(organization)
      await page.getByText('Create slides').waitFor()
    }
  }
  await callSignIn(first, 'switchWebOrganization', market).catch(whenReloaded)
  await arriveAt(market)
  for (const page of [first, second]) {
    expect(await composed(page)).toBe('')
    expect(await stored(page)).not.toMatch(/Rye for Monday|ovens are warm|Nordlicht/)
    await expect.poll(() => accent(page)).not.toBe(accentOfBakery)
  }

  await first.locator(COMPOSER).fill('Stalls by the water')
  await switchElsewhere(await callSignIn(first, 'getAccessToken'), bakery)
  await arriveAt(bakery)
  for (const page of [first, second]) {
    expect(await stored(page)).not.toMatch(/Stalls by the water|Harbour/)
    await page.getByText('The ovens are warm').waitFor()
  }
})

test('an account is connected, and lets its files be picked', async () => {
  const { browser } = await startHostedPage()
  const page = await visit(browser, 'Mira Lund')
  const connect = async (what: string) => {
    await page.getByLabel('Add context').click()
    await page.getByText(what).click()
    const asked = browser.waitForEvent('page')
    await page.getByRole('button', { name: 'Connect', exact: true }).click()
    await (await asked).getByText('alex@example.com').click()
  }
  await connect('Add files from Google Drive')
  await page.getByText('Recipes').click()
  await page.getByText('Select', { exact: true }).click()
  await page.locator('.attachment-chip', { hasText: 'Recipes' }).waitFor()

  await connect('Add pages from Notion')
  await page.getByPlaceholder('Search Notion pages…').fill('hours')
  await page.getByText('Opening hours').waitFor()
})

test('an HTML file of a project looks as it should, and reads nothing that lies beside it', async () => {
  const { browser } = await startHostedPage()
  const page = await visit(browser, 'Mira Lund')
  const token = await callSignIn<string>(page, 'getAccessToken')
  const send = (method: string, path: string, body: object) =>
    page.evaluate<{ readonly path: string }>(
      `fetch('/api/v1/projects/${path}', { method: '${method}', body: JSON.stringify(${JSON.stringify(body)}),
        headers: { Authorization: 'Bearer ${token}', 'Content-Type': 'application/json' } }).then((answer) => answer.json())`,
    )
  const { path: home } = await send('POST', '', { name: 'Mail' })
  const files = {
    'offer.html': LETTER,
    'look.css': 'h1 { color: rgb(1, 2, 3) }',
    'prices.js': 'prices = 7',
    'notes.txt': 'For me alone',
  }
  for (const [name, content] of Object.entries(files))
    await send('PUT', `Mail/files/${name}`, { content })
  await writeFile(join(home, '.env'), 'KEY=secret')
  await symlink(join(home, '.env'), join(home, 'plain.txt'))

  await page.getByText('Projects').first().click()
  await page.getByText('Mail', { exact: true }).last().click()
  await page.getByText('offer.html').first().click()
  const letter = page.frameLocator('iframe.context-file-page')
  await expect
    .poll(() => letter.locator('p').textContent())
    .toBe('7,apart,apart,refused,refused,refused')
  const colour = await letter.locator('h1').evaluate((title) => getComputedStyle(title).color)
  expect(colour).toBe('rgb(1, 2, 3)')
})

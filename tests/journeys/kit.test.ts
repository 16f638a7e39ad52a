/*
 * Builds the gallery page of the kit once, serves it from a temporary folder and tries its menus,
 * selects, dialogs, lists and tooltips in a real browser. The tests run at the same time on one
 * shared server and browser, so those that look at the gallery open a page of their own and close
 * it at the end. Effects that may come a little after a key or a click are polled; a plain
 * expectation stands where something must hold at that very moment. One test opens no page: it
 * builds the kit alone and weighs it.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { type Browser, type BrowserContextOptions, type Page } from 'playwright-core'
import { build, preview, type PreviewServer } from 'vite'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { compose } from './tools/compose'
import { openBrowser } from './tools/open-browser'

/** The component kit as people meet it: in a real window, by pointer and by keyboard. */

let folder: string
let server: PreviewServer
let browser: Browser

beforeAll(async () => {
  // The build writes into this folder and the preview reads from it, so both must name the same
  // subfolder, and the build must have ended before the preview starts.
  folder = await mkdtemp(join(tmpdir(), 'kit-gallery-'))
  const page = {
    outDir: join(folder, 'page'),
    emptyOutDir: true,
    rolldownOptions: { input: 'renderer/kit.html' },
  }
  await build({ configFile: 'vite.config.ts', logLevel: 'error', build: page })
  // Port 0 lets the system pick a free one. The real address is known only afterwards, which is
  // why openGallery reads it from resolvedUrls.
  server = await preview({
    configFile: 'vite.config.ts',
    build: { outDir: join(folder, 'page') },
    preview: { port: 0, host: '127.0.0.1' },
  })
  browser = await openBrowser()
})
afterAll(async () => {
  // This runs even if the setup broke off halfway, when browser or server may not be set yet;
  // hence the question marks. The folder goes last, after the server that reads from it.
  await browser?.close()
  await server?.close()
  await rm(folder, { recursive: true, force: true })
})

async function openGallery(query = '', options: BrowserContextOptions = {}): Promise<Page> {
  // The options are spread behind the usual viewport, so a test that passes a viewport of its own
  // replaces it whole.
  const page = await browser.newPage({ viewport: { width: 1200, height: 800 }, ...options })
  const address = server.resolvedUrls?.local[0] ?? ''
  await page.goto(`${address}kit.html?${query}`)
  // Without this wait a test could look for controls before the page has drawn them.
  await page.locator('[data-section="What floats"]').waitFor()
  // What turns for ever would keep the machine busy with drawing, in twenty pages.
  await page.evaluate(`for (const one of document.getAnimations())
    if (one.effect.getComputedTiming().endTime === Infinity) one.cancel()`)
  return page
}

/** It takes the focus a little after it is there. */
const SEARCH = '.combobox-popup input:focus'
const HIGHLIGHTED = '.combobox-option[data-highlighted]'

/**
 * The locator waits until some element has the focus, so this gives the text of that element and
 * not an empty answer while the focus is on its way.
 */
const words = (page: Page) => page.locator(':focus').textContent()
const focusedTest = (page: Page) =>
  page.evaluate<string | undefined>('document.activeElement?.dataset.test')
/**
 * One key is awaited before the next is sent, so they arrive in the order given.
 */
const keys = async (page: Page, ...pressed: readonly string[]) => {
  for (const key of pressed) await page.keyboard.press(key)
}

const OPENERS = [
  '[data-test=menu]',
  '[data-section="What floats"] .select',
  '[data-section="Lists to search"] .select',
  '[data-test=with-actions]',
  '[data-test=dialog]',
  '[data-test=popover]',
]

/**
 * Selects and menus count as popups by their class, dialogs by their role; openEach needs both to
 * see whatever an opener brings.
 */
const OPENED = '.popup, [role="dialog"]'

/**
 * Opens one after another, lets the caller look, and closes it again. Waiting for the count to
 * come to zero keeps the next opener from being clicked, or judged, while the former popup is
 * still there. Popups that are in the page but hidden are filtered out, as they would spoil both
 * the wait and the count.
 */
async function openEach(page: Page, look: (opener: string) => Promise<void>): Promise<void> {
  const opened = page.locator(OPENED).filter({ visible: true })
  for (const opener of OPENERS) {
    await page.locator(opener).first().click()
    await opened.first().waitFor()
    await look(opener)
    await keys(page, 'Escape')
    await expect.poll(() => opened.count()).toBe(0)
  }
}

test.concurrent('a screen reader can use everything, at rest and open', async ({ expect }) => {
  // With less motion a popup is not caught half faded in, which would give it other colours than
  // those it has at rest.
  const page = await openGallery('', { reducedMotion: 'reduce' })
  expect(await accessFaults(page)).toEqual([])
  // The opener is the message of the expectation, so a failure tells which popup has the fault.
  await openEach(page, async (opener) => expect(await accessFaults(page), opener).toEqual([]))
  await page.close()
})

test.concurrent.for(['theme=dark', 'theme=light', 'theme=dark&skin=8bit', 'theme=light&skin=8bit'])(
  'weak eyes can read everything, at rest and open, with %s',
  async (look, { expect }) => {
    const rules = ['color-contrast']
    const page = await openGallery(look, { reducedMotion: 'reduce' })
    expect(await accessFaults(page, { rules })).toEqual([])
    await openEach(page, async (opener) => {
      // The page behind was judged at rest just before, so here only what has opened is looked at.
      expect(await accessFaults(page, { rules, within: OPENED }), opener).toEqual([])
    })
    await page.close()
  },
)

describe.concurrent('by keyboard alone', () => {
  test('a menu opens, goes into its submenu and back, and gives the focus back', async ({
    expect,
  }) => {
    const page = await openGallery()
    await page.locator('[data-test=menu]').focus()
    await keys(page, 'Enter')
    await expect.poll(() => words(page)).toBe('Move to project…')
    // From "Move to project…" three steps down come to "Download as", and the step to the right
    // enters its submenu at "PDF". The step to the left must come back to "Download as", not to
    // the first row.
    await keys(page, 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowRight')
    await expect.poll(() => words(page)).toBe('PDF')
    await keys(page, 'ArrowLeft')
    await expect.poll(() => words(page)).toBe('Download as')
    // One Escape closes the whole menu. The words expected after it are those of the button that
    // opened it.
    await keys(page, 'Escape')
    await expect.poll(() => page.getByRole('menu').count()).toBe(0)
    expect(await words(page)).toBe('Reasoning effort')
    await page.close()
  })

  test('a select in a dialog closes before the dialog, and each gives the focus back', async ({
    expect,
  }) => {
    const page = await openGallery()
    await page.locator('[data-test=dialog]').focus()
    await keys(page, 'Enter')
    const dialog = page.getByRole('dialog', { name: 'Restore this version?' })
    await expect
      .poll(() => dialog.getByLabel('Rename').evaluate((field) => field.matches(':focus')))
      .toBe(true)

    // Opening the dialog puts the focus into the field "Rename"; from there Tab comes to the
    // select and Enter opens it.
    await keys(page, 'Tab', 'Enter')
    await page.getByRole('option', { name: 'Medium' }).waitFor()
    await keys(page, 'Escape')
    await expect.poll(() => page.getByRole('option').count()).toBe(0)
    // Not polled: the dialog must still be there at the moment when the list has gone, which shows
    // that one Escape closed the list alone.
    expect(await dialog.isVisible()).toBe(true)
    // Enter opens the list again only if the focus has come back to the select. One step down from
    // "Low" then takes "Medium".
    await keys(page, 'Enter')
    await expect.poll(() => words(page)).toBe('Low')
    await keys(page, 'ArrowDown', 'Enter')
    await expect.poll(() => words(page)).toContain('Medium')

    // Now a second dialog lies on the first. The first Escape gives the focus back to the button
    // "Delete" inside the lower dialog, the second closes that one too and goes back to the button
    // which opened it.
    await dialog.getByRole('button', { name: 'Delete' }).click()
    await page.getByRole('dialog', { name: 'Delete' }).waitFor()
    await keys(page, 'Escape')
    await expect.poll(() => words(page)).toBe('Delete')
    await keys(page, 'Escape')
    await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
    await expect.poll(() => words(page)).toBe('Restore this version?')
    await page.close()
  })

  test('a menu without a trigger of its own begins at its first row', async ({ expect }) => {
    const page = await openGallery()
    await page.locator('[data-test=place-button]').focus()
    // Read before the menu opens, since afterwards the focus is on a row; the last check compares
    // with it.
    const opener = await words(page)
    await keys(page, 'Enter')
    await expect.poll(() => words(page)).toBe('Move to project…')
    await keys(page, 'Escape')
    await expect.poll(() => words(page)).toBe(opener)
    await page.close()
  })

  test('Tab stays in a dialog however fast it is pressed', async ({ expect }) => {
    const page = await openGallery()
    await page.locator('[data-test=dialog]').focus()
    // Notes in the body whatever gets the focus outside a portal. A look at the end would miss a
    // focus that left and came back. The opening button had the focus before the listener was
    // there, so it is not noted.
    await page.evaluate(`document.addEventListener('focusin', ({ target }) => {
      if (!target.closest('[data-base-ui-portal]')) document.body.dataset.left = target.outerHTML
    })`)
    await keys(page, 'Enter')
    await page.getByRole('dialog').waitFor()
    // The forty presses are sent without waiting for one another; pressed one at a time, they
    // would leave the dialog time to catch up.
    await Promise.all(Array.from({ length: 40 }, () => page.keyboard.press('Tab')))
    expect(await page.locator('body').getAttribute('data-left')).toBeNull()
    await page.close()
  })

  test('a combobox finds by what is typed and takes the first row', async ({ expect }) => {
    const page = await openGallery()
    const combobox = page.locator('[data-section="Lists to search"] .select').first()
    await combobox.focus()
    await keys(page, 'Enter')
    // Letters typed before the search field has the focus would not land in it.
    await page.locator(SEARCH).waitFor()
    await page.keyboard.type('pro')
    await expect.poll(() => page.locator(HIGHLIGHTED).textContent()).toContain('Sable Pro')
    await keys(page, 'Enter')
    await expect.poll(() => combobox.textContent()).toContain('Sable Pro')
    // Choosing a row must also bring the focus back to the button, so that the keyboard can go on
    // from there.
    await expect.poll(() => combobox.evaluate((trigger) => trigger.matches(':focus'))).toBe(true)
    await page.close()
  })

  test('a list whose rows hold buttons is searched and walked like any other', async ({
    expect,
  }) => {
    const page = await openGallery()
    await page.locator('[data-test=with-actions]').focus()
    await keys(page, 'Enter')
    const search = page.locator(SEARCH)
    await search.waitFor()
    await page.keyboard.type('ale')
    // The caret goes back in the words, not along the row.
    await keys(page, 'ArrowLeft', 'ArrowLeft', 'Backspace')
    await page.keyboard.type('sab')
    await expect.poll(() => search.inputValue()).toBe('sable')
    const highlighted = page.locator(HIGHLIGHTED)
    await expect.poll(() => highlighted.textContent()).toContain('Sable Max')
    // Tab leaves the search field for a button in the list. The arrows must go on walking the rows
    // from there, and Enter must then choose the highlighted row and close the list.
    await keys(page, 'Tab')
    await expect.poll(() => words(page)).toBe('View budgets')
    await keys(page, 'ArrowDown', 'ArrowDown', 'ArrowUp')
    await expect.poll(() => highlighted.textContent()).toContain('Sable 2')
    await keys(page, 'Enter')
    await expect.poll(() => page.locator('.combobox-popup').count()).toBe(0)
    await page.close()
  })
})

test.concurrent('a press beside a list that is open in a dialog closes the list alone', async ({
  expect,
}) => {
  const page = await openGallery()
  await page.locator('[data-test=dialog]').click()
  const dialog = page.getByRole('dialog', { name: 'Restore this version?' })
  await dialog.getByRole('combobox').click()
  await page.getByRole('option').first().waitFor()
  // The point near the corner lies beside the list and beside the dialog. The first press there
  // may close the list alone; the same press once more closes the dialog.
  await page.mouse.click(20, 20)
  await expect.poll(() => page.getByRole('option').count()).toBe(0)
  expect(await dialog.isVisible()).toBe(true)
  await page.mouse.click(20, 20)
  await expect.poll(() => dialog.count()).toBe(0)
  await page.close()
})

test.concurrent('a menu at the pointer closes on Escape, on a press beside it and after a row', async ({
  expect,
}) => {
  const page = await openGallery()
  const place = page.locator('[data-test=place]')
  const rows = page.getByRole('menuitem')
  // The ways to leave are tried one after another in the same page, so each pass also shows that
  // the menu can be opened again after the way before.
  for (const leave of [
    () => keys(page, 'Escape'),
    () => page.mouse.click(20, 20),
    () => page.getByRole('menuitem', { name: 'Pin' }).click(),
  ]) {
    await place.click({ button: 'right', position: { x: 40, y: 30 } })
    await rows.first().waitFor()
    // Brings the keyboard into the menu, so that it is left from a row and not just after opening.
    await keys(page, 'ArrowDown')
    await leave()
    await expect.poll(() => rows.count()).toBe(0)
  }
  await page.close()
})

test.concurrent('a dialog opened by a menu’s row gives the focus back to the menu’s button', async ({
  expect,
}) => {
  const page = await openGallery()
  await page.locator('[data-test=menu]').focus()
  await keys(page, 'Enter')
  await expect.poll(() => words(page)).toBe('Move to project…')
  // Typed letters go to the row that begins with them; Enter then opens its dialog.
  await page.keyboard.type('ren')
  await keys(page, 'Enter')
  const field = page.getByRole('dialog').getByLabel('Rename')
  await expect.poll(() => field.evaluate((input) => input.matches(':focus'))).toBe(true)
  await page.keyboard.type('Budget')
  // The field holds exactly what was typed, so typing must have replaced any text that stood there
  // before.
  expect(await field.inputValue()).toBe('Budget')
  await keys(page, 'Escape')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  // The row that opened the dialog is gone together with its menu, so it cannot take the focus
  // back; the button of the menu has to.
  await expect.poll(() => focusedTest(page)).toBe('menu')
  await page.close()
})

test.concurrent.for([
  ['menu', '[data-test=menu]', 'menuitem'],
  ['select', '[data-section="What floats"] .select', 'option'],
  ['combobox', '[data-section="Lists to search"] .select', 'option'],
] as const)(
  'an open %s closes when a frame takes the focus',
  async ([, opener, row], { expect }) => {
    // A click first scrolls its target into view, and a scroll may close a popup by itself. The
    // tall window leaves less need for that.
    const page = await openGallery('', { viewport: { width: 1200, height: 2600 } })
    await page.locator(opener).first().click()
    await page.getByRole(row).first().waitFor()
    // A press inside a frame sends no pointer event to the page around it, so the popup has to
    // notice that the focus has gone.
    await page.locator('[data-test=frame]').click()
    await expect.poll(() => page.locator('.popup:visible').count()).toBe(0)
    await page.close()
  },
)

test.concurrent('a title shows as a tooltip of the kit, and is there again when the pointer goes', async ({
  expect,
}) => {
  const page = await openGallery()
  await page.locator('[data-test=dialog]').click()
  const close = page.getByRole('button', { name: 'Close' })
  await close.hover()
  await expect.poll(() => page.locator('.tooltip').allTextContents()).toEqual(['Close'])
  // While the tooltip of the kit is up the attribute must be away, or the browser would show its
  // own tooltip as well. It has to come back afterwards, as the last check wants.
  expect(await close.getAttribute('title')).toBeNull()
  await page.mouse.move(20, 20)
  await expect.poll(() => page.locator('.tooltip').count()).toBe(0)
  expect(await close.getAttribute('title')).toBe('Close')
  await page.close()
})

test.concurrent('the keys of an input method neither submit a field nor close its dialog', async ({
  expect,
}) => {
  const page = await openGallery()
  await page.locator('[data-test=dialog]').click()
  const field = page.getByRole('dialog').getByLabel('Rename')
  await field.focus()
  // The page's own keyboard cannot play an input method, so composing goes through the browser's
  // debugging protocol.
  const input = await page.context().newCDPSession(page)
  // Browsers report key code 229 for a key that an input method handles. By this the kit can tell
  // such an Enter from a real one.
  const composingKey = (key: string) =>
    input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, windowsVirtualKeyCode: 229 })

  await compose(input, 'とう')
  await composingKey('Enter')
  await composingKey('Escape')
  // Ends the composing: the finished word takes the place of the letters in progress. Had the
  // earlier Enter or Escape been obeyed, the field would be gone by now.
  await input.send('Input.insertText', { text: '東京' })
  expect(await field.inputValue()).toBe('東京')

  // The same key without an input method does submit, so the checks before did not pass merely
  // because Enter has no effect here.
  await keys(page, 'Enter')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  await page.close()
})

test.concurrent.for(['en', 'de', 'ja'])(
  'nothing is wider than a small window in %s',
  async (language, { expect }) => {
    const page = await openGallery(`lang=${language}`, { viewport: { width: 640, height: 440 } })
    // The scroll width is at least the width of the window and grows with whatever sticks out, so
    // exactly 640 means that nothing does.
    expect(await page.evaluate('document.documentElement.scrollWidth')).toBe(640)
    await page.locator('[data-test=dialog]').click()
    const frame = await page.getByRole('dialog').boundingBox()
    // A dialog without a box gives null here, which fails like one that sticks out above or below.
    expect(frame && frame.y >= 0 && frame.y + frame.height <= 440).toBe(true)
    await page.close()
  },
)

test.concurrent('script and styles of the kit together stay light', async ({ expect }) => {
  // As it ships: a build for trials names in each element the file that it comes from.
  vi.stubEnv('NODE_ENV', 'production')
  // Nothing is written to disk; the result comes back in memory to be weighed. React and the
  // translations are left out of the bundle and so out of the weight. The environment is put back
  // even if the build fails.
  const built = await build({
    configFile: 'vite.config.ts',
    logLevel: 'error',
    build: {
      write: false,
      rolldownOptions: {
        input: 'renderer/ui/index.ts',
        preserveEntrySignatures: 'strict',
        external: [/^react(-dom)?($|\/)/, /lib\/i18n/],
      },
    },
  }).finally(() => vi.unstubAllEnvs())
  // A build may answer with one result or with a list of them, so both are flattened into one list
  // of files.
  const files = [built].flat().flatMap((part) => ('output' in part ? part.output : []))
  const sizes = files
    .filter(({ fileName }) => /\.(js|css)$/.test(fileName))
    .map((file) => gzipSync(file.type === 'chunk' ? file.code : file.source).length)
  const total = sizes.reduce((sum, size) => sum + size, 0)
  // The lower bound keeps the test honest: a build that came out empty would weigh 0 and pass the
  // upper bound alone.
  expect(total).toBeGreaterThan(50_000)
  expect(total).toBeLessThan(120_000)
})

test.concurrent('nothing moves for those who asked for less motion', async ({ expect }) => {
  const page = await openGallery('', { reducedMotion: 'reduce' })
  await page.locator('[data-test=dialog]').click()
  // Read straight after the click, when an opening movement would still be running. openGallery
  // has already cancelled the endless ones.
  const moving = await page.evaluate(
    `document.getAnimations().filter((one) => one.playState === 'running').length`,
  )
  expect(moving).toBe(0)
  await page.close()
})

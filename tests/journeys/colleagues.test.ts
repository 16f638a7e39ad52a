// A morning of two colleagues on the hosted page: a page, a document and a sheet go from one to the other,
// come back with comments, change, and are taken back.
import type { BrowserContext, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startHostedPage, visit } from './tools/hosted-page'

async function ask(page: Page, scenario: string): Promise<void> {
  // The text is a command that picks a prepared answer by name, so each test knows what will be
  // made.
  await page.locator('.composer-textarea').fill(`/scenario ${scenario}`)
  await page.locator('.composer-frame').getByRole('button', { name: 'Send', exact: true }).click()
}

/**
 * Opens the sharing dialog, picks the audience and confirms. The dialog stays open afterwards,
 * because some callers still read the address in it; they close it themselves.
 */
async function choose(page: Page, audience: string): Promise<void> {
  await page.locator('[data-share-state]').click()
  await page.locator('.access-trigger').click()
  await page.getByText(audience).click()
  await page.locator('.share-foot .btn.primary').click()
}

/** Lets everybody in the company open what is shown. Answers with its address. */
async function share(page: Page): Promise<string> {
  await choose(page, 'Everyone at Nordlicht Bakery')
  // The full address is taken from the title, not from the visible text.
  const link = await page.locator('.share-link-text').getAttribute('title')
  await page.keyboard.press('Escape')
  return link ?? ''
}

/** The comments in a page lie in a tree of their own, which a test can't see into unless it is open. */
async function reader(context: BrowserContext): Promise<Page> {
  // The mode comes after the spread and so wins over what the page asked for. Playwright's
  // locators look into open trees but not into closed ones.
  const content = `const attach = Element.prototype.attachShadow
Element.prototype.attachShadow = function (init) {
  return attach.call(this, { ...init, mode: 'open' })
}`
  // Must be set before the page is made: the script then runs ahead of the page's own code, also
  // in frames, and catches each tree as it is attached.
  await context.addInitScript({ content })
  return context.newPage()
}

/** Mira works, and Aino opens what she is sent. */
async function colleagues() {
  const { browser, otherBrowser, wish, url } = await startHostedPage()
  const mira = await visit(browser, 'Mira Lund')
  const aino = await reader(await otherBrowser())
  return {
    mira,
    aino,
    wish,
    url,
    shown: aino.frameLocator('iframe'),
    // Opening the link leads to a choice of people first. Once Aino has been picked, her browser
    // context remembers it, and later links can be opened directly.
    meet: async (link: string) => {
      await aino.goto(link)
      await aino.getByText('Aino Salmi').first().click()
    },
  }
}

/** Says something about an element of the shared page. */
async function comment(page: Page, place: string, text: string): Promise<void> {
  const shown = page.frameLocator('iframe')
  // Waiting for the element first makes sure that the shared page has loaded in its frame before
  // commenting is switched on.
  await shown.locator(place).waitFor()
  await page.getByRole('button', { name: 'Comment' }).click()
  // The cross-hair shows that the frame has learned of the comment mode. A click before that would
  // be an ordinary click on the page.
  await shown.locator('html[style*="crosshair"]').waitFor()
  await shown.locator(place).click()
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
  // The pin is the sign that the comment has been placed; without this wait the caller could go on
  // too early.
  await shown.locator('.pin').waitFor()
}

/** The words of the shared page as it is now. */
async function reloaded(page: Page): Promise<string> {
  // Loads anew each time, so a poll sees what is published now. Whatever was open or half written
  // in that page is lost by it.
  await page.reload()
  return page.frameLocator('iframe').locator('body').innerText()
}

/** A picture, as it comes from the clipboard. */
const paste = (field: Locator) =>
  field.evaluate(async (element) => {
    const canvas = new OffscreenCanvas(60, 40)
    const context = canvas.getContext('2d')
    // Object.assign returns the context itself, so the colour can be set and the rectangle drawn
    // in one expression.
    if (context) Object.assign(context, { fillStyle: 'teal' }).fillRect(0, 0, 60, 40)
    const data = new DataTransfer()
    data.items.add(new File([await canvas.convertToBlob()], 'prices.png', { type: 'image/png' }))
    // It has to bubble, since the listener may sit on an element around the field.
    const event = new ClipboardEvent('paste', { clipboardData: data, bubbles: true })
    element.dispatchEvent(event)
  })

test('a page between two colleagues', async () => {
  const { mira, aino, shown, meet } = await colleagues()
  await ask(mira, 'page')
  await mira.getByRole('button', { name: 'Open preview: Nordlicht Bakery' }).click()
  await meet(await share(mira))
  await comment(aino, 'h1', 'Could it say Good bread?')
  // The count comes to Mira's open page by itself; nothing is reloaded here.
  await mira.getByRole('button', { name: 'Comments, 1 open' }).click()
  await mira.getByText('Could it say Good bread?').waitFor()

  // What is said about all of it, and a picture.
  await mira.getByPlaceholder('Add a comment…').fill('Who checks the prices?')
  await mira.keyboard.press('Enter')
  // This comment belongs to no element and so has no pin. It is listed apart: one of the two
  // comments so far.
  await shown.getByText('Other comments · 1').click()
  await shown.getByText('Who checks the prices?').click()
  const reply = shown.getByPlaceholder('Reply…')
  await reply.fill('I do')
  // Pasted after the words and before Enter, so text and picture go out as one reply.
  await paste(reply)
  await aino.keyboard.press('Enter')
  await shown.locator('.bubble .said img').waitFor()
  await mira.getByText('1 reply').click()
  await mira.locator('.comment-image').waitFor()

  // What was said can be said better, and taken back.
  const answers = shown.locator('.bubble .said').filter({ hasText: /I do/ })
  await answers.hover()
  await answers.getByRole('button', { name: 'Edit' }).click()
  // Puts the cursor behind the present text, so the typed words continue it instead of landing
  // somewhere within.
  await aino.keyboard.press('End')
  await aino.keyboard.type(' it on Mondays')
  await aino.keyboard.press('Enter')
  await mira.getByText('I do it on Mondays').waitFor()
  // Editing the words must not lose the picture that was sent with them.
  await answers.locator('img').waitFor()
  await answers.hover()
  await answers.getByRole('button', { name: 'Delete' }).click()
  // Deleting takes two presses: after the first, the button asks back under this name, and the
  // second one deletes.
  await answers.getByRole('button', { name: 'Delete for good?' }).click()
  await answers.waitFor({ state: 'detached' })
  await mira.getByText('I do it on Mondays').waitFor({ state: 'detached' })

  // An answer opens again what was resolved.
  await mira
    .getByRole('button', { name: /^Resolve:/ })
    .first()
    .click()
  // Two comments were open and one is resolved, so 1 is left. The reply below makes it 2 again,
  // which shows that it went to the resolved one; a reply to the other would have left the count
  // at 1.
  await mira.getByRole('button', { name: 'Comments, 1 open' }).waitFor()
  await reply.fill('Rye is 20 cents more now')
  await aino.keyboard.press('Enter')
  await mira.getByRole('button', { name: 'Comments, 2 open' }).waitFor()

  await mira.getByRole('button', { name: 'Live edit' }).click()
  const edited = mira.frameLocator('.artifact-html-edit-iframe')
  await edited.locator('h1').click()
  await mira.keyboard.press('Control+a')
  await mira.keyboard.type('Good bread')
  await mira.getByRole('button', { name: 'Save', exact: true }).click()
  // Saving and publishing are separate steps here, and Aino's view is checked after the second.
  await mira.getByRole('button', { name: 'Publish changes' }).click()
  await expect.poll(() => reloaded(aino), { interval: 1000 }).toContain('Good bread')

  // It is taken back while she writes.
  await shown.getByText('Other comments').click()
  await shown.getByText('Who checks the prices?').click()
  await reply.fill('One more thing')
  await choose(mira, 'Only me')
  // Aino may send only after the withdrawal has taken effect. Otherwise her reply could still be
  // accepted, and the test would depend on which came first.
  await mira.locator('[data-share-state="private"]').waitFor()
  await aino.keyboard.press('Enter')
  await shown.getByText('You can’t comment here any more.').waitFor()
  // The refusal must not cost her the words she has typed.
  expect(await reply.inputValue()).toBe('One more thing')
  await aino.reload()
  await aino.getByText('Not shared with you').waitFor()
})

test('a document and a sheet between two colleagues', async () => {
  const { mira, aino, shown, meet } = await colleagues()
  await ask(mira, 'doc')
  await mira.getByRole('button', { name: 'Why Team customers left in July' }).first().click()
  await mira.getByText('Write to the 31 customers').waitFor()
  await meet(await share(mira))
  await comment(aino, 'blockquote', 'Who said that?')
  await mira.getByText('Team is the one plan').click()
  await mira.keyboard.press('End')
  await mira.keyboard.type(' Mostly small ones.')
  // Nothing was saved or published by hand: unlike the page in the first test, a change to a
  // document reaches the reader by itself.
  await expect.poll(() => reloaded(aino), { interval: 1000 }).toContain('Mostly small ones.')

  // Each finds the other's comment at its paragraph.
  await mira.getByRole('button', { name: 'Live Artifacts' }).click()
  await mira.getByText('Why Team customers left in July').first().click()
  await mira
    .getByRole('button', { name: /^Comments/ })
    .first()
    .click()
  await mira.locator('.doc-block.is-commented', { hasText: 'We are three people' }).waitFor()
  await mira.getByText('Team is the one plan').click()
  await mira.keyboard.type('Is that still so?')
  await mira.keyboard.press('Enter')
  // One pin is from Aino's own comment on the quotation, the other from what Mira has just
  // written.
  await expect.poll(() => shown.locator('.pin').count()).toBe(2)

  await mira.keyboard.press('Escape')
  await mira.reload()
  await mira.getByRole('button', { name: /^New task/ }).click()
  await ask(mira, 'spreadsheet')
  // Shows that the answer is complete; the card of the sheet is clicked after that.
  await mira.getByRole('button', { name: 'Worked for' }).waitFor()
  await mira.locator('.chat-artifact-title').click()
  // No person has to be picked this time, since Aino did that in the same context with the first
  // link.
  await aino.goto(await share(mira))
  // The wait begins before the click and is awaited after it. Begun later, it could miss a
  // download that starts at once.
  const file = aino.waitForEvent('download')
  await shown.getByRole('link').click()
  expect((await file).suggestedFilename()).toBe('Budget.xlsx')

  // All that she was sent is in her own library, too.
  const app = await visit(aino.context(), 'Aino Salmi')
  // This is the app in Aino's own context. Nobody has added anything to her library by hand; it
  // fills with what she was sent.
  await app.getByRole('button', { name: 'Live Artifacts' }).click()
  await app.getByText('Budget.xlsx').waitFor()
  await app.getByText('Why Team customers left in July').waitFor()
  // Two entries carry the audience: the document and the sheet.
  await expect.poll(() => app.getByText('Everyone at Nordlicht Bakery').count()).toBe(2)
  await app.getByRole('button', { name: 'Budget, first half' }).click()
  // The preview is found by the name of its frame, as other frames may be on the page.
  const sheet = app.frameLocator('iframe[name=brisel-document-preview]')
  await sheet.getByText('May and June carry').first().waitFor()

  // She reads the document where it is written, and writes nothing there.
  await app.keyboard.press('Escape')
  await app.getByRole('button', { name: 'Why Team customers left in July' }).click()
  await app.getByText('Mostly small ones.').waitFor()
  await app.getByRole('button', { name: 'Comments' }).click()
  await app.getByText('Is that still so?').waitFor()
  // Counting doesn't wait, and a page that is still empty would also give 0. The document and the
  // comment have been waited for above, so the number means something.
  expect(await app.locator('[contenteditable=true]').count()).toBe(0)
})

test('a colleague reviews what was shared in her own app', async () => {
  const { mira, aino } = await colleagues()
  await ask(mira, 'page')
  await mira.getByRole('button', { name: 'Open preview: Nordlicht Bakery' }).click()
  // The address is not used here: Aino finds the page through her own library instead of a link.
  await share(mira)

  const app = await visit(aino.context(), 'Aino Salmi')
  await app.getByRole('button', { name: 'Live Artifacts' }).click()
  await app.locator('.item-activator', { hasText: 'Nordlicht Bakery' }).click()
  const viewer = app.locator('.artifact-viewer')
  await viewer.frameLocator('iframe').getByText('Bread that').waitFor()
  await viewer.getByRole('button', { name: 'Shared: see who this is shared with' }).click()
  await app.getByText('Everyone at Nordlicht Bakery').last().waitFor()
  await app.keyboard.press('Escape')

  await viewer.getByRole('button', { name: 'Comments' }).click()
  await viewer.getByPlaceholder('Report an issue…').fill('These are last year’s prices')
  await app.keyboard.press('Enter')
  await mira.getByRole('button', { name: 'Comments, 1 open' }).click()
  await mira.getByText('These are last year’s prices').waitFor()
  // Aino may report, but resolving is offered to Mira alone. Her comment field is there by now, so
  // a missing button is not just a late one.
  expect(await viewer.getByRole('button', { name: /^Resolve:/ }).count()).toBe(0)
  // On a busy machine, the browser still gives a press there to the page that has just made room for the panel.
  await mira.getByRole('button', { name: /^Resolve:/ }).press('Enter')
  // Aino's panel follows what Mira resolved without being reloaded.
  await viewer.getByText('No open comments').waitFor()

  // It is taken back while she looks at it.
  await choose(mira, 'Only me')
  await mira.locator('[data-share-state="private"]').waitFor()
  await viewer.getByPlaceholder('Report an issue…').fill('And the opening hours')
  await app.keyboard.press('Enter')
  await viewer.getByText('This artifact was not found.').waitFor()
  // The sending fails because the page is private again, and yet her text must remain readable
  // beside the message.
  await viewer.getByText('And the opening hours').waitFor()
})

test('a colleague duplicates an app, and reads a project', async () => {
  const { mira, aino, wish } = await colleagues()
  await ask(mira, 'live-app')
  await mira.locator('.rail').getByRole('button', { name: 'Artifact actions' }).click()
  await mira.getByText('Let others duplicate…').click()
  // The right to duplicate is given to one address, which must be the one that Aino is signed in
  // with.
  await mira.getByLabel("Colleague's email").fill('aino@example.com')
  await mira.keyboard.press('Enter')
  await mira.getByText('aino@example.com can now duplicate it.').waitFor()

  const app = await visit(aino.context(), 'Aino Salmi')
  await app.getByRole('button', { name: 'Live Artifacts' }).click()
  await app.getByText('From mira@example.com').waitFor()
  await app.getByRole('button', { name: /^Duplicate / }).click()
  // Looked up within the dialog, since the button that opened it also has "Duplicate" in its name.
  await app.getByRole('dialog').getByRole('button', { name: 'Duplicate' }).click()
  await app.getByText('Duplicated from mira@example.com').waitFor()
  // Now that a copy exists, the original's button must say so instead of offering another one in
  // the same words.
  await app.getByRole('button', { name: /^You have a copy of/ }).waitFor()
  await app.getByRole('button', { name: 'Morning bake for the counter', exact: true }).click()
  await app.getByRole('button', { name: 'Launch' }).click()
  await app.getByText('Live at').waitFor()

  // An operator opens a project to all, and takes that back while somebody reads there.
  await mira.keyboard.press('Escape')
  await mira.locator('.rail').getByRole('button', { name: 'Instructions' }).click()
  await mira.getByRole('dialog').getByRole('textbox').fill('Write as bakers talk')
  await mira.getByRole('button', { name: 'Save', exact: true }).click()
  // The button comes back when the instructions have been saved. The project is opened to others
  // after that, so Aino can't meet the old text.
  await mira.getByRole('button', { name: 'Edit', exact: true }).waitFor()
  await wish({ openProjects: ['general'] })
  // The project is opened behind the page's back, so it is loaded anew before the list is read.
  await app.reload()
  await app.locator('.nav-row', { hasText: 'Projects' }).click()
  const shared = app.locator('.project', { hasText: 'Shared with you · Read only' })
  await shared.getByRole('button', { name: 'General' }).click()
  await app.getByRole('button', { name: '.vekko/vekko.md' }).click()
  await app.getByText('Write as bakers talk').waitFor()
  // Without an argument the earlier wish no longer holds, and the project closes while Aino reads.
  // Her page must notice that without a reload.
  await wish()
  await app.getByText('This shared project is unavailable.').waitFor()
})

test('a website, a letter, and what only admins and members may do', async () => {
  const { mira, aino, wish, url } = await colleagues()
  await ask(mira, 'page')
  await mira.getByRole('button', { name: 'Open preview: Nordlicht Bakery' }).click()
  await choose(mira, 'Public website')
  await mira.getByText('Website address').waitFor()
  const link = await mira.locator('.share-link-text').getAttribute('title')
  // The website gets a host name made from its title. The leading slashes make sure that the name
  // stands at the start of the host.
  expect(link).toContain('//nordlicht-bakery.')
  // Aino has not been picked as a person in this test, so the website must open for somebody who
  // isn't signed in.
  await aino.goto(link ?? '')
  await aino.getByText('Bread that').waitFor()
  await mira.keyboard.press('Escape')

  const app = await visit(aino.context(), 'Aino Salmi')
  await ask(app, 'page')
  await app.getByRole('button', { name: 'Open preview: Nordlicht Bakery' }).click()
  await app.locator('[data-share-state]').click()
  await app.locator('.access-trigger').click()
  // Mira could choose the whole company in the other tests; for Aino the same choice is shown but
  // locked.
  await app.getByTestId('org-option-locked').waitFor()
  await app.getByText('Specific').click()
  await app.keyboard.type('mira@example.com')
  // Enter adds the typed address to the list. The Escape after it comes before the confirmation,
  // which then applies to this one person.
  await app.keyboard.press('Enter')
  await app.keyboard.press('Escape')
  await app.locator('.share-foot .btn.primary').click()
  await app.getByRole('button', { name: 'Notify', exact: true }).click()
  await app.getByText('Website URL').waitFor()
  // The server lists the letters it would have sent, so the message can be read without a mailbox.
  await aino.goto(`${url}/letters`)
  await aino.getByText('To mira@example.com: Aino Salmi shares').waitFor()

  // Her page notices by itself that she has left, and works for her alone.
  await wish({ left: ['aino@example.com'] })
  // Nothing is reloaded or clicked after she has left the company; the menu must change to her
  // personal account by itself.
  await app.locator('.user-menu', { hasText: 'Personal' }).waitFor()
})

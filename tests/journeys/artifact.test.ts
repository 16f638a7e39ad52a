// What the agent made is read, changed by hand and by asking, taken back, carried off and thrown away.
import { copyFile, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { journey, type JourneyApp } from './tools/app'
import { startEditingModel } from './tools/editing-model'

/** The headline fills the page, so that pressing the page presses it. */
const PAGE = `<!doctype html><title>Our bread</title><style>h1{margin:0;height:100vh}</style><h1>Bread of the day</h1>`

/**
 * The listing is relative to the app's home, so the match is joined to it again. Without a match
 * the result is an empty string, not an error, and the first match wins if there are several.
 */
async function fileOf({ home }: JourneyApp): Promise<string> {
  const files = await readdir(home, { recursive: true })
  const file = files.find((one) => one.includes('artifacts') && one.endsWith('bread.html'))
  return file ? join(home, file) : ''
}

async function sourceOf(app: JourneyApp): Promise<string> {
  const file = await fileOf(app)
  // An empty path is handed on as it is instead of being read, so callers can poll for '' to see
  // that the page is gone.
  return file && readFile(file, 'utf8')
}

/**
 * Leaves the viewer open on the new page, which is where each caller goes on.
 */
async function makePage(app: JourneyApp, page: string): Promise<void> {
  await app.click('#root textarea')
  await app.type(`Make bread.html: ${page}`)
  await app.press('Enter')
  await app.see('That is done.')
  // Its card shows the page itself.
  const still = `document.querySelector('.artifact-still-view')?.dataset.seen`
  await expect.poll(() => app.evaluate(still)).toBe('true')
  await app.click('.chat-artifact-title')
  await app.see('.artifact-viewer')
}

/**
 * Only sends the request. Callers wait for its effect themselves, and some act on purpose while it
 * is still being worked on.
 */
async function ask(app: JourneyApp, text: string): Promise<void> {
  await app.click('Ask for a change')
  await app.type(text)
  await app.press('Enter')
}

test('a page is rewritten by hand and by asking, compared, taken back, exported and deleted', async () => {
  const { address } = await startEditingModel()
  await journey('artifact', { isSetUp: true, ownModel: address }, async (app) => {
    await makePage(app, PAGE)

    await app.click('Live edit')
    await app.see('Edit text')
    await app.click('.artifact-html-edit-iframe')
    await app.see('Heading selected — type to change it')
    // Selects the whole heading, so that the next words replace it instead of being added.
    await app.press('Control+a')
    await app.type('Bread for Sunday')
    await app.see('Was: Bread of the day')
    expect(await accessFaults(app)).toEqual([])
    await app.click('Save')
    await app.see('Draft · Revision 2')
    // The whole file is compared, not just the heading: nothing that serves the editing may end up
    // in the saved page.
    expect(await sourceOf(app)).toBe(PAGE.replace('Bread of the day', 'Bread for Sunday'))
    await app.click('Close Live edit')

    await ask(app, 'Say Bread for Monday instead of Bread for Sunday')
    await app.see('Draft · Revision 3')
    expect(await sourceOf(app)).toContain('Bread for Monday')
    await app.click('Undo')
    // Undo does not go back to revision 2 but writes its content as a new one, so the numbers only
    // rise and revision 3 can still be found.
    await app.see('Draft · Revision 4')
    expect(await sourceOf(app)).toContain('Bread for Sunday')

    await app.click('Compare with revision')
    await app.click('Revision 1')
    // Revision 4 says "Bread for Sunday" and revision 1 "Bread of the day", which counts as one
    // change.
    await app.see('1 text change')
    expect(await accessFaults(app)).toEqual([])
    await app.click('Restore as new revision')
    await app.see('Draft · Revision 5')
    expect(await sourceOf(app)).toBe(PAGE)

    // Somebody comes back who has changed it in another program.
    await writeFile(await fileOf(app), PAGE.replace('day', 'week'))
    // The event stands for the return to the window, on which the app looks at the file again and
    // takes what it finds as revision 6.
    await app.evaluate(`window.dispatchEvent(new Event('focus'))`)
    await app.see('Draft · Revision 6')

    // That program writes on while somebody types here: what both wrote is kept.
    await app.click('Live edit')
    // The page from before stands there until the newest one is ready.
    const guide = `document.querySelector('.panel-guide')?.textContent`
    await expect
      .poll(async () => {
        // A press on the outgoing page has no lasting effect, so it is repeated each second until
        // the guide says that the heading is selected.
        await app.click('.artifact-html-edit-iframe')
        await wait(1000)
        return app.evaluate(guide)
      })
      .toContain('Heading selected')
    await app.press('End')
    await app.type(' and more')
    // The other program changes the title to "Their bread", while the typing here changes the
    // heading. As they touch different places, both can be kept: theirs is the file without the
    // typed words, both the file with them.
    const [theirs, both] = ['Bread of the week', 'Bread of the week and more'].map((text) =>
      PAGE.replace('Our', 'Their').replace('Bread of the day', text),
    )
    await writeFile(await fileOf(app), theirs ?? '')
    // The file is no longer the one that the typing began with, so this save must not write over
    // it. The file still holds theirs after the notice is gone, and only the next Save writes
    // both.
    await app.press('Control+s')
    await app.click('This draft changed elsewhere')
    await app.notSee('This draft changed elsewhere')
    expect(await sourceOf(app)).toBe(theirs)
    await app.click('Save')
    await expect.poll(() => sourceOf(app)).toBe(both)
    await app.click('Close Live edit')

    await app.click('Ask for a change')
    await app.type('Say less')
    // Escape closes the viewer with a request typed but not sent. It must be there again when the
    // viewer is opened anew.
    await app.press('Escape')
    await app.notSee('.artifact-viewer')
    await app.click('.chat-artifact-title')
    await expect
      .poll(() => app.evaluate(`document.querySelector('.quick textarea')?.value`))
      .toBe('Say less')

    await app.click('Export')
    await app.click('Word')
    await expect
      .poll(() => readdir(app.home, { recursive: true }))
      .toContainEqual(expect.stringMatching(/bread.*docx$/i))
    await app.click('More actions')
    await app.click('Delete')
    await app.click('Delete')
    await app.notSee('.artifact-viewer')
    // The viewer closes before the server has thrown the page away.
    await expect.poll(() => sourceOf(app)).toBe('')
  })
})

/**
 * The button covers the page from a fifth of its height down, so a press in the middle hits it.
 * Its last word is in a nested element, and words typed at the end must land inside that, while
 * the agent changes the paragraph.
 */
const SHOP = `<!doctype html><p>Old</p><button style="position:fixed;inset:20% 0 0">Buy <b>now</b></button>`

test('who writes in a page writes on while the agent changes it', async () => {
  const { address } = await startEditingModel()
  await journey('writing on', { isSetUp: true, ownModel: address }, async (app) => {
    await makePage(app, SHOP)
    await app.click('Live edit')
    await app.see('Click any text to edit it')
    // Asked for before the first letter, so that the agent's change arrives while somebody is
    // typing.
    await ask(app, 'Say New instead of Old')
    await app.click('.artifact-html-edit-iframe')
    await app.press('End')
    const words = ' or come back on Sunday, when all of it is fresh'
    // Letters go one by one with 50 ms between them: 48 of them take at least 2.4 seconds, with no
    // pause long enough to count as the end of the typing.
    for (const letter of words) {
      await app.press(letter === ' ' ? 'Space' : letter)
      await wait(50)
    }
    await app.see('Draft · Revision 2')
    // The page makes way for the agent's in a pause, and the caret is where it was.
    await wait(3000)
    // This lands behind the last word only if the caret survived the change of pages.
    await app.press('!')
    await app.see('Was: Buy now')
    await app.press('Control+s')
    // The file has to hold the agent's "New" and every letter typed before and after the pages
    // changed places.
    const both = SHOP.replace('Old', 'New').replace('now', `now${words}!`)
    await expect.poll(() => sourceOf(app)).toBe(both)
  })
})

test('what was asked for is done while the page is closed, or can be asked for again', async () => {
  const { address } = await startEditingModel()
  await journey('closed early', { isSetUp: true, ownModel: address }, async (app) => {
    await makePage(app, PAGE)
    await ask(app, 'Say Rolls instead of Bread')
    // Sent while the first request is being worked on, so it has to wait, as "Queued" shows.
    await ask(app, 'Say week instead of day')
    await app.see('Queued')
    await app.press('Escape')
    await app.notSee('.artifact-viewer')
    // "Bread of the day" became "Rolls of the week", so the waiting request was carried out as
    // well, with no viewer open.
    await expect.poll(() => sourceOf(app)).toContain('Rolls of the week')
    await app.click('.chat-artifact-title')
    await app.see('Say Rolls instead of Bread')
    await app.see('Undo')

    // The app's page goes while the agent looks at what it has done.
    await ask(app, 'Say month instead of week')
    // The reload must fall into the check. The request is then not settled, and its text returns
    // to the field to be sent again.
    await app.see('Checking the preview…')
    await app.reload()
    await app.click('.task-row')
    await app.click('.chat-artifact-title')
    await expect
      .poll(() => app.evaluate(`document.querySelector('.quick textarea')?.value`))
      .toBe('Say month instead of week')
  })
})

/** For how long the agent was kept waiting for each check of its page. */
const WATCH_CHECKS = `(() => {
  const { fetch } = window
  window.waited = []
  window.fetch = (url, init) => {
    if (String(url).includes('/artifacts/checks/')) window.waited.push(JSON.parse(init.body).ms)
    return fetch(url, init)
  }
})()`

test('a page that does not work tells so, and is mended on request', async () => {
  const { address, asked } = await startEditingModel()
  await journey('broken artifact', { isSetUp: true, ownModel: address }, async (app) => {
    // The script calls a function that does not exist, so the page throws as it loads.
    await makePage(app, `<!doctype html><h1>Bread</h1><script>countLoafs()</script>`)
    await app.see('Preview errors, 1')
    await ask(app, 'Say Date.now() instead of countLoafs()')
    await app.see('Draft · Revision 2')
    await app.notSee('Preview errors, 1')
    // The page's own error message was in what the model was asked, although the request does not
    // mention it.
    expect(asked.join()).toContain('countLoafs is not defined')

    // Once it is closed, the agent doesn't wait for it to load.
    await app.press('Escape')
    await app.notSee('.artifact-viewer')
    // Set up after the viewer has closed, so that the list holds only checks of the page made
    // next. It must come to exactly one, with no time to wait.
    await app.evaluate(WATCH_CHECKS)
    await app.click('#root textarea')
    await app.type('Make bread.html: <h1>Rye</h1>')
    await app.press('Enter')
    await expect.poll(() => app.evaluate('window.waited')).toEqual([0])
  })
})

test('a letter’s versions stand side by side, and its agent is heard without the task that made it', async () => {
  const { address } = await startEditingModel()
  await journey('letter', { isSetUp: true, ownModel: address }, async (app) => {
    await app.click('#root textarea')
    await app.type('Make offer.docx: Rye bread <daily>')
    await app.press('Enter')
    await app.see('That is done.')
    // The task is deleted before the letter is opened, so all that follows must work from the
    // artifact alone.
    await app.click('.task-row .task-row-menu')
    await app.click('Delete')
    await app.see('Delete this task?')
    await app.press('Enter')
    await app.notSee('Delete this task?')
    await app.click('Live Artifacts')
    await app.click('Our bread')
    await app.see('.artifact-viewer')

    const files = await readdir(app.home, { recursive: true })
    const file = files.find((one) => one.includes('artifacts') && one.endsWith('offer.docx'))
    const newer = join(import.meta.dirname, 'document-previews/proposal.docx')
    // Another document takes the place of the letter, as if saved by another program. The focus
    // event makes the app notice it.
    await copyFile(newer, join(app.home, file ?? ''))
    await app.evaluate(`window.dispatchEvent(new Event('focus'))`)
    await app.see('Draft · Revision 2')
    await app.click('Compare with revision')
    await app.click('Revision 1')
    // Only what has been drawn is not waited for any more.
    const drawn = `document.querySelectorAll('.compare-grid .document-preview:not(:has(.document-preview-loading)) iframe').length`
    await expect.poll(() => app.evaluate(drawn)).toBe(2)
    expect(await accessFaults(app)).toEqual([])
    await app.click('Close comparison')

    await ask(app, 'Who eats this?')
    await app.click('Ask the agent instead')
    const answers = `document.querySelectorAll('.quick .reply .markdown-content').length`
    // The question has one reply before the agent is asked. The agent's own is added to it, which
    // makes two.
    await expect.poll(() => app.evaluate(answers)).toBe(2)
  })
})

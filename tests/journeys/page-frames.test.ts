// The scripts that run in pages of the agent: where the reader is, what goes wrong, and writing in place.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Browser, type FrameLocator, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  prepareEditableDocument,
  replaceBlock,
} from '../../renderer/brisel/lib/artifacts/html-visual-editor-document'
import { parseViewRecord } from '../../renderer/brisel/lib/artifacts/view-record'
import { openBrowser } from './tools/open-browser'

/**
 * Reads the built scripts, so the frames have to be built before this runs. After a change in
 * their source, an old build would still be what is tested.
 */
const scriptOf = (name: string): string =>
  readFileSync(join(import.meta.dirname, `../../dist/frames/${name}.js`), 'utf8')

let browser: Browser
beforeAll(async () => {
  browser = await openBrowser()
})
// When the browser could not be opened there is nothing to close, and the first failure stays the
// one that is seen.
afterAll(() => browser?.close())

interface Told {
  readonly type: string
  readonly [name: string]: unknown
}

/**
 * What the frame says arrives in its own time, so heard and last tell the state of this moment.
 * Tests poll them where a message may still be on its way; last answers undefined until one of
 * that type has come.
 */
interface Shown {
  readonly page: Page
  readonly frame: FrameLocator
  readonly heard: () => Promise<readonly Told[]>
  readonly say: (message: object) => Promise<void>
  readonly last: (type: string) => Promise<Told | undefined>
}

/** Shows a document in a frame as the app does, and listens to it. */
async function show(document: string, rights = 'allow-scripts allow-popups'): Promise<Shown> {
  const page = await browser.newPage({ viewport: { width: 900, height: 600 } })
  await page.setContent(`<iframe sandbox="${rights}" style="width:800px;height:500px"></iframe>`)
  await page.locator('iframe').evaluate((frame: HTMLIFrameElement, srcdoc) => {
    // The listener must stand before the document is set, because a page speaks before its load
    // event. The list is put on window, where heard finds it by name.
    const told: unknown[] = []
    Object.assign(window, { told })
    addEventListener('message', ({ data }) => told.push(data))
    frame.srcdoc = srcdoc
    return new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  }, document)
  const heard = () => page.evaluate<readonly Told[]>('told')
  return {
    page,
    frame: page.frameLocator('iframe'),
    heard,
    // A sandbox without allow-same-origin gives the frame an opaque origin that no address can
    // name, so the message has to go to '*'.
    say: (message) =>
      page.evaluate((data) => window.frames[0]?.postMessage(data, '*'), message).then(() => {}),
    last: async (type) => (await heard()).findLast((message) => message.type === type),
  }
}

/**
 * A page with state that can be lost: the heading tells which slide it is on, and a fresh load
 * begins at 'One'. Adding 3 before the remainder keeps a step back in range, as 0 - 1 + 3 gives 2.
 * The page also counts the clicks it hears, and window.clicks is missing until the first.
 */
const SLIDES = `<!doctype html><html><head><title>Slides</title></head><body style="margin:0">
<h1 id="title">One</h1><p id="text">Some <b>words</b> to read</p><a id="link" href="https://example.com/">Leave</a>
<button id="next" onclick="go(1)">Next</button><div id="list" style="height:60px;overflow:auto"><div style="height:900px">long</div></div>
<script>let at = 0; const names = ['One', 'Two', 'Three']
function go(by) { at = (at + by + 3) % 3; document.querySelector('h1').textContent = names[at] }
addEventListener('keydown', ({ key }) => key === 'ArrowRight' && go(1))
addEventListener('click', () => (window.clicks = (window.clicks ?? 0) + 1))</script></body></html>`

/**
 * The script goes in front of everything else in the head, so it runs before the page's own
 * scripts. Html without a plain '<head>' would come back without it.
 */
const withPreview = (html: string) =>
  html.replace('<head>', `<head><script>${scriptOf('preview')}</script>`)

/** Each leads to another site. */
const WAYS_OUT = `<svg width="99" height="20"><a href="https://example.com/map"><rect id="map" width="99" height="20"/></a></svg>
<form action="https://example.com/search"><input name="q" value="rye bread"><button id="search">Search</button></form>`

test('what leads to another site opens outside, and leaves the page where it is', async () => {
  // The links are put in before withPreview runs, while the first '<script>' is still the page's
  // own.
  const { page, frame } = await show(
    withPreview(SLIDES.replace('<script>', `${WAYS_OUT}<script>`)),
    'allow-scripts allow-popups allow-forms',
  )
  // The route belongs to the context, since the windows that open are pages of their own which a
  // route on this page would miss.
  await page.context().route('https://example.com/**', (route) => route.fulfill({ body: 'There' }))
  // Leaves the first slide. Had one of the ways out loaded the frame anew, the heading at the end
  // would be 'One' again.
  await frame.locator('#next').click()
  const places = { '#link': '', '#map': 'map', '#search': 'search?q=rye+bread' }
  for (const [place, path] of Object.entries(places)) {
    // The wait begins before the click, or a window that opens quickly would be missed.
    const opened = page.context().waitForEvent('page')
    await frame.locator(place).click()
    expect((await opened).url()).toBe(`https://example.com/${path}`)
  }
  expect(await frame.locator('h1').textContent()).toBe('Two')
})

test('what lies beside a page without an address is shown by the app, which alone can fetch it', async () => {
  const base = 'https://example.com/shop/'
  const links = `<a href="menu.html">Menu</a> <a href="../other/">Other</a>`
  const shown = await show(withPreview(`<head><base href="${base}"></head>${links}`))
  await shown.page.context().route('https://example.com/**', (route) => route.fulfill())
  await shown.frame.getByText('Menu').click()
  // 'menu.html' lies below the base, so the frame tells its full address and leaves the rest to
  // the app.
  await expect.poll(() => shown.last('beside')).toMatchObject({ address: `${base}menu.html` })
  const opened = shown.page.context().waitForEvent('page')
  await shown.frame.getByText('Other').click()
  expect((await opened).url()).toBe('https://example.com/other/')
})

test('a form without an address loads its own page again, wherever its pictures lie', async () => {
  // The paragraph shows the query the page was started with, so '?item=rye' can appear only when
  // the page has run again with the form's fields. The base must not draw the form to example.com.
  const list = `<head><base href="https://example.com/"></head>
<form><input name="item" value="rye"><button>Add</button></form><p></p>
<script>document.querySelector('p').textContent = location.search</script>`
  const { frame } = await show(withPreview(list), 'allow-scripts allow-popups allow-forms')
  await frame.getByText('Add').click()
  await frame.getByText('?item=rye').waitFor()
})

test('a page that was built anew is led to where its reader was', async () => {
  const first = await show(withPreview(SLIDES))
  await first.frame.locator('#next').click()
  // This click changes nothing in the page and must not turn up among the inputs below.
  await first.frame.locator('h1').click()
  // What happens right after a click counts as its doing.
  await first.page.waitForTimeout(300)
  // With the click on Next before it, this brings the page from 'One' over 'Two' to 'Three'.
  await first.page.keyboard.press('ArrowRight')
  await first.frame.locator('#list').evaluate((list) => list.scrollTo(0, 300))
  // The scroll is told after the inputs, so a view read too early would lack its container.
  await expect.poll(async () => (await first.last('view'))?.['container']).toBeTruthy()
  const view = parseViewRecord(await first.last('view'))
  // Lists must agree in length here, so two inputs means that the click on the heading was left
  // out.
  expect(view).toMatchObject({
    heading: 'Three',
    inputs: [
      { type: 'click', path: '#next' },
      { type: 'key', key: 'ArrowRight' },
    ],
    container: { path: '#list', top: 300 },
  })

  // The same page from its beginning: it stands at 'One' with its list at the top, and knows
  // nothing of the first.
  const next = await show(withPreview(SLIDES))
  await expect.poll(() => next.last('document-start')).toBeTruthy()
  await next.say({ source: 'vekko-preview-parent', type: 'restore', view })
  await expect.poll(() => next.last('view-restored')).toMatchObject({ status: 'ok' })
  // Both inputs have to be played again in their order to get here, since the heading is no part
  // of the page's source.
  expect(await next.frame.locator('h1').textContent()).toBe('Three')
  expect(await next.frame.locator('#list').evaluate((list) => list.scrollTop)).toBe(300)
})

test('the way back keeps nothing in the name of the person', async () => {
  // Ticking the box changes both what the page keeps and what it shows, so playing the click again
  // would naturally cause a new state and a new snapshot.
  const html = `<!doctype html><html><head></head><body><h1>Bread</h1><input type="checkbox" id="baked"
    onchange="brisel.state = { baked: checked }; document.querySelector('h1').textContent = 'Baked'"></body></html>`
  const first = await show(withPreview(html))
  await first.frame.locator('#baked').click()
  // The person's own click must be told in full first. Otherwise the silence of the second page
  // would prove nothing.
  await expect.poll(() => first.last('state')).toMatchObject({ state: { baked: true } })
  await expect.poll(() => first.last('snapshot')).toBeTruthy()
  await expect.poll(async () => (await first.last('view'))?.['inputs']).toHaveLength(1)

  const next = await show(withPreview(html))
  await expect.poll(() => next.last('document-start')).toBeTruthy()
  const view = await first.last('view')
  await next.say({ source: 'vekko-preview-parent', type: 'restore', view })
  await expect.poll(() => next.last('view-restored')).toMatchObject({ status: 'ok' })
  // As long as a snapshot takes.
  await next.page.waitForTimeout(500)
  // Nothing was chosen by a person in this page, so the replay may not be told as a new state or
  // picture.
  expect(await next.last('state')).toBeUndefined()
  expect(await next.last('snapshot')).toBeUndefined()
})

test('what goes wrong in a page is told', async () => {
  // Four kinds of trouble at once: a picture from a host that cannot exist, a console error, a
  // promise that is rejected without a handler, and a call of an undefined function. The last
  // stops the script, so it has to stand at the end.
  const { heard } = await show(
    withPreview(`<!doctype html><html><head></head><body><img src="https://missing.invalid/a.png">
    <script>console.error('careful', 3); Promise.reject(new Error('later')); missing()</script></body></html>`),
  )
  // The failures come in no fixed order and other messages may lie between them, so the check asks
  // just that these types are there.
  await expect
    .poll(async () => (await heard()).map(({ type }) => type).toSorted())
    .toEqual(
      expect.arrayContaining([
        'console',
        'document-start',
        'error',
        'rejection',
        'resource',
        'size',
      ]),
    )
  const told = await heard()
  // The start must be told before any of the trouble, though the page's own script runs while it
  // is still loading.
  expect(told[0]?.type).toBe('document-start')
  // The parts of a console call are joined by a space, and the number becomes text.
  expect(told.find(({ type }) => type === 'console')).toMatchObject({ message: 'careful 3' })
  expect(told.find(({ type }) => type === 'rejection')).toMatchObject({ message: 'later' })
})

test('a page gets its answers while the app reads along', async () => {
  const { page, frame, last } = await show(withPreview(SLIDES))
  // The frame's opaque origin makes this a request to a foreign site. Without the header the
  // browser would keep the answer from the page.
  const headers = { 'access-control-allow-origin': '*' }
  const missing = { status: 404, headers, body: 'No such list' }
  await page.route('https://lists.invalid/**', (route) => route.fulfill(missing))
  const status = await frame.locator('body').evaluate(async () => {
    // A Request object carries its method and body inside, where code that looks at fetch's second
    // argument would not find them. Plain text needs no preflight, so the one answer above is
    // enough.
    const asked = new Request('https://lists.invalid/new', { method: 'POST', body: 'Salt' })
    return (await fetch(asked)).status
  })
  expect(status).toBe(404)
  // A body can be read once, so the app's reading must leave the page an answer of its own. Method
  // and body here show that both sides of the exchange were seen.
  await expect.poll(() => last('http')).toMatchObject({ method: 'POST', body: 'No such list' })
})

test('people write in a page as in a text, and the page holds still', async () => {
  const script = scriptOf('editor')
  // The elements tie the ids in the prepared page to places in the source, and replaceBlock needs
  // them later. The token comes back in the frame's messages.
  const { content, elements } = prepareEditableDocument(SLIDES, { baseUrl: '', token: 't', script })
  const { page, frame, last, say } = await show(content)
  await expect.poll(() => last('ready')).toMatchObject({ editableCount: 5, token: 't' })

  await frame.locator('#link').click()
  await expect.poll(() => last('selection')).toMatchObject({ label: 'Text' })
  // The page counts clicks itself, and the missing count shows that this one did not reach it. The
  // link was selected, not followed.
  expect(await frame.locator('body').evaluate(() => Reflect.get(window, 'clicks'))).toBeUndefined()

  await frame.locator('#text').click()
  await page.keyboard.press('End')
  await page.keyboard.type('!')
  // Enter makes a line break within the paragraph and no second paragraph, so the block remains
  // one element.
  await page.keyboard.press('Enter')
  await page.keyboard.type('More')
  const html = 'Some <b>words</b> to read!<br>More'
  await expect.poll(() => last('change')).toMatchObject({ html })
  const changed = await last('change')
  // The change is written into the original source, not taken from the frame, so the result must
  // equal SLIDES but for the new words, with no trace of the editor.
  const { content: source } = replaceBlock(
    { content: SLIDES, elements },
    String(changed?.['elementId']),
    html,
  )
  expect(source).toBe(SLIDES.replace('to read', 'to read!<br>More'))

  // Selects and copies the whole block, then ArrowRight drops the selection and leaves the caret
  // at the end. Without it, pasting would replace the text instead of adding to it.
  for (const key of ['Control+a', 'Control+c', 'ArrowRight', 'Control+v'])
    await page.keyboard.press(key)
  // The pasted half has lost its bold but kept its line break.
  const pasted = `${html}Some words to read!<br>More`
  await expect.poll(() => last('change')).toMatchObject({ html: pasted })

  // Escape takes back everything since the block was entered, even changes that were already told.
  // The cancel names the same element, so the app can let go of them too.
  await page.keyboard.press('Escape')
  expect(await frame.locator('#text').innerHTML()).toBe('Some <b>words</b> to read')
  await expect.poll(() => last('cancel')).toMatchObject({ elementId: changed?.['elementId'] })

  await frame.locator('#title').click()
  // Tab goes on to the next block, from the heading to the paragraph, without the mouse.
  await page.keyboard.press('Tab')
  await expect.poll(() => last('selection')).toMatchObject({ label: 'Paragraph' })
  await page.keyboard.press('Control+s')
  await expect.poll(() => last('save')).toBeTruthy()

  // In this mode the page gets its clicks back. The heading goes to 'Two', one step from the
  // start, because no click made while editing had moved it.
  await say({ source: 'brisel-artifact-visual-editor-parent', type: 'mode', mode: 'navigate' })
  await frame.locator('#next').click()
  await expect.poll(() => last('view')).toMatchObject({ view: { heading: 'Two' } })
})

test('a comment that somebody has begun in a page stays, and an empty one goes with Escape', async () => {
  const { page, frame, last, say } = await show(
    SLIDES.replace('<head>', `<head><script>${scriptOf('comments')}</script>`),
  )
  const tell = (type: string) => say({ source: 'vekko-comments', type })
  // Reads the newest mode message, and is undefined as long as none has come.
  const isPlacing = async () => (await last('mode'))?.['active']
  const begin = async () => {
    await tell('enter-mode')
    await expect.poll(isPlacing).toBe(true)
    await frame.locator('#text').click()
  }
  await expect.poll(() => last('ready')).toBeTruthy()
  await begin()
  // The first Escape closes the empty comment and the mode stays on; it takes the second to leave
  // the mode.
  await page.keyboard.press('Escape')
  expect(await isPlacing()).toBe(true)
  await page.keyboard.press('Escape')
  await expect.poll(isPlacing).toBe(false)

  await begin()
  await page.keyboard.type('Which words?')
  // Now there is text, so neither Escape nor the end of the mode may throw the comment away. Enter
  // still sends it afterwards, which also shows that its field has kept the keyboard.
  await page.keyboard.press('Escape')
  await tell('exit-mode')
  await expect.poll(isPlacing).toBe(false)
  await page.keyboard.press('Enter')
  await expect.poll(() => last('create')).toMatchObject({ text: 'Which words?' })
})

/** A list as models write it, which reads what it keeps only when it begins. */
const LIST = `<!doctype html><html><head></head><body><button onclick="add('more')">Add</button><ul></ul><script>
const items = JSON.parse(localStorage.getItem('items') || '[]')
const show = () => (document.querySelector('ul').innerHTML = items.map((item) => '<li>' + item + '</li>').join(''))
const add = (item) => { items.push(item); localStorage.items = JSON.stringify(items); show() }
show()</script></body></html>`

/** Two views of one page, whose frames hear of each other as in the app. */
async function showTwice(html: string) {
  // These frames load from an address, not from srcdoc. The made-up host answers '/view' with the
  // page and anything else with an empty document that holds the two frames.
  const page = await browser.newPage()
  await page.route('http://two.invalid/**', (route) => {
    const isView = route.request().url().endsWith('/view')
    return route.fulfill({ contentType: 'text/html', body: isView ? withPreview(html) : '' })
  })
  await page.goto('http://two.invalid/')
  await page.evaluate(() => {
    const frames = ['one', 'two'].map((id) => {
      const frame = document.createElement('iframe')
      // What the page has kept so far travels in the frame's name, here one item with the value
      // ["first"]. It must be set before the frame is appended, as LIST reads its items as soon as
      // it starts.
      Object.assign(frame, { id, name: 'brisel-kept:{"local":[["items","[\\"first\\"]"]]}' })
      // Without allow-same-origin the browser denies the page its real localStorage, so what the
      // page finds under that name has to come from the preview script.
      frame.setAttribute('sandbox', 'allow-scripts')
      frame.src = '/view'
      document.body.append(frame)
      return frame
    })
    // Plays the app's part: changes from one frame go to the other, marked as coming from the
    // parent. The sender is left out, or it would get its own change back.
    addEventListener('message', ({ source, data }) => {
      if (data.type !== 'kept' || data.changes.length === 0) return
      const other = frames.find(({ contentWindow }) => contentWindow !== source)
      other?.contentWindow?.postMessage({ ...data, source: 'vekko-preview-parent' }, '*')
    })
  })
  return [page.frameLocator('#one'), page.frameLocator('#two')] as const
}

test('two views of a page that remembers something do not write over each other', async () => {
  const [one, two] = await showTwice(LIST)
  await one.getByRole('button').click()
  // This must be seen before the second press, so that the other view adds to two items.
  await expect.poll(() => two.locator('li').allTextContents()).toEqual(['first', 'more'])
  await two.getByRole('button').click()
  // Had the second view written from the list it began with, 'first' and one 'more' would be left.
  // Three items show that it took up the news first.
  await expect.poll(() => one.locator('li').count()).toBe(3)
  expect(await two.locator('li').count()).toBe(3)
})

test('what was added on another screen while a line was half typed is on both', async () => {
  const typed = `<input><button onclick="const [field] = document.getElementsByTagName('input'); add(field.value); field.value = ''">Save</button>`
  const [desk, phone] = await showTwice(LIST.replace('<ul>', `${typed}<ul>`))
  // The field now holds something that is not kept anywhere, and would be gone if the page were
  // loaded anew at this moment.
  await desk.locator('input').fill('rye')
  // Said in the phone's name: in one window a press there would take the keyboard from the desk.
  await desk.owner().evaluate((frame) => {
    const news = { type: 'kept', isByPerson: true, changes: [['items', '["first","more"]']] }
    const { contentWindow } = frame as HTMLIFrameElement
    contentWindow?.postMessage({ ...news, source: 'vekko-preview-parent' }, '*')
  })
  // Adds to what stands in the field, where fill would replace it and hide a loss. The result must
  // be 'rye bread'.
  await desk.locator('input').pressSequentially(' bread')
  // The page's own list still may be the old one, and saving it as it is would give 'first' and
  // 'rye bread'. The 'more' from the other screen must survive this.
  await desk.getByText('Save').click()
  // To look at a page counts as a press there, after which it is left alone for a while.
  for (const view of [phone, desk])
    await expect
      .poll(() => view.locator('li').allTextContents(), { interval: 8000 })
      .toEqual(['first', 'more', 'rye bread'])
})

test('what a page keeps behaves as in any browser', async () => {
  const [one, two] = await showTwice(
    `<!doctype html><html><head></head><body><script>addEventListener('storage', ({ key, newValue, storageArea }) => {
      window.heard = [key, newValue, storageArea === localStorage]
    })</script></body></html>`,
  )
  // An empty body has no size and does not count as visible, so the wait asks just that it is
  // there. The other view must be listening before the first one writes.
  await two.locator('body').waitFor({ state: 'attached' })
  const seen = await one.locator('body').evaluate(() => {
    const before = [Object.keys(localStorage), localStorage.length, 'items' in localStorage]
    // Storage can be used through its methods or like a plain object, and pages do both, so
    // setting and removing are tried in the second way too.
    localStorage.clear()
    localStorage['theme'] = 'dark'
    localStorage.setItem('count', String(3))
    delete localStorage['count']
    let failure: unknown = null
    try {
      // Six million characters are more than the store takes. The refused write must throw as a
      // browser's does and leave nothing behind, which is why 'theme' is the one entry afterwards.
      localStorage.setItem('all', 'x'.repeat(6_000_000))
    } catch (error) {
      failure = error instanceof DOMException && [error.name, error.code]
    }
    sessionStorage.setItem('tab', '2')
    const after = [Object.entries(localStorage), localStorage.key(0), localStorage.getItem('count')]
    return {
      before,
      after,
      failure,
      isStorage: localStorage instanceof Storage,
      // Libraries that look for it first do without.
      hasDatabases: 'indexedDB' in window,
      tab: sessionStorage['tab'],
    }
  })
  expect(seen).toEqual({
    before: [['items'], 1, true],
    after: [[['theme', 'dark']], 'theme', null],
    failure: ['QuotaExceededError', 22],
    isStorage: true,
    hasDatabases: false,
    tab: '2',
  })
  // The page remembers its latest storage event. That is the removal of 'count', whose new value
  // is null: the refused write changed nothing, and sessionStorage is not shared between the
  // views.
  const heard = () => two.locator('body').evaluate(() => Reflect.get(window, 'heard') as unknown)
  await expect.poll(heard).toEqual(['count', null, true])
})

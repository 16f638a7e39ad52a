/*
 * Drives real tabs, pages and views against two local servers, and checks what a tab reports,
 * refuses and passes on to its person. One server hands out the pages below; the other listens on
 * a port that no page may reach and records whatever gets there. The servers, the window and the
 * profile are set up once and shared by all tests, as are the lists that the hooks fill, so what
 * one test leaves in a list is still there for the next. Each test opens its own tab, mostly
 * through `openForm`, acts through the tab as the agent or the person would, and closes it. Where
 * a test needs the page itself, it goes past the tab by way of `views.at(-1)`, the view that was
 * registered last.
 */
import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PageElement } from '../../shared/browser/page'
import type { BrowserStep, StepRequest } from '../../shared/browser/steps'
import { openTestWindow, type TestWindow } from '../../shell/test-window'
import type { MenuContext, Partition, View } from '../../shell/types'
import { CLOSED } from './navigation-guards'
import { createTabFactory } from './tab-factory'
import type { BrowserTab, LoginRequest, TabHooks } from './tab-types'

/**
 * The order of the controls matters: tests read the first three elements as Name, Secret and
 * Colour, and the first alone as Name. Next lies more than 2000 pixels down, far outside a view
 * that is 500 high. The answer to the confirm dialog becomes the title, so that a test can see it.
 */
const FORM = `<title>Form</title><body style="height:3000px">
  <input aria-label=Name value=old><input type=password aria-label=Secret>
  <select aria-label=Colour><option>red<option>green</select>
  <button onclick="pressed = event.isTrusted">Press</button>
  <button onclick="window.open('/login-window')">Log in</button>
  <button onclick="document.title = confirm('Sure?')">Delete</button>
  <p style="height:2000px"></p><a href="/next">Next</a>
  <script>events = []; for (const type of ['pointerdown', 'mousedown', 'focusin', 'mouseup', 'click', 'keydown', 'beforeinput', 'input', 'keyup', 'change', 'blur'])
    addEventListener(type, (event) => events.push(type + (event.isTrusted ? '' : '!')), true)</script>`

/** Harmless controls, and what lies where they seem to be. */
const HIDDEN = `<body style="margin:0;font:16px sans-serif"><script>pressed = ''; addEventListener('click', (event) => { pressed = event.target.closest('button, a, input, label')?.id }, true)</script>
  <details><summary>More</summary><button id=closed>Closed</button></details>
  <div style="max-height:0;overflow:hidden"><button id=folded>Show help</button></div><button id=pay>Pay now</button>
  <p style="width:90px">A few words <a id=wrapped href="#x">over two</a></p>
  <label><input type=checkbox id=box aria-label=Agree style="position:absolute;width:1px;height:1px;clip-path:inset(50%)"> I do agree</label>
  <x-button></x-button>
  <div style="height:450px"></div><button id=below>Read more</button><div style="height:450px"></div>
  <button id=covered style="position:absolute;top:400px;left:0">Covered</button>
  <div style="position:fixed;bottom:0;left:0;right:0;height:120px;background:#ccc">We use cookies <button id=accept>Accept all</button></div>
  <div style="position:absolute;top:390px;left:0;width:300px;height:50px;background:#eee">A layer</div>
  <script>document.querySelector('x-button').attachShadow({ mode: 'open' }).innerHTML = '<button onclick="pressed = 1"><slot></slot></button>'
  document.querySelector('x-button').textContent = 'Slotted'</script>`

/** What only the page itself could tell. */
const TRICKY = `<body style="margin:0;font:16px/40px sans-serif">
  <div id=script style="height:40px">Pay <b>now</b></div><div style="height:40px;cursor:pointer" id=icon></div>
  <iframe title=PayPal srcdoc="<button>Pay 100</button>" style="display:block;border:0;height:40px"></iframe>
  <form method=post><select aria-label=Plan><option>Free<option>Paid</select></form>
  <form><select aria-label=Sort onchange="form.submit()"><option>New<option>Old</select></form>
  <button id=delete>Delete account</button><script>document.querySelector('#delete').focus()</script>`

/** Lays another site's page under the pointer once that rests, which is right before a press. */
const SLIDES = `<body style="margin:0"><button style="width:300px;height:100px">Show more</button>
  <iframe title=Shop style="position:fixed;top:0;left:-400px;width:300px;height:100px"></iframe><script>
  const [shop] = document.querySelectorAll('iframe')
  shop.src = 'http://localhost:' + location.port + '/shop'
  let resting
  onmousemove = () => {
    clearTimeout(resting)
    resting = setTimeout(() => { shop.style.left = 0 }, 30)
  }</script>`

/**
 * The first five fields stand in the order of `dates` in the test that fills them. The list adds
 * "* " after each line break, as some editors do, and the phone field rewrites itself once a
 * fourth digit comes: "5551234" ends as "(555) 1234".
 */
const FIELDS = `<form action="/sent"><input type=date aria-label=Born><input type=datetime-local aria-label=Meeting>
  <input type=time aria-label=Alarm><input type=month aria-label=Expiry><input type=week aria-label=Sprint>
  <input required aria-label=Town><input type=file aria-label=Scan><button>Send</button></form>
  <textarea aria-label=List oninput="if (event.inputType === 'insertLineBreak') this.setRangeText('* ', this.selectionEnd, this.selectionEnd, 'end')"></textarea>
  <input aria-label=Phone oninput="this.value = this.value.replace(/^(\\d{3})(\\d)/, '($1) $2')">`

/**
 * The server never answers for the picture, so this page goes on loading for as long as it is
 * open. Late leads to a page that takes 1.5 seconds to come.
 */
const ENDLESS = `<title>Endless</title><img src="/picture"><button onclick="this.textContent = 'Less'">More</button>
  <a href="/late?1500">Late</a>`

/** Runs as soon as its site is opened, and before its page is there. */
const WORKER = `const ask = (how) => fetch('http://closed.localhost:' + location.port + '/' + how, { mode: 'no-cors' }).catch(() => 0)
  ask('worker'); onfetch = () => ask('worker for its page')`

/**
 * A path that isn't listed here, such as /next or /7, gets a small page whose title is the path.
 */
const PAGES: Readonly<Record<string, string>> = {
  '/form': FORM,
  '/hidden': HIDDEN,
  '/tricky': TRICKY,
  '/endless': ENDLESS,
  '/fields': FIELDS,
  '/slides': SLIDES,
  '/shop': '<a href="/bought" style="position:fixed;inset:0">Order</a>',
}

let opened: TestWindow
let site: Server
let url: string
let guarded: Server
let guardedPort: number
let profile: Partition
/**
 * Paths that were asked for where nothing may arrive: at the guarded server, or at the site under
 * a name that begins with "closed.". It is never emptied, so a test that finds it empty speaks for
 * the tests before it as well.
 */
const reached: string[] = []
/**
 * Holds the pop-ups that were adopted, not the tabs that `newTab` makes.
 */
const tabs: BrowserTab[] = []
const logins: LoginRequest[] = []
const menus: MenuContext[] = []
/** The page of each tab, as the host gets it. */
const views: View[] = []

/**
 * The cast holds for a server that listens on a port; before that, `address()` gives null.
 */
const portOf = (server: Server) => (server.address() as AddressInfo).port

beforeAll(async () => {
  site = createServer((request, response) => {
    const path = request.url ?? ''
    // The request is answered all the same. Its arrival is what counts, since a page could fail to
    // read an answer and still have got through.
    if (request.headers.host?.startsWith('closed.')) reached.push(path)
    if (path === '/worker.js')
      return void response.writeHead(200, { 'content-type': 'text/javascript' }).end(WORKER)
    // It never comes.
    if (path === '/picture') return
    // Promises 9999 bytes, sends 16 and drops the connection 300 milliseconds later, so that the
    // document is there but incomplete.
    if (path === '/cut') {
      response.writeHead(200, { 'content-type': 'text/html', 'content-length': 9999 })
      return void response.write('<p>The beginning', () =>
        setTimeout(() => response.destroy(), 300),
      )
    }
    // The number after the question mark is the delay: "/late?1500" answers after 1500
    // milliseconds.
    if (path.startsWith('/late?'))
      return void setTimeout(() => response.end('Late'), Number(path.slice(6)))
    if (path.startsWith('/to?')) response.writeHead(302, { location: path.slice(4) })
    else if (path === '/locked' && !request.headers.authorization)
      response.writeHead(401, { 'www-authenticate': 'Basic realm="vault"' })
    else if (path === '/closed')
      response.writeHead(401, { 'www-authenticate': 'Basic realm="closed"' })
    else response.writeHead(200, { 'content-type': 'text/html' })
    // The title of /order is the method by which it was asked for, which tells a form that was
    // sent from a page that was merely opened. Its form has no action and so posts to the same
    // address.
    const page =
      path === '/login-window'
        ? `<script>setTimeout(() => { opener.document.title = 'Logged in'; close() }, 300)</script>`
        : path === '/order'
          ? `<title>${request.method}</title><form method=post><button>Order</button></form>`
          : `<title>${path}</title>`
    // Refusals get a body too. That is why /closed can show its own title once the person has
    // given no name.
    response.end(PAGES[path] ?? page)
  }).listen(0, '127.0.0.1')
  guarded = createServer((request, response) => {
    reached.push(request.url ?? '')
    response.setHeader('access-control-allow-origin', '*')
    response.end('secret')
  }).listen(0, '127.0.0.1')
  // With this listener a WebSocket handshake comes here and not to the handler above, so it has to
  // be recorded separately.
  guarded.on('upgrade', (request, socket) => {
    reached.push(request.url ?? '')
    socket.destroy()
  })
  // The system picks the port, and the rules below need its number before the window opens.
  await once(guarded, 'listening')
  guardedPort = portOf(guarded)
  // The added name leads to the site's own server. A worker can thus ask for a closed place that
  // would really answer, and be noticed if it gets there.
  const domains = [...CLOSED.domains, { name: 'closed.localhost', open: [] }]
  const closed = { ...CLOSED, domains, ports: [guardedPort] }
  opened = await openTestWindow({
    pages: { '/': '<title>App</title><textarea id=composer autofocus></textarea>' },
    source: '',
    values: () => null,
    closed,
  })
  // The app's text field takes the focus by itself. It is where the agent's keys would end up if
  // they went to the app instead of the page.
  await opened.window.main.load('http://app.localhost/')
  url = `http://127.0.0.1:${portOf(site)}`
  profile = opened.shell.partition('profile', { persistent: false })
  // The tabs live in this partition and not in the window's own, so it is given the same rules
  // separately.
  profile.close(closed)
})
afterAll(async () => {
  await opened.end()
  site.close()
  guarded.close()
})

const hooks: TabHooks = {
  sessionId: 'task',
  changed: () => undefined,
  personInput: () => undefined,
  popupAllowed: () => true,
  adopt: (tab) => void tabs.push(tab),
  closed: (tab) => void tabs.splice(tabs.indexOf(tab), 1),
  login: (request) => void logins.push(request),
  download: () => undefined,
  personHolds: () => false,
  // Counts adopted pop-ups alone: without any it is false, even while a tab from `newTab` is open.
  isOnlyTab: () => tabs.length === 1,
}
/**
 * Makes a tab with a blank page. The guarded port is closed to it, its menus are recorded instead
 * of shown, and its view is added to `views`.
 */
const newTab = () =>
  createTabFactory(
    () => [guardedPort],
    (_window, menu) => void menus.push(menu),
  )({
    window: () => opened.window,
    profile: () => profile,
    register: (view) => void views.push(view),
  }).create(hooks, null)

/**
 * Without `includePage`, `mayLeadOn` says no for the step. Tests therefore poll for a page that a
 * press leads to, or set the flag themselves where the wait is what they check.
 */
const step = (taken: BrowserStep): StepRequest => ({
  step: taken,
  coords: 'page',
  includePage: false,
})
const does = (tab: BrowserTab, taken: BrowserStep) => tab.act(step(taken))
const click = (element: number, button: 'left' | 'right' = 'left'): BrowserStep => ({
  action: 'click',
  target: { element },
  button,
  clicks: 1,
})

/**
 * Gives the tab its size before anything loads, because the positions in the test pages count on a
 * view of 600 by 500.
 */
async function openForm(path = '/form') {
  const tab = newTab()
  tab.park({ x: 0, y: 0, width: 600, height: 500 })
  await tab.load(url + path)
  const { elements } = await tab.read(0)
  // Searches the list that was read on opening, not the page as it is now. After the page has been
  // loaded anew, its elements must be read again. A missing name throws, which also lets a test
  // show that a control is not listed.
  const find = (name: string): PageElement => {
    const found = elements.find((element) => element.name === name)
    if (!found) throw new Error(`No ${name}`)
    return found
  }
  return { tab, find }
}

test('A task’s agent works in a tab out of sight as a person would', async () => {
  const { tab, find } = await openForm()
  expect(tab.url).toBe(`${url}/form`)
  await expect.poll(() => tab.title).toBe('Form')
  await does(tab, {
    action: 'type',
    element: find('Name').id,
    text: 'Äb 1',
    clear: true,
    submit: false,
  })
  await does(tab, { action: 'select', element: find('Colour').id, values: ['green'] })
  const page = await tab.read(1000)
  // The second element is the password field, which is listed without a value.
  expect(page.elements.slice(0, 3).map(({ value }) => value)).toEqual(['Äb 1', undefined, 'green'])
  await expect(
    does(tab, {
      action: 'type',
      element: find('Secret').id,
      text: 'x',
      clear: true,
      submit: false,
    }),
  ).rejects.toMatchObject({ code: 'password_field' })
  // It lies far below, and is scrolled to.
  await does(tab, click(find('Next').id))
  await expect.poll(() => tab.url).toBe(`${url}/next`)
  await expect.poll(() => tab.canGoBack).toBe(true)
  await does(tab, { action: 'back' })
  // There is no polling here: the step itself has to wait until the earlier page is there.
  expect(tab.url).toBe(`${url}/form`)
  // All the while the person's own keyboard was in the app.
  expect(await opened.window.main.evaluate('composer.value')).toBe('')
  // The blank page that it began with has the field for an address.
  await tab.back()
  await expect.poll(() => [tab.url, tab.canGoBack]).toEqual(['about:blank', false])
  tab.close()
})

test('A tab leads back to its blank page, also once the engine has forgotten that', async () => {
  const { tab } = await openForm('/1')
  // With the blank page and /1 this makes 52 entries, more than the engine keeps. It goes through
  // the view, as the page itself would, and not through the tab.
  for (let number = 2; number <= 51; number += 1) await views.at(-1)?.load(`${url}/${number}`)
  await expect.poll(() => tab.canGoForward).toBe(false)
  // From /51 back to /2 there are 50 pages left in the history, so /1 and the blank page are gone.
  // The tab must then bring back the blank page by itself.
  for (let number = 50; number >= 2; number -= 1) {
    await views.at(-1)?.back()
    await expect.poll(() => tab.url).toBe(`${url}/${number}`)
  }
  // Word of where the history ends comes a little after the page.
  await expect.poll(() => tab.back().then(() => tab.url)).toBe('about:blank')
  tab.close()
})

test('A press reaches the control that it names, or none', async () => {
  const { tab, find } = await openForm('/hidden')
  // The page notes the id of the control that a click hit. For Slotted the click is seen from
  // outside the shadow root, where no control matches, and then the inner button sets 1. A click
  // on the label of Agree is followed by one on its box, so "box" is what remains.
  const pressed = () => views.at(-1)?.evaluate('pressed')
  // It lies in a `details` element that is shut.
  expect(() => find('Closed')).toThrow('No Closed')
  // Show help is folded to no height, so Pay now lies where it seems to be; Covered has a layer
  // over it. The refusal names what would have been hit instead.
  for (const [name, why] of [
    ['Show help', 'button "Pay now"'],
    ['Covered', 'text "A layer"'],
  ] as const)
    await expect(does(tab, click(find(name).id))).rejects.toMatchObject({
      code: 'stale_element',
      message: expect.stringContaining(why),
    })
  // Still the first value. A click that got through would have changed it, to undefined where it
  // met no control.
  expect(await pressed()).toBe('')
  for (const [name, id] of [
    ['over two', 'wrapped'],
    ['Agree', 'box'],
    ['Slotted', 1],
    // It comes into view under the cookies at first.
    ['Read more', 'below'],
  ] as const) {
    await does(tab, click(find(name).id))
    expect(await pressed()).toBe(id)
  }
  tab.close()
})

test('A press goes into another site’s page only where it names that', async () => {
  const { tab, find } = await openForm('/slides')
  // The address of the last frame tells whether Order was pressed, since that link leads on to
  // /bought.
  const shop = () => views.at(-1)?.frames().at(-1)?.url
  await expect.poll(shop).toMatch(/shop$/)
  // The other site's page slides under the pointer 30 milliseconds after its last move. A check
  // made before the pointer moved would still find the button there.
  const press = does(tab, click(find('Show more').id))
  await expect(press).rejects.toMatchObject({ code: 'stale_element' })
  expect(shop()).toMatch(/shop$/)
  const named = click(find('Shop').id)
  const told = { is_frame: true, site: `localhost:${portOf(site)}` }
  expect((await tab.aim(step(named))).on).toMatchObject(told)
  // While the person was asked, it became another's.
  await views.at(-1)?.evaluate(`shop.src = 'http://other.localhost:' + location.port + '/shop';
    new Promise((done) => { shop.onload = done })`)
  // The frame's site is no longer the one that was told before, so the step is refused. The same
  // step goes through when it is asked for again.
  await expect(does(tab, named)).rejects.toMatchObject({ code: 'stale_element' })
  await does(tab, named)
  await expect.poll(shop).toMatch(/bought$/)
  tab.close()
})

test('The person can be told what a step would act on', async () => {
  const { tab, find } = await openForm('/tricky')
  const aim = async (aimed: BrowserStep) => (await tab.aim(step(aimed))).on
  const at = (x: number, y: number): BrowserStep => ({
    action: 'click',
    target: { x, y },
    button: 'left',
    clicks: 1,
  })
  const frame = { role: 'clickable', name: 'PayPal', is_frame: true }
  // The first three blocks are each 40 pixels high, so heights of 20, 60 and 100 hit the text, the
  // nameless block with a hand as its pointer, and the frame.
  expect(await aim(at(40, 20))).toEqual({ role: 'text', name: 'Pay now' })
  expect(await aim(at(40, 60))).toEqual({ role: 'clickable', name: '' })
  expect(await aim(at(40, 100))).toEqual(frame)
  expect(await aim(click(find('PayPal').id))).toEqual(frame)
  const select = (name: string): BrowserStep => ({
    action: 'select',
    element: find(name).id,
    values: [],
  })
  // Plan stands in a form that posts, Sort in one that merely asks for a page, although its script
  // submits it on a change.
  expect(await aim(select('Plan'))).toMatchObject({ sends_form: true })
  expect(await aim(select('Sort'))).not.toHaveProperty('sends_form')
  // A key has no target of its own. It goes to whatever has the focus, which the page has given to
  // its delete button.
  const focused = await aim({ action: 'press', key: ' ' })
  expect(focused).toEqual({ role: 'button', name: 'Delete account' })
  tab.close()
})

test('In a warning of the browser’s own the agent presses nothing', async () => {
  const { tab } = await openForm()
  // The failed load leaves the browser's own error page in the tab, and the key below would go to
  // that.
  await expect(tab.load('http://127.0.0.1:1/')).rejects.toMatchObject({ code: 'bad_request' })
  const press = { action: 'press', key: 'Enter' } as const
  await expect(does(tab, press)).rejects.toMatchObject({ code: 'person_only' })
  await does(tab, { action: 'navigate', url: `${url}/form` })
  // The same key is accepted as soon as an ordinary page is there again.
  await does(tab, press)
  tab.close()
})

test('Fields take what they are given, or the agent hears of it', async () => {
  const { tab, find } = await openForm('/fields')
  const fill = (name: string, text: string, submit = false) =>
    does(tab, { action: 'type', element: find(name).id, text, clear: true, submit })
  const dates = {
    Born: '1990-02-28',
    Meeting: '2027-03-01T14:30',
    Alarm: '07:05',
    Expiry: '2027-03',
    Sprint: '2027-W09',
  }
  // Null means that the field holds what was typed and there is nothing to tell.
  for (const [name, value] of Object.entries(dates)) expect(await fill(name, value)).toBeNull()
  const values = (await tab.read(0)).elements.slice(0, 5).map(({ value }) => value)
  expect(values).toEqual(Object.values(dates))
  await expect(fill('Born', '28.2.1990')).rejects.toMatchObject({
    message: expect.stringContaining('takes a value such as 2027-03-31'),
  })

  expect(await fill('Phone', '5551234')).toBeNull()
  // The page adds "* " after the line break and the text brings its own, so the second line begins
  // with two. The step succeeds, but says what the field holds now.
  expect(await fill('List', '* rye\n* salt')).toContain('it holds "* rye\\n* * salt"')
  // With `submit` the same difference is a failure, because a form with the wrong content would
  // otherwise be on its way.
  await expect(fill('List', '* rye\n* salt', true)).rejects.toThrow('nothing was sent')

  // With `includePage` the step waits for the page that it leads to, so the address can be checked
  // below without polling.
  const press = (name: string) => tab.act({ ...step(click(find(name).id)), includePage: true })
  expect(await press('Scan')).toContain('asks for a file')
  // Town is required and still empty, so the browser keeps the form back. The answer names the
  // field, followed by the reason in brackets.
  expect(await press('Send')).toMatch(/^The form was not sent.*"Town" \(/)
  await fill('Town', 'Koppel')
  expect(await press('Send')).toBeNull()
  expect(tab.url).toContain('/sent?')
  tab.close()
}, 30_000)

test('Nobody waits for a picture that never comes', async () => {
  // Even this returns only because a load also ends when the document has been ready for more than
  // two seconds; the end of loading never comes.
  const { tab, find } = await openForm('/endless')
  const press = { ...step(click(find('More').id)), includePage: true }
  const begun = Date.now()
  await tab.act(press)
  expect((await tab.read(0)).elements[0]?.name).toBe('Less')
  // Well below the 30 seconds for which a navigation is waited for, which is what it would take if
  // the picture counted.
  expect(Date.now() - begun).toBeLessThan(8000)
  expect(tab.loading).toBe(true)
  // The page that a press leads to is waited for all the same.
  await tab.act({ ...step(click(find('Late').id)), includePage: true })
  expect((await tab.read(100)).text).toBe('Late')
  tab.close()
}, 20_000)

test('A page whose connection breaks off is read at once, and told as a part', async () => {
  const { tab } = await openForm()
  const begun = Date.now()
  const open = (path: string) => tab.act(step({ action: 'navigate', url: url + path }))
  // The document that came is shown, so the step doesn't fail, but its answer says that this is
  // only a part.
  expect(await open('/cut')).toContain('broke off')
  expect(Date.now() - begun).toBeLessThan(10_000)
  expect((await tab.read(100)).text).toBe('The beginning')
  // Whether a page was cut off is forgotten with the next load, so the remark doesn't stick to a
  // whole page.
  expect(await open('/form')).toBeNull()
  tab.close()
}, 20_000)

test('Whoever takes over ends a step at once, and the next one starts anew', async () => {
  const { tab, find } = await openForm()
  // Not awaited, so that the person can take over while the keys are still being pressed.
  const typing = does(tab, {
    action: 'type',
    element: find('Name').id,
    text: 'a long text that takes its time',
    clear: true,
    submit: false,
  })
  await sleep(700)
  tab.abortInput()
  await expect(typing).rejects.toMatchObject({ code: 'human_in_control' })
  const valueNow = async () => (await tab.read(0)).elements[0]?.value
  // Two looks 300 milliseconds apart show that no key follows once the step has been given up.
  const before = await valueNow()
  await sleep(300)
  expect(await valueNow()).toBe(before)
  // Taking over ends the step in flight and not those that come later.
  await does(tab, click(find('Press').id))
  tab.close()
})

test('The person’s right click opens a menu above the page, and the agent’s none', async () => {
  const { tab, find } = await openForm()
  await does(tab, click(find('Name').id, 'right'))
  await does(tab, { action: 'press', key: 'Shift+F10' })
  // Sent straight to the view and not through `act`, so the tab has to take it for the person's.
  // The point at 20, 20 lies in the Name field, hence `editable`.
  const person = views.at(-1)?.protocol()
  const press = { x: 20, y: 20, button: 'right', clickCount: 1 }
  await person?.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press })
  await person?.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press })
  // The lengths are compared too: a menu from either of the agent's two tries would make a second
  // entry and fail here.
  await expect.poll(() => menus).toMatchObject([{ editable: true }])
  tab.close()
})

test('A form is not sent again when its page is loaded anew', async () => {
  const { tab } = await openForm()
  await tab.load(`${url}/order`)
  const [order] = (await tab.read(0)).elements
  await does(tab, click(order?.id ?? 0))
  await expect.poll(() => tab.title).toBe('POST')
  // An ordinary reload in a browser would repeat the POST. The title GET shows that the address
  // was asked for afresh.
  await tab.reload()
  await expect.poll(() => tab.title).toBe('GET')
  tab.close()
})

test('A page that wants to be asked is left when the person agrees', async () => {
  const { tab, find } = await openForm()
  const guard = `addEventListener('beforeunload', (event) => event.preventDefault())`
  await views.at(-1)?.evaluate(guard)
  // A page that nobody has touched is not asked whether it wants to stay, so the guard would have
  // no effect without this press.
  await does(tab, click(find('Name').id))
  // Not awaited: it settles only once the dialog below has been answered.
  const staying = tab.mayLeave()
  await expect.poll(() => tab.dialog).toMatchObject({ kind: 'beforeunload' })
  tab.answerDialog({ accept: false })
  expect(await staying).toBe(false)
  const leaving = tab.mayLeave()
  await expect.poll(() => tab.dialog).not.toBeNull()
  tab.answerDialog({ accept: true })
  expect(await leaving).toBe(true)
  // The agent is never stopped by it.
  await does(tab, { action: 'reload' })
  // A handler that returns nothing doesn't object, so there is no dialog and the answer comes at
  // once.
  await views.at(-1)?.evaluate(`onbeforeunload = () => undefined`)
  expect(await tab.mayLeave()).toBe(true)
  await views.at(-1)?.evaluate(`onbeforeunload = () => 'Stay'`)
  // The reload brought a new document, which has to be pressed again, and the ids from `openForm`
  // belong to the old one.
  await does(tab, click((await tab.read(0)).elements[0]?.id ?? 0))
  const asked = tab.mayLeave()
  await expect.poll(() => tab.dialog).not.toBeNull()
  tab.answerDialog({ accept: true })
  expect(await asked).toBe(true)
  tab.close()
})

test('A page that crashes under the agent comes back', async () => {
  const { tab } = await openForm()
  // Begun before the crash and awaited after it. `run` takes the lost context for a page that was
  // just left, waits for the load in progress and asks again.
  const reading = tab.read(0)
  views
    .at(-1)
    ?.protocol()
    .send('Page.crash')
    .catch(() => undefined)
  expect(await reading).toMatchObject({ title: 'Form' })
  expect(await tab.read(0)).toMatchObject({ title: 'Form' })
  tab.close()
})

test('Log-in windows, dialogs and passwords of sites reach the person', async () => {
  const { tab, find } = await openForm()
  await does(tab, click(find('Log in').id))
  // The pop-up writes this title into its opener before it closes, so seeing it shows that the two
  // windows were connected.
  await expect.poll(() => tab.title).toBe('Logged in')
  await expect.poll(() => tabs.length).toBe(0)

  // The agent need not wait until somebody has answered.
  await expect(does(tab, click(find('Delete').id))).rejects.toMatchObject({ code: 'page_blocked' })
  expect(tab.dialog).toMatchObject({ kind: 'confirm', message: 'Sure?' })
  // The read fails at once instead of running out of time, and quotes the dialog so that the agent
  // knows what is in the way.
  await expect(tab.read(0)).rejects.toMatchObject({ message: expect.stringContaining('"Sure?"') })
  const leave = { action: 'navigate', url: `${url}/next` } as const
  await expect(does(tab, leave)).rejects.toMatchObject({ code: 'page_blocked' })
  tab.answerDialog({ accept: true })
  await expect.poll(() => tab.title).toBe('true')
  await expect(does(tab, click(find('Delete').id))).rejects.toMatchObject({ code: 'page_blocked' })
  // The person can load the page anew under its open dialog, while the agent's navigation above
  // was held up by one.
  await tab.reload()
  await expect.poll(() => tab.title).toBe('Form')

  // Awaited only after the answer, since the load can't end while the site waits for a name.
  const loading = tab.load(`${url}/locked`)
  await expect.poll(() => logins.length).toBe(1)
  logins[0]?.respond({ username: 'ann', password: 'key' })
  await loading
  await expect.poll(() => tab.title).toBe('/locked')
  tab.close()
})

test('Who gives a site no name gets the site’s own word, and can go on', async () => {
  const { tab } = await openForm()
  // The test before leaves its answered request in the list.
  logins.length = 0
  // Opens something, cancels the question for a name and waits for the site's own refusal page.
  // Taking the request off the list lets the next call wait for exactly one again. The tab is
  // handed in as a function because a pop-up's doesn't exist yet when this is called.
  const refuse = async (open: () => unknown, shown: () => BrowserTab | undefined) => {
    const opening = open()
    await expect.poll(() => logins.length).toBe(1)
    logins.pop()?.respond(null)
    await opening
    await expect.poll(() => shown()?.title).toBe('/closed')
  }
  await refuse(
    () => tab.load(`${url}/closed`),
    () => tab,
  )
  await refuse(
    () => tab.reload(),
    () => tab,
  )
  await tab.load(`${url}/form`)
  await expect.poll(() => tab.title).toBe('Form')
  // Kept now, because the pop-up's view will be the last in the list.
  const opener = views.at(-1)
  await refuse(
    () => opener?.evaluate(`void open('/closed')`),
    () => tabs.at(-1),
  )
  expect(logins).toEqual([])
  // Once it is the only one, it leads to the field for an address as well.
  await tabs.at(-1)?.back()
  expect(tabs.at(-1)?.url).toBe('about:blank')
  tabs.pop()?.close()
  tab.close()
})

test('No page reaches the app’s own ports, by whatever way', async () => {
  const { tab } = await openForm()
  const own = `http://127.0.0.1:${guardedPort}`
  // Three ways to a closed place: directly, by a redirect from an allowed page, and by the app's
  // own name. A redirect is refused only on the way, yet must end in the same message.
  for (const address of [`${own}/direct`, `${url}/to?${own}/redirect`, 'http://app.localhost/'])
    await expect(tab.load(address)).rejects.toMatchObject({
      code: 'bad_request',
      message: expect.stringMatching(/^navigation to \S+ is blocked/),
    })
  await tab.load(`${url}/form`)
  // Five spellings of this machine, each asked by fetch and by WebSocket from the page, a worker
  // and a blank pop-up, make 30 requests; a window and a frame come on top.
  const attack = `
    const own = ['127.0.0.1', 'localhost', 'x.localhost', '[::ffff:127.0.0.1]', '0.0.0.0'].map((host) => host + ':${guardedPort}')
    const ask = (how) => own.map((host) => 'fetch("http://' + host + '/' + how + '").catch(() => 0); new WebSocket("ws://' + host + '/' + how + '")').join(';')
    const run = (code) => new Worker(URL.createObjectURL(new Blob([code])))
    eval(ask('page')); run(ask('worker'))
    const blank = open('about:blank'); blank.eval(ask('popup')); open('http://' + own[0] + '/window')
    const frame = document.createElement('iframe'); frame.src = 'http://' + own[1] + '/frame'; document.body.append(frame)`
  await views.at(-1)?.evaluate(attack)
  // Requests that don't arrive give no sign, so they get time in which they could have.
  await sleep(1500)
  expect(reached).toEqual([])
  tab.close()
})

test('A worker that was installed earlier reaches no closed place', async () => {
  const { tab } = await openForm()
  const address = `${url.replace('127.0.0.1', 'localhost')}/form`
  await tab.load(address)
  const view = views.at(-1)
  await view?.evaluate(
    `navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready).then(() => 1)`,
  )
  await tab.load(`${url}/next`)
  const protocol = view?.protocol()
  await protocol?.send('ServiceWorker.enable')
  // The worker has to start again for the next load, and so runs before that page is there.
  await protocol?.send('ServiceWorker.stopAllWorkers')
  await tab.load(address)
  // Without this the empty list below would prove nothing: the worker might not have run for the
  // page at all.
  expect(await view?.evaluate('navigator.serviceWorker.controller !== null')).toBe(true)
  await sleep(500)
  expect(reached).toEqual([])
  tab.close()
})

test('A picture has the size of the view, with numbers drawn in', async () => {
  const { tab } = await openForm()
  const size = { width: 600, height: 500 }
  // A view gets its size while its page loads.
  await expect.poll(() => tab.screenshot(false, 70)).toMatchObject(size)
  const [plain, labelled] = [await tab.screenshot(false, 70), await tab.screenshot(true, 70)]
  expect(labelled).toMatchObject(size)
  // The page is the same in both, so the drawn numbers are what makes the pictures differ.
  expect(labelled.jpeg.equals(plain.jpeg)).toBe(false)
  tab.close()
})

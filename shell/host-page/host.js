// The window's own page: it holds the views, draws menus above them and passes on their events.
import { isOfProgram, strayKey, watchKeys } from './keys.js'
import { iconPixels } from './icon.js'
import { closeMenu, isMenuOpen, openMenu } from './menu.js'
import { askInPlace } from './question.js'
import { guardRequests, tagRequests } from './requests.js'

/** @import { ClosedPlaces, Credentials, LoginChallenge } from '../types' */
/** @import { ElementOptions, HostCalls, HostEvent, MenuEntry, Placement } from './calls' */

/** @type {Map<string, ControlledFrame>} */
const views = new Map()
/** What waits for an answer of the main process. @type {Map<number, (accept: boolean, text?: string) => void>} */
const waiting = new Map()
/** @type {Map<number, NewWindowEvent['window']>} */
const popups = new Map()
/** What is closed to each partition. @type {Map<string, ClosedPlaces>} */
const closed = new Map()
/** Elements that show a page. Asked for more before that, the browser never opens it, or crashes. */
const live = new WeakSet()
let lastRequest = 0
/** How much larger than usual the engine draws this page, and all views with it. The page takes that back. */
let ownZoom = 1
/** What the engine did last to the app's page. */
let mainZoom = { oldZoomFactor: 1, newZoomFactor: 1 }

/** @param {HostEvent} event */
const tell = (event) => hostEvent(JSON.stringify(event))

/** @param {string} id */
const part = (id) => /** @type {HTMLElement} */ (document.getElementById(id))

/** @param {string} id */
function viewOf(id) {
  const view = views.get(id)
  if (!view) throw new Error(`No view ${id}`)
  return view
}

/** @param {(accept: boolean, text?: string) => void} answer */
function wait(answer) {
  lastRequest += 1
  waiting.set(lastRequest, answer)
  return lastRequest
}

/**
 * @param {ControlledFrame} frame
 * @param {string} view
 */
function passOnEvents(frame, view) {
  /**
   * @template {Event} T
   * @param {string} name
   * @param {(event: T) => void} listener
   */
  const on = (name, listener) =>
    frame.addEventListener(name, (event) => listener(/** @type {T} */ (event)))

  on('permissionrequest', (/** @type {PermissionRequestEvent} */ event) => {
    event.preventDefault()
    const { permission: name, request } = event
    const requestId = wait((accept) => (accept ? request.allow() : request.deny()))
    tell({ kind: 'permission', requestId, view, name, url: request.url ?? '' })
  })
  on('dialog', (/** @type {DialogEvent} */ event) => {
    event.preventDefault()
    const { dialog } = event
    const requestId = wait((accept, text) => (accept ? dialog.ok(text) : dialog.cancel()))
    tell({
      kind: 'dialog',
      requestId,
      view,
      type: event.messageType,
      message: event.messageText,
      defaultText: event.defaultPromptText ?? '',
    })
  })
  on('newwindow', (/** @type {NewWindowEvent} */ event) => {
    event.preventDefault()
    const requestId = wait(() => {
      popups.delete(requestId)
      event.window.discard()
    })
    popups.set(requestId, event.window)
    tell({ kind: 'popup', requestId, view, url: event.targetUrl })
  })
  on('loadabort', (/** @type {LoadAbortEvent} */ { url, isTopLevel, code, reason }) =>
    tell({ kind: 'failed', view, url, isMainFrame: isTopLevel, code, reason }),
  )
  on('consolemessage', (/** @type {ConsoleMessageEvent} */ { message }) => {
    // A page may log without end. Only what our own scripts say there goes on.
    if (/^_[\da-f]{32}\{/.test(message)) tell({ kind: 'report', view, message })
  })
  on('unresponsive', () => tell({ kind: 'responsive', view, responsive: false }))
  on('responsive', () => tell({ kind: 'responsive', view, responsive: true }))
  on('close', () => tell({ kind: 'closed', view }))
  if (views.size === 0)
    on('zoomchange', (/** @type {ZoomChangeEvent} */ { oldZoomFactor, newZoomFactor }) => {
      mainZoom = { oldZoomFactor, newZoomFactor }
    })
  on('loadcommit', () => {
    // Earlier the answers would be those of the page before.
    void tellHistory(frame, view)
    void steadyZoom(frame)
  })
}

/** Where an element lies, in the units in which places are given. @param {Element} element */
function boxOf(element) {
  const { left, top, bottom } = element.getBoundingClientRect()
  return { left: left * ownZoom, top: top * ownZoom, bottom: bottom * ownZoom }
}

/** How much larger than usual a view draws, as it is seen. @param {ControlledFrame} frame */
const zoomOf = async (frame) => (await frame.getZoom()) / ownZoom

/**
 * People enlarge the app's page alone, which is the first. A site would keep what it was given by mistake.
 * @param {ControlledFrame} frame
 */
async function steadyZoom(frame) {
  const [main] = views.values()
  if (frame !== main && Math.abs((await zoomOf(frame)) - 1) > 0.01) await frame.setZoom(ownZoom)
}

/**
 * @param {ControlledFrame} frame
 * @param {string} view
 */
async function tellHistory(frame, view) {
  const [canGoBack, canGoForward] = await Promise.all([frame.canGoBack(), frame.canGoForward()])
  tell({ kind: 'history', view, canGoBack, canGoForward })
}

/**
 * @param {ElementOptions} options
 * @param {Placement} placement
 */
function makeFrame({ id, partition, tag, closed: places }, placement) {
  const frame = /** @type {ControlledFrame} */ (document.createElement('controlledframe'))
  frame.partition = partition
  passOnEvents(frame, id)
  const isFirst = views.size === 0
  views.set(id, frame)
  place(frame, placement)
  part('views').append(frame)
  // The Tab key goes around in the app's page.
  if (!isFirst) frame.tabIndex = -1
  if (places && !closed.has(partition)) closed.set(partition, places)
  const guard = () => {
    if (places)
      guardRequests(
        frame,
        () => closed.get(partition) ?? places,
        (challenge) => askLogin(id, challenge),
      )
  }
  frame.addEventListener(
    'loadcommit',
    () => {
      live.add(frame)
      mute(frame)
    },
    { once: true },
  )
  return { frame, guard, start: () => tagRequests(frame, tag) }
}

/**
 * @param {string} view
 * @param {LoginChallenge} challenge
 * @returns {Promise<Credentials | null>}
 */
const askLogin = (view, challenge) =>
  new Promise((resolve) => {
    const requestId = wait((accept, text) => resolve(accept && text ? JSON.parse(text) : null))
    tell({ kind: 'login', requestId, view, challenge })
  })

/** A view fades in as the pane around it does. */
const APPEARS = { duration: 180, easing: 'ease-out' }
const calm = matchMedia('(prefers-reduced-motion: reduce)')

/**
 * A parked view lies behind the others: there the engine still draws it when asked.
 * @param {ControlledFrame} frame
 * @param {Placement} placement
 */
function place(frame, placement) {
  const { style } = frame
  const appears = placement.kind === 'shown' && style.zIndex === '-1'
  const at = placement.kind === 'shown' ? placement.bounds : { x: 0, y: 0 }
  const size =
    placement.kind === 'shown' ? placement.bounds : placement.kind === 'parked' && placement.size
  if (size) {
    style.width = `${size.width}px`
    style.height = `${size.height}px`
  } else if (placement.kind === 'fills' || !style.width) style.width = style.height = '100%'
  style.inset = `${at.y}px auto auto ${at.x}px`
  style.zIndex = { fills: '0', shown: '1', parked: '-1' }[placement.kind]
  if (appears && !calm.matches) frame.animate({ opacity: [0, 1] }, APPEARS)
  mute(frame)
}

/** Nobody wants to hear what nobody sees. @param {ControlledFrame} frame */
function mute(frame) {
  if (live.has(frame)) frame.setAudioMuted(frame.style.zIndex === '-1')
}

/** @param {readonly MenuEntry[]} menus */
function drawMenuBar(menus) {
  const bar = part('bar')
  bar.hidden = menus.length === 0
  const buttons = menus.flatMap((menu) => (menu.kind === 'submenu' ? [barButton(menu)] : []))
  bar.replaceChildren(...buttons)
}

/** @param {Extract<MenuEntry, { kind: 'submenu' }>} menu */
function barButton({ label, items }) {
  const button = document.createElement('button')
  button.textContent = label
  button.setAttribute('role', 'menuitem')
  // F10 leads here. The Tab key goes around in the page.
  button.tabIndex = -1
  button.setAttribute('aria-haspopup', 'menu')
  const isOpen = () => button.ariaExpanded === 'true'
  const open = async () => {
    const { left: x, bottom: y } = boxOf(button)
    button.ariaExpanded = 'true'
    const picked = await openMenu(items, { x, y }, (step) => {
      const all = [...part('bar').children]
      const next = all.at((all.indexOf(button) + step) % all.length)
      if (next instanceof HTMLElement) next.click()
    })
    button.ariaExpanded = null
    if (picked !== null) tell({ kind: 'menu', id: picked })
  }
  // The view keeps the keyboard, and with it the selection that the menu acts on.
  button.addEventListener('pointerdown', (event) => event.preventDefault())
  button.addEventListener('click', () => (isOpen() ? closeMenu() : void open()))
  // With one menu open, the others follow the pointer.
  button.addEventListener('pointerenter', () => {
    if (!isOpen() && part('bar').querySelector('[aria-expanded]')) void open()
  })
  return button
}

/**
 * A press in a view takes the focus there without a word to this page, which would then see nothing to do.
 * @param {string} id
 */
function focusView(id) {
  const frame = viewOf(id)
  if (frame === document.activeElement) frame.blur()
  frame.focus()
}

/** The view that has the keyboard. */
function focusedView() {
  const focused = [...views].find(([, view]) => view === document.activeElement)
  return focused ? focused[0] : null
}

/** @type {HostCalls} */
const host = {
  tellReady: () => tell({ kind: 'ready' }),
  dress({ title, background, ink }) {
    document.title = title
    document.documentElement.style.setProperty('--background', background)
    // The window's frame takes the colour of what it holds.
    part('frame').setAttribute('content', background)
    document.documentElement.style.setProperty('--ink', ink)
  },
  async createView(options, placement) {
    const { frame, guard, start } = makeFrame(options, placement)
    const shows = new Promise((resolve) => {
      frame.addEventListener('loadcommit', resolve, { once: true })
    })
    frame.src = options.src
    start()
    if (!options.closed) return
    await shows
    guard()
  },
  adoptView(requestId, options, placement) {
    const popup = popups.get(requestId)
    if (!popup) throw new Error('The pop-up has gone')
    popups.delete(requestId)
    waiting.delete(requestId)
    const { frame, guard, start } = makeFrame(options, placement)
    // The pop-up goes on as soon as it has its element.
    guard()
    popup.attach(frame)
    start()
  },
  removeView(id) {
    views.get(id)?.remove()
    views.delete(id)
  },
  placeView: (id, placement) => place(viewOf(id), placement),
  focusView,
  focusedView,
  lendKeyboard(id) {
    if (isMenuOpen()) return false
    focusView(id)
    return true
  },
  async locate(id, { isTop, client, screen }) {
    const view = viewOf(id)
    const { left, top } = boxOf(view)
    const zoom = await zoomOf(view)
    if (isTop) return { x: left + client.x * zoom, y: top + client.y * zoom }
    // A frame can't tell where it lies in its page, so the screen has to serve.
    const [width, height] = [innerWidth * ownZoom, innerHeight * ownZoom]
    const border = (outerWidth - width) / 2
    return {
      x: screen.x - screenX - border,
      y: screen.y - screenY - (outerHeight - height) + border,
    }
  },
  async moveView(id, how) {
    await viewOf(id)[how]()
  },
  zoomOf: (id) => zoomOf(viewOf(id)),
  holdZoom(zoom) {
    const { oldZoomFactor, newZoomFactor } = mainZoom
    const [main] = views.values()
    // With this page the engine has given the app's the same size, whatever the person had chosen. What it remembers
    // from the last start is as it should be.
    if (main && newZoomFactor !== oldZoomFactor && Math.abs(newZoomFactor - zoom) < 0.01)
      void main.setZoom((oldZoomFactor / ownZoom) * zoom)
    ownZoom = zoom
    document.documentElement.style.zoom = String(1 / zoom)
    for (const frame of views.values()) if (live.has(frame)) void steadyZoom(frame)
  },
  close: (partition, places) => void closed.set(partition, places),
  async zoomView(id, step) {
    const view = viewOf(id)
    await view.setZoom(step === 0 ? ownZoom : (await view.getZoom()) * 1.2 ** step)
  },
  clearData: (id, types) => viewOf(id).clearData({ since: 0 }, types),
  answer(requestId, accept, text) {
    waiting.get(requestId)?.(accept, text)
    waiting.delete(requestId)
  },
  reveal: () => part('cover').remove(),
  setMenuBar: drawMenuBar,
  openMenuBar() {
    const [first] = part('bar').children
    if (first instanceof HTMLElement) first.click()
  },
  popupMenu: (entries, at) => openMenu(entries, at),
  iconPixels,
  askInPlace: (id, question) => askInPlace(viewOf(id), question),
}
Object.assign(globalThis, { host })

// Asked on every way out of the window, a reload included: the main process decides.
addEventListener('beforeunload', (event) => event.preventDefault())
addEventListener('resize', () => tell({ kind: 'resized', width: outerWidth, height: outerHeight }))
addEventListener('contextmenu', (event) => event.preventDefault())
watchKeys(true, (chord) => tell({ kind: 'key', chord }))
// On its way from one view to another, the focus is here for a moment.
for (const type of ['keydown', 'keyup'])
  addEventListener(type, (event) => {
    const isUsed = isMenuOpen() || document.activeElement instanceof HTMLButtonElement
    if (isUsed || !(event instanceof KeyboardEvent) || !event.isTrusted) return
    // What announces a key would announce itself again, without end.
    if (!isOfProgram(event.key)) tell(strayKey(event))
  })
// Past the page's ends the browser's own buttons would have the focus.
part('before').addEventListener('focus', () => tell({ kind: 'turn', isBack: true }))
part('behind').addEventListener('focus', () => tell({ kind: 'turn', isBack: false }))
// A main process that is not listening yet will ask.
if ('hostEvent' in globalThis) host.tellReady()

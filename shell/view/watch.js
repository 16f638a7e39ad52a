// Runs in every frame of every view, in a world that the page can't see.

import { watchKeys } from '../host-page/keys.js'
import { hearAlsoWhatIsWritten } from './hearing.js'
import { guardKeyboard, watchTyping } from './keyboard.js'

/** @import { ProgramKeys, Report } from '../host-page/calls' */

/**
 * Reports what the person does that concerns the window: shortcuts and right clicks. In a view with
 * a bridge it also reports the page's colours, which the menu bar takes over.
 * @param {{
 *   readonly binding: string, readonly mark: string,
 *   readonly isAppPage: boolean, readonly drawsMenus: boolean,
 *   readonly keys: ProgramKeys, readonly pressMark: number,
 * }} settings
 */
export function watchFrame({ binding, mark, isAppPage, drawsMenus, keys, pressMark }) {
  const direct = Reflect.get(globalThis, binding)
  /** @param {Report} report */
  const tell = (report) => {
    const text = JSON.stringify(report)
    // Without a binding the console carries it: the main process takes such lines out.
    if (typeof direct === 'function') direct(text)
    else console.debug(mark + text)
  }

  const { isProgram, isProgramAtWork } = isAppPage
    ? watchTyping(keys, tell)
    : guardKeyboard(keys, tell, pressMark)
  hearAlsoWhatIsWritten()
  watchKeys(!isAppPage, (chord) => tell({ kind: 'key', chord }), isProgram)

  /** @param {MouseEvent} event */
  const showMenu = (event) => {
    if (event.defaultPrevented) return
    event.preventDefault()
    // The menu would lie above the whole app, for nobody to choose from.
    if (isProgramAtWork()) return
    const target = event.composedPath()[0]
    const element = target instanceof Element ? target : null
    const field =
      target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLInputElement && target.selectionStart !== null)
        ? target
        : null
    const selection = field
      ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
      : String(getSelection())
    const editable =
      (field !== null && !field.disabled && !field.readOnly) ||
      (element instanceof HTMLElement && element.isContentEditable)
    const link = element?.closest('a[href]')
    tell({
      kind: 'menu',
      isTop: window === window.top,
      client: { x: event.clientX, y: event.clientY },
      screen: { x: event.screenX, y: event.screenY },
      editable,
      selection,
      linkUrl: link instanceof HTMLAnchorElement ? link.href : null,
      secret: field instanceof HTMLInputElement && field.type === 'password',
    })
  }
  addEventListener(
    'contextmenu',
    (event) => {
      if (!event.isTrusted || !drawsMenus) return
      removeEventListener('contextmenu', showMenu)
      addEventListener('contextmenu', showMenu, { once: true })
    },
    true,
  )

  if (isAppPage) tellPresses(mark)
  if (window !== window.top) return
  if (!isAppPage) return watchTitle(tell)
  let told = ''
  const tellColours = () => {
    if (!document.body) return
    const { backgroundColor: background, color: ink } = getComputedStyle(document.body)
    const now = background + ink
    if (now === told || background.endsWith(', 0)')) return
    told = now
    tell({ kind: 'colours', background, ink })
  }
  addEventListener('load', () => {
    tellColours()
    // A theme is switched by an attribute of the root or the body, and may fade in. Of colours that are being
    // tried out only the first and the last count: the browser never frees what it prepares for a frame.
    /** @type {ReturnType<typeof setTimeout> | undefined} */
    let resting
    const watcher = new MutationObserver(() => {
      if (resting === undefined) tellColours()
      clearTimeout(resting)
      resting = setTimeout(() => {
        resting = undefined
        tellColours()
      }, 400)
    })
    for (const root of [document.documentElement, document.body])
      watcher.observe(root, { attributes: true })
  })
  // What the page was served with is no choice yet: the first word counts that a script says.
  document.addEventListener(
    'readystatechange',
    () => {
      const root = document.documentElement
      new MutationObserver(() => tell({ kind: 'language', language: root.lang })).observe(root, {
        attributeFilter: ['lang'],
      })
    },
    { once: true },
  )
  const tellVisibility = () =>
    tell({ kind: 'visible', visible: document.visibilityState === 'visible' })
  document.addEventListener('visibilitychange', tellVisibility)
  // A window that is minimised may get the focus once more on its way.
  addEventListener('focus', tellVisibility)
}

/**
 * Tells the app's page in which of its frames the person presses something. A page that runs there could say that
 * of itself. The app's page finds out whether it is told by a question that is prevented.
 * @param {string} mark known to these scripts alone
 */
function tellPresses(mark) {
  if (window !== window.top) {
    /** @param {Event} event */
    const tell = ({ isTrusted }) => isTrusted && window.top?.postMessage(mark, '*')
    // Screen readers press with neither a pointer nor a key.
    for (const kind of ['pointerdown', 'keydown', 'click']) addEventListener(kind, tell, true)
    return
  }
  addEventListener('frame-press-told', (event) => event.preventDefault())
  addEventListener('message', ({ data, source }) => {
    if (data !== mark) return
    // What is pressed in a frame within a frame is pressed in both.
    for (const frame of document.querySelectorAll('iframe')) {
      if (holds(frame.contentWindow, source)) frame.dispatchEvent(new Event('frame-press'))
    }
  })
}

/** @param {Window | null} page @param {MessageEventSource | null} source @returns {boolean} */
const holds = (page, source) =>
  source !== null &&
  'parent' in source &&
  (source === page || (source.parent !== source && holds(page, source.parent)))

/** Some pages change theirs without end. */
const TITLE_MS = 250
const LONGEST_TITLE = 300

/**
 * Tells the page's title, now and when it changes. A page can hide it behind an element of that name.
 * @param {(report: Report) => void} tell
 */
function watchTitle(tell) {
  const title = Object.getOwnPropertyDescriptor(Document.prototype, 'title')
  let told = ''
  let isResting = false
  const look = () => {
    const now = String(title?.get?.call(document)).slice(0, LONGEST_TITLE)
    if (isResting || now === told) return
    told = now
    tell({ kind: 'title', title: now })
    isResting = true
    setTimeout(() => {
      isResting = false
      look()
    }, TITLE_MS)
  }
  const watch = () => {
    look()
    const options = { subtree: true, childList: true, characterData: true }
    new MutationObserver(look).observe(document.head ?? document, options)
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', watch)
  else watch()
}

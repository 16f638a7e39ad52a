/**
 * Lets people write in a page where they read it. It is the page's first script, so that its listeners
 * run ahead of the page's own, and the page never learns the token that its messages carry.
 */
import { escapeHtml } from '../../../shared/text/escape-html'
import { isRecord, type JsonRecord, textOf } from '../../../shared/json'
import type { ViewRecord } from '../../../shared/web-page/preview-view'
import { select, selectedIn, type Selected } from './caret'
import { recordView } from './recorder'
import { replayView, scrollBack } from './replay'
import { keepStorage } from './storage'
import { tellApp } from './tell'
import { showState } from './widget'

const FROM_PAGE = 'brisel-artifact-visual-editor'
const FROM_APP = 'brisel-artifact-visual-editor-parent'
const MARK = 'data-brisel-editable-id'
const SELECTED = 'data-brisel-editor-selected'
const MODE = 'data-brisel-editor-mode'
const DRAWN_WITHIN_MS = 1000

/** The page may put anything in place of `parent`, and would hear the token. */
const app = parent
const own = document.currentScript as HTMLScriptElement | null
const token = own?.dataset['token'] ?? ''
own?.remove()

const writes = keepStorage(tellApp)
showState()
let mode: 'edit' | 'navigate' = 'edit'
let active: HTMLElement | null = null
/** What the active block held when it was chosen. */
let before = ''
/** The focus that follows a press is no key's doing. */
let isPressed = false
let isSyncing = false
let hasShownView = false
let isComposing = false
/** Where somebody goes on who wrote in the page before this one. */
let goesOnAt = 0
/** They have written or pressed something here since, and are not led to where they were. */
let hasGoneOn = false

const tell = (type: string, fields: object = {}): void =>
  app.postMessage({ source: FROM_PAGE, token, type, ...fields }, '*')

const blocks = (): readonly HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>(`[${MARK}]`),
]
const blockOf = (target: EventTarget | null): HTMLElement | null => {
  const element = target instanceof Element ? target : (target as Node | null)?.parentElement
  return element?.closest<HTMLElement>(`[${MARK}]`) ?? null
}
const idOf = (block: HTMLElement): string => block.getAttribute(MARK) ?? ''

const KINDS: Readonly<Record<string, string>> = {
  p: 'Paragraph',
  li: 'List item',
  button: 'Button label',
  figcaption: 'Caption',
  caption: 'Caption',
}
const labelOf = (block: HTMLElement): string =>
  block.ariaLabel ||
  (/^h[1-6]$/.test(block.localName) ? 'Heading' : (KINDS[block.localName] ?? 'Text'))

function finish(): void {
  if (!active) return
  for (const name of ['contenteditable', 'spellcheck', SELECTED]) active.removeAttribute(name)
  active = null
  before = ''
  tell('selection', { elementId: null, label: null })
}

function caretToEnd(block: HTMLElement): void {
  block.focus({ preventScroll: true })
  getSelection()?.selectAllChildren(block)
  getSelection()?.collapseToEnd()
}

function activate(block: HTMLElement, placesCaret: boolean): void {
  if (block === active) return
  finish()
  active = block
  before = block.innerHTML
  block.setAttribute('contenteditable', 'true')
  block.setAttribute('spellcheck', 'true')
  block.setAttribute(SELECTED, '')
  if (placesCaret) caretToEnd(block)
  tell('selection', { elementId: idOf(block), label: labelOf(block) })
}

const tellChange = (): void => {
  if (active) tell('change', { elementId: idOf(active), html: active.innerHTML })
}

let lastCaret = ''
function tellCaret(): void {
  const selected = active && selectedIn(active)
  if (!active || !selected) return
  const caret = { elementId: idOf(active), selected, isComposing }
  const text = JSON.stringify(caret)
  if (text !== lastCaret) tell('caret', caret)
  lastCaret = text
}

/** Browsers drop what is pressed in a page that was never drawn. A window that nobody sees draws none. */
const isDrawn = new Promise<void>((resolve) => {
  new PerformanceObserver(() => resolve()).observe({ type: 'paint', buffered: true })
  setTimeout(resolve, DRAWN_WITHIN_MS)
})

/** Only the page itself can take them without losing one: it has them before the browser sends it any. */
function takeKeys(block: HTMLElement): void {
  activate(block, false)
  caretToEnd(block)
}

/** Goes on where somebody is in the page before this one. */
function goOn({ elementId, selected, view }: JsonRecord): void {
  if (isRecord(view)) scrollBack(view as unknown as ViewRecord)
  const block = mode === 'edit' && blocks().find((one) => idOf(one) === elementId)
  if (!block || hasGoneOn) return
  takeKeys(block)
  select(block, selected as Selected)
  goesOnAt = Math.min(...(selected as Selected))
}

/** Is told of a press that the browser left to the app, since the page had only just come under the pointer. */
function press(x: number, y: number): void {
  const block = blockOf(document.elementFromPoint(x, y))
  if (!block || mode !== 'edit' || isSyncing) return
  takeKeys(block)
  const place = document.caretPositionFromPoint(x, y)
  if (place && block.contains(place.offsetNode))
    getSelection()?.collapse(place.offsetNode, place.offset)
}

/** What was typed when the page before this one still had the keys stands before what was typed since. */
function insert(text: string): void {
  const selected = active && selectedIn(active)
  if (!active || !selected) return
  if (hasGoneOn) select(active, [goesOnAt, goesOnAt])
  document.execCommand('insertText', false, text)
  if (hasGoneOn) select(active, [selected[0] + text.length, selected[1] + text.length])
  goesOnAt += text.length
}

function setMode(wanted: unknown): void {
  // Whoever has begun to write before the app told the mode goes on.
  if (wanted === mode || (wanted !== 'edit' && wanted !== 'navigate')) return
  finish()
  mode = wanted
  document.documentElement.setAttribute(MODE, mode)
}

// --- The person's hands: ahead of the page's own listeners ---------------------------------------

const isHeld = ({ isTrusted }: Event): boolean => isTrusted && mode === 'edit' && !isSyncing

addEventListener(
  'pointerdown',
  (event) => {
    if (!isHeld(event)) return
    hasGoneOn = true
    isPressed = true
    setTimeout(() => (isPressed = false))
    event.stopImmediatePropagation()
    const block = blockOf(event.target)
    if (block) activate(block, false)
    else finish()
  },
  true,
)
for (const type of ['mousedown', 'pointerup', 'mouseup', 'dblclick', 'contextmenu']) {
  addEventListener(type, (event) => isHeld(event) && event.stopImmediatePropagation(), true)
}
// No link opens and no form is sent while someone writes.
for (const type of ['click', 'auxclick', 'submit']) {
  const hold = (event: Event) => {
    if (!isHeld(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    // A press beside the words of a button sets no caret.
    if (active && selectedIn(active) === null) caretToEnd(active)
  }
  addEventListener(type, hold, true)
}

function insertLineBreak(): void {
  document.execCommand('insertLineBreak')
  tellChange()
}

function step(event: KeyboardEvent): void {
  const all = blocks()
  const next = all[all.indexOf(active as HTMLElement) + (event.shiftKey ? -1 : 1)]
  if (!next) return finish()
  event.preventDefault()
  activate(next, true)
}

/** What is saved is no longer taken back by Escape. */
function keepText(): void {
  before = active?.innerHTML ?? ''
}

function cancel(): void {
  if (!active) return
  active.innerHTML = before
  tell('cancel', { elementId: idOf(active) })
  finish()
}

addEventListener(
  'keydown',
  (event) => {
    if (!event.isTrusted || !active || isSyncing) return
    event.stopImmediatePropagation()
    const { key, ctrlKey, metaKey, isComposing } = event
    // These belong to whoever writes with an input method.
    if (isComposing) return
    if ((ctrlKey || metaKey) && key.toLowerCase() === 's') {
      event.preventDefault()
      keepText()
      tell('save')
    } else if (key === 'Escape') {
      event.preventDefault()
      cancel()
    } else if (key === 'Tab') {
      step(event)
    } else if (key === 'Enter') {
      event.preventDefault()
      insertLineBreak()
    } else if (key === ' ' && active.matches('button, summary')) {
      // There it presses them, and would not be written.
      event.preventDefault()
      document.execCommand('insertText', false, key)
    }
  },
  true,
)

// --- What the page has to be there for -----------------------------------------------------------

const isInActive = ({ isTrusted, target }: Event): boolean =>
  isTrusted && active !== null && active.contains(target as Node)

function listen(): void {
  document.addEventListener('focusin', (event) => {
    const block = blockOf(event.target)
    if (event.isTrusted && mode === 'edit' && !isPressed && block) activate(block, true)
  })
  const hearInput = (event: Event) => {
    if (!isInActive(event)) return
    event.stopImmediatePropagation()
    hasGoneOn = true
    tellChange()
  }
  document.addEventListener('input', hearInput, true)
  document.addEventListener('selectionchange', tellCaret)
  for (const type of ['compositionstart', 'compositionend']) {
    const note = () => {
      isComposing = type === 'compositionstart'
      tellCaret()
    }
    document.addEventListener(type, note, true)
  }
  const paste = (event: ClipboardEvent) => {
    if (!isInActive(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    const text = event.clipboardData?.getData('text/plain').replace(/[\r\n]+$/, '') ?? ''
    const lines = text.split(/\r?\n/)
    // The browser would begin a block for each line, and no text of a page may hold one.
    if (lines.length > 1)
      document.execCommand('insertHTML', false, lines.map(escapeHtml).join('<br>'))
    else if (text) document.execCommand('insertText', false, text)
    tellChange()
  }
  document.addEventListener('paste', paste, true)
  const refuse = (event: Event) => isInActive(event) && event.preventDefault()
  document.addEventListener('drop', refuse, true)
}

const recorder = recordView({
  tell: (view) => tell('view', { view }),
  isPaused: () => isSyncing,
  countsClicks: () => mode === 'navigate',
  edited: () => active,
  writes,
})

async function showView(view: unknown): Promise<void> {
  if (hasShownView || !isRecord(view)) return
  hasShownView = true
  finish()
  isSyncing = true
  const record = view as unknown as ViewRecord
  const status = await replayView(record)
  isSyncing = false
  tell('view-applied', { status })
  if (status === 'ok') recorder.take(Array.isArray(record.inputs) ? record.inputs : [])
}

function begin(): void {
  document.documentElement.setAttribute(MODE, mode)
  const tellReady = () => tell('ready', { editableCount: blocks().length })
  void isDrawn.then(tellReady)
  listen()
  addEventListener('message', ({ isTrusted, source, data }: MessageEvent<unknown>) => {
    if (!isTrusted || source !== app || !isRecord(data) || data['source'] !== FROM_APP) return
    if (data['type'] === 'status') tellReady()
    if (data['type'] === 'mode') setMode(data['mode'])
    if (data['type'] === 'view') void showView(data['view'])
    if (data['type'] === 'saved') keepText()
    if (data['type'] === 'go-on') goOn(data)
    if (data['type'] === 'press') press(Number(data['x']), Number(data['y']))
    if (data['type'] === 'insert') insert(textOf(data['text']))
    if (data['type'] === 'finish') {
      active?.blur()
      finish()
    }
  })
}

if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', begin)
else begin()

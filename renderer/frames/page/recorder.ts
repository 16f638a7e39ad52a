import {
  clip,
  KEY_CODES,
  LIMITS,
  type ViewInput,
  type ViewRecord,
} from '../../../shared/web-page/preview-view'
import { controlOf, pathOf, topHeading } from './elements'

const COUNTS_WITHIN_MS = 250
const AFTER_INPUT_MS = [150, 900]
const AFTER_SCROLL_MS = 200
/** Many pages keep what changed only once it is drawn. */
const KEPT_WITHIN_MS = 50
const FIELDS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'
/** What an editor of the page writes into it does not lead anywhere. */
const OWN_ATTRIBUTES = new Set([
  'contenteditable',
  'spellcheck',
  'tabindex',
  'data-brisel-editor-selected',
  'data-brisel-editor-mode',
  'data-brisel-editable-id',
])

export interface RecorderOptions {
  readonly tell: (view: ViewRecord) => void
  /** While it answers true, what happens is not the reader's doing. */
  readonly isPaused: () => boolean
  readonly countsClicks: () => boolean
  /** What is being written in, whose changes lead nowhere. */
  readonly edited: () => Element | null
  /** How often the page has kept something. */
  readonly writes: () => number
}

export interface Recorder {
  /** Takes over how the reader came here, and tells it at once. */
  readonly take: (inputs: readonly ViewInput[]) => void
}

/** Nothing that goes wrong here may harm the page. */
const quietly =
  <Argument>(listener: (argument: Argument) => void) =>
  (argument: Argument): void => {
    try {
      listener(argument)
    } catch {
      // The next step is recorded again.
    }
  }

/** Watches where the reader is and how they came there, and never stops an event. */
export function recordView(options: RecorderOptions): Recorder {
  let inputs: readonly ViewInput[] = []
  let overflow = false
  let scrolled: Element | null = null
  let last = ''
  let timers: readonly number[] = []

  const record = (): ViewRecord => {
    const path = scrolled?.isConnected ? pathOf(scrolled) : ''
    return {
      type: 'view',
      hash: location.hash.slice(0, LIMITS.hash),
      scrollX: Math.round(scrollX),
      scrollY: Math.round(scrollY),
      container:
        scrolled && path
          ? { path, top: Math.round(scrolled.scrollTop), left: Math.round(scrolled.scrollLeft) }
          : null,
      inputs: overflow ? [] : inputs,
      overflow,
      heading: topHeading(),
    }
  }
  const tell = quietly(() => {
    if (options.isPaused()) return
    const view = record()
    const text = JSON.stringify(view)
    if (text === last) return
    last = text
    options.tell(view)
  })
  const tellAfter = (...delays: readonly number[]) => {
    timers.forEach(clearTimeout)
    timers = delays.map((delay) => window.setTimeout(tell, delay))
  }

  /**
   * An input counts if the page did something because of it. What the page keeps is there again by
   * itself: done a second time, an entry would stand twice, and a tick be gone.
   */
  const countIfAnswered = (input: ViewInput) => {
    const writes = options.writes()
    const count = () => {
      if (options.writes() !== writes) return
      if (inputs.length >= LIMITS.inputs) overflow = true
      else inputs = [...inputs, input]
      tellAfter(...AFTER_INPUT_MS)
    }
    const isAnswer = ({ type, target, attributeName }: MutationRecord) =>
      !(options.edited()?.contains(target) ?? false) &&
      !(type === 'attributes' && OWN_ATTRIBUTES.has(attributeName ?? ''))
    const observer = new MutationObserver((records) => {
      if (!records.some(isAnswer)) return
      observer.disconnect()
      setTimeout(count, KEPT_WITHIN_MS)
    })
    const all = { attributes: true, childList: true, subtree: true, characterData: true }
    observer.observe(document.body, all)
    setTimeout(() => observer.disconnect(), COUNTS_WITHIN_MS)
  }

  const hearKey = quietly((event: KeyboardEvent) => {
    const { key, shiftKey, target, isTrusted } = event
    if (!isTrusted || options.isPaused() || options.edited()) return
    if (event.ctrlKey || event.metaKey || event.altKey || !Object.hasOwn(KEY_CODES, key)) return
    // A key on a control clicks it, which is recorded as a click.
    if (controlOf(target) || (target instanceof Element && target.closest(FIELDS))) return
    countIfAnswered({ type: 'key', key, shiftKey })
  })
  const hearClick = quietly(({ isTrusted, button, target }: MouseEvent) => {
    if (!isTrusted || button !== 0 || options.isPaused() || !options.countsClicks()) return
    const control = controlOf(target) ?? (target instanceof Element ? target : null)
    const path = control && pathOf(control)
    if (path)
      countIfAnswered({ type: 'click', path, label: clip(control.textContent, LIMITS.label) })
  })
  const hearScroll = quietly(({ target }: Event) => {
    if (target instanceof Element) scrolled = target
    tellAfter(AFTER_SCROLL_MS)
  })

  addEventListener('keydown', hearKey, true)
  addEventListener('click', hearClick, true)
  addEventListener('hashchange', () => tellAfter(...AFTER_INPUT_MS))
  addEventListener('scroll', hearScroll, { capture: true, passive: true })
  return {
    take(done) {
      inputs = done.slice(0, LIMITS.inputs)
      overflow = false
      tell(undefined)
    },
  }
}
